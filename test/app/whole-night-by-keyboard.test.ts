/*
 * Plays the whole night with the hands that use the keyboard.
 */
import { testWholeNight } from './whole-night.ts';

testWholeNight('keyboard');
