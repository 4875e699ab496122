/*
 * Checks the arithmetic that places tips, popovers and the rows of long lists. Everything runs on
 * plain numbers, with made-up rects and a fixed window size, so no page is needed. For held rows
 * each letter of a string is the id of one row, which lets a changed list be written as a short
 * word.
 */
import { expect, test } from 'vitest';
import { asTheyAre, holdRows } from './held-rows.ts';
import { placePopover } from './place-popover.ts';
import { placeTip } from './place-tip.ts';
import { evenRows, rowsToDraw, unevenRows } from './visible-rows.ts';

const VIEW = { width: 1000, height: 600 };

function rect(left: number, top: number, width = 40, height = 20): DOMRectReadOnly {
  return { left, top, width, height, right: left + width, bottom: top + height, x: left, y: top, toJSON: () => '' };
}

// Centred: 500 + (40 - 100) / 2 = 470. With its anchor at 570 a tip below would end at 628, past
// 592, so it goes up to 570 - 30 - 8 = 532.
test.each([
  ['below, centred', rect(500, 100), { left: 470, top: 128 }],
  ['above at the lower edge', rect(500, 570), { left: 470, top: 532 }],
  ['inside at the left edge', rect(0, 100), { left: 8, top: 128 }],
  ['inside at the right edge', rect(960, 100), { left: 892, top: 128 }],
])('a tip stands %s', (_, anchor, place) => {
  expect(placeTip(anchor, { width: 100, height: 30 }, VIEW)).toEqual(place);
});

// With 80 left below the anchor at 500, the popover opens above, 500 - 8 - 6 = 486 high at most.
// At 240 the wanted side is just enough, though 340 below would be more.
test.each([
  ['below', rect(500, 300), false, { left: 312, width: 228, top: 326, bottom: null, maxHeight: 266 }],
  ['above, where there is more room', rect(500, 500), false, { top: null, bottom: 106, maxHeight: 486 }],
  ['above, when that is wanted and enough', rect(500, 240), true, { top: null, bottom: 366, maxHeight: 226 }],
  ['below, when there is no room above', rect(500, 100), true, { top: 126, bottom: null, maxHeight: 466 }],
  ['inside at the left edge', rect(0, 100), false, { left: 8 }],
])('a popover opens %s', (_, anchor, preferAbove, place) => {
  expect(placePopover(anchor, VIEW, { width: 228, align: 'end', preferAbove })).toMatchObject(place);
});

test('a long list draws what is seen, half a view around it, and the rows that are kept', () => {
  const songs = evenRows(50_000, 40);
  expect(songs.height).toBe(2_000_000);
  // Half a view more on both sides is 399,800 to 400,600, rows 9995 to 10,015. Row 10,000 is among
  // these 21 already, so only row 3 is added.
  const rows = rowsToDraw(songs, { top: 400_000, height: 400 }, [3, 10_000]);
  expect([rows.length, rows[0], rows[1], rows.at(-1)]).toEqual([22, 3, 9995, 10_015]);
  expect(rowsToDraw(songs, { top: 0, height: 400 }, [null])).toHaveLength(16);
  expect(rowsToDraw(evenRows(0, 40), { top: 0, height: 400 }, [3])).toEqual([]);
});

test('rows of different heights are found at their place', () => {
  const turns = unevenRows([55, 46, 63, 46]);
  expect([turns.height, turns.top(2)]).toEqual([210, 101]);
  // A row starts exactly at its top, so 55 is in row 1; places outside the list give the first or
  // last row.
  expect([-10, 0, 54, 55, 100, 101, 164, 1000].map(turns.at)).toEqual([0, 0, 0, 1, 1, 2, 3, 3]);
});

test('held rows keep their places and heights; whoever comes last is shown below them, and others wait', () => {
  const rowsOf = (names: string) => (row: number) => names[row];
  const before = asTheyAre(unevenRows([20, 30, 20, 20]), rowsOf('abcd'));
  const after = 'dxcaey';
  // "b" has gone and leaves its place empty. "a", now row 3, is the last known row, so "e" and "y"
  // after it are added, while "x" before it has to wait.
  const held = holdRows(before, unevenRows([20, 20, 50, 20, 20, 40]), rowsOf(after), true);
  const seen = Array.from({ length: held.places.count }, (_, place) => after[held.rowAt(place) ?? -1] ?? null);
  expect(seen).toEqual(['a', null, 'c', 'd', 'e', 'y']);
  expect(seen.map((_, place) => held.places.top(place))).toEqual([0, 20, 50, 70, 90, 110]);
  expect([held.places.height, held.places.at(75), held.places.at(120), held.placeOf(1)]).toEqual([150, 3, 5, null]);

  // The empty place still remembers the id "b", so "b" returns to place 1 as row 0.
  const back = holdRows(held, unevenRows([20, 30, 20]), rowsOf('bcd'), true);
  expect([back.rowAt(0), back.rowAt(1), back.places.count]).toEqual([null, 0, 6]);
  const others = unevenRows([20, 20]);
  // No id is known any more, so the new places are handed back as the same object, hence `toBe`.
  expect(holdRows(held, others, rowsOf('uv'), true).places).toBe(others);
});

test('rows can be held for a whole night, in which everything changes all the time', () => {
  const rowsOf = (names: string) => (row: number) => names[row];
  let held = asTheyAre(evenRows(3, 20), rowsOf('abc'));
  // Each round builds on the result of the last. If results kept calling into their predecessors,
  // a lookup would end up 20,000 calls deep.
  for (let changes = 0; changes < 20_000; changes += 1) held = holdRows(held, evenRows(2, 20), rowsOf('ac'), true);
  expect([held.places.at(50), held.rowAt(2), held.places.height]).toEqual([2, 1, 60]);
});
