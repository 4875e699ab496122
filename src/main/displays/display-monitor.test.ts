/*
 * Checks the choice of monitor on a row of squares, 1,000 wide each, with the host window in the
 * middle of the primary one.
 */
import { expect, test } from 'vitest';
import type { Monitor } from '../../platform/platform.ts';
import { monitorHolding, selectSingerDisplay } from './display-monitor.ts';

function monitor(id: number, x: number): Monitor {
  const bounds = { x, y: 0, width: 1000, height: 1000 };
  return { id, label: '', bounds, workArea: bounds, primary: id === 1 };
}

const left = monitor(3, -1000);
const host = monitor(1, 0);
const right = monitor(2, 1000);
const far = monitor(4, 2000);
const hostWindow = { x: 100, y: 100, width: 800, height: 800 };

// The host window's centre is at x 500, those of `left` and `right` at -500 and 1500. Both are
// 1,000 away, so id 2 wins over 3. The id 9 is remembered but not connected.
test.each([
  ['the remembered one', [left, host, right, far], 4, 4],
  ['of two equally near ones the one with the smaller id', [left, host, right, far], 9, 2],
  ['another one than the host window has, however far', [host, far], null, 4],
  ['the only one', [host], null, 1],
  ['none', [], 1, undefined],
])('the singer display opens on %s', (_, monitors, remembered, chosen) => {
  expect(selectSingerDisplay(monitors, hostWindow, remembered)?.id).toBe(chosen);
});

test('a window across two monitors belongs to the one with its larger part', () => {
  // The window reaches from 600 to 1600: 400 lie on `host`, 600 on `right`.
  expect(monitorHolding([host, right], { x: 600, y: 0, width: 1000, height: 500 })?.id).toBe(2);
});
