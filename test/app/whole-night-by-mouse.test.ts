/*
 * Plays the whole night with the hands that use the mouse.
 */
import { testWholeNight } from './whole-night.ts';

testWholeNight('mouse');
