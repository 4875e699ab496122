/*
 * Runs historyView over three entries and compares the titles it finds, in the order of the
 * history. The cases cover letter case, accents, spare spaces, the singer filter and Turkish
 * letters.
 */
import { expect, test } from 'vitest';
import type { PerformanceHistoryEntry } from './collections.ts';
import { historyView } from './history-view.ts';

const sung = (singerId: string | null, singer: string, artist: string, title: string): PerformanceHistoryEntry => ({
  generationId: title,
  singerId,
  singer,
  versionId: title,
  title,
  artist,
  outcome: 'completed',
  at: '2026-01-01T20:00:00.000Z',
});
const history = [
  sung('ann', 'Ann & Bo', 'The Lanterns', 'Café by the Sea'),
  sung(null, '', 'ISTANBUL TRIO', 'INTO THE NIGHT'),
  sung('bo', 'Bo', 'İpek Işıl', 'Light'),
];
const found = (query: string, singerId: string) => historyView(history, query, singerId).map(({ title }) => title);

// Each word may stand in the singer, artist or title, but all in the same entry: "lanterns night"
// finds nothing, as its words belong to two different ones.
test.each([
  ['', '', ['Café by the Sea', 'INTO THE NIGHT', 'Light']],
  [' sea  CAFE ', '', ['Café by the Sea']],
  ['bo', '', ['Café by the Sea', 'Light']],
  ['bo', 'bo', ['Light']],
  ['lanterns night', '', []],
  // In Turkish these are two letters, each with its own capital one.
  ['i', '', ['INTO THE NIGHT', 'Light']],
  ['IPEK ISIL', '', ['Light']],
])('"%s" of singer "%s" finds %j', (query, singerId, titles) => {
  expect(found(query, singerId)).toEqual(titles);
});
