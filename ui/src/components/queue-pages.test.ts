/*
 * Checks how many rows a board page holds for a given queue: a partial view is filled up by
 * `queueDisplayState`, and its queue goes to `rowsPerPage`.
 */
import { expect, test } from 'vitest';
import type { QueueView } from '../../../src/bridges/queue-view.ts';
import { queueDisplayState, turnOf } from '../../../test/display-page/open-queue-display.ts';
import { rowsPerPage } from './queue-pages.ts';

const turns = (...names: readonly (readonly string[])[]) => names.map((singers) => turnOf(singers, 'Song', 'queued'));
const letters = (count: number) => 'n'.repeat(count);

// Lengths sit right at the limits: in the rotation 30 letters still leave 8 rows, 31 leave 6. On
// the roster 49 letters matter only together with points: 12 rows without them, 6 with.
test.each<[rows: number, view: Partial<QueueView>]>([
  [8, { upcoming: turns(['Ana'], [letters(30)]) }],
  [6, { upcoming: turns(['Ana'], [letters(31)]) }],
  [6, { upcoming: turns(['Ana'], ['Bo', 'Cem']) }],
  [6, { upcoming: turns(['Ana']), showSongsSung: true }],
  [4, { upcoming: turns(['Ana'], ['Bo', 'Cem']), showPoints: true }],
  [4, { upcoming: turns([letters(31)], ['Bo', 'Cem']) }],
  [4, { upcoming: turns(['Ana']), largeText: true }],
  [2, { upcoming: turns(['Ana'], ['Bo', letters(73)]) }],
  [12, { content: 'all-singers', roster: [{ name: letters(49) }] }],
  [6, { content: 'all-singers', roster: [{ name: letters(49) }], showPoints: true }],
  [6, { content: 'all-singers', largeText: true }],
])('%i rows fit on a page of %j', (rows, view) => {
  expect(rowsPerPage(queueDisplayState(view, {}).queue)).toBe(rows);
});
