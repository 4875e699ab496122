/*
 * Checks the choice of a screen on a row of squares, each 1000 wide, with the host window centred
 * on the one at 0.
 */
import { expect, test } from 'vitest';
import type { Screen } from '../../platform/platform.ts';
import { screenHolding, selectSingerDisplay } from './display-screen.ts';

function screen(id: number, x: number): Screen {
  const bounds = { x, y: 0, width: 1000, height: 1000 };
  return { id, label: '', bounds, workArea: bounds, primary: id === 1 };
}

const left = screen(3, -1000);
const host = screen(1, 0);
const right = screen(2, 1000);
const far = screen(4, 2000);
const hostWindow = { x: 100, y: 100, width: 800, height: 800 };

// Id 9 isn't connected, so distance decides: the centres of screens 3 and 2 both lie 1000 from the
// host window's, and the smaller id wins.
test.each([
  ['the remembered one', [left, host, right, far], 4, 4],
  ['of two equally near ones the one with the smaller id', [left, host, right, far], 9, 2],
  ['another one than the host window has, however far', [host, far], null, 4],
  ['the only one', [host], null, 1],
  ['none', [], 1, undefined],
])('the singer display opens on %s', (_, screens, remembered, chosen) => {
  expect(selectSingerDisplay(screens, hostWindow, remembered)?.id).toBe(chosen);
});

test('a window across two screens belongs to the one with its larger part', () => {
  // The window covers 400 × 500 of the host's screen and 600 × 500 of the right one.
  expect(screenHolding([host, right], { x: 600, y: 0, width: 1000, height: 500 })?.id).toBe(2);
});
