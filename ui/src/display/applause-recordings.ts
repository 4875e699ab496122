import first from './applause/1.mp3?inline';
import second from './applause/2.mp3?inline';
import third from './applause/3.mp3?inline';
import fourth from './applause/4.mp3?inline';
import fifth from './applause/5.mp3?inline';
import sixth from './applause/6.mp3?inline';

/** As data URLs, in the order of their gains. */
export const APPLAUSE_RECORDINGS = [first, second, third, fourth, fifth, sixth];
