/*
 * Checks that songs keep their place in the results after they are taken into the library. One
 * `seats` map goes through successive calls, so their order matters: a later call relies on what
 * earlier ones have written.
 */
import { expect, test } from 'vitest';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { keepSeats, type Seats } from './keep-seats.ts';

const row = (title: string, rest: Partial<SearchResultRow>): SearchResultRow => ({
  id: title,
  title,
  artist: 'The Lanterns',
  rating: 'clean',
  persisted: true,
  resultProvider: 'local',
  ...rest,
});
const local = row('local', {});
/**
 * The row id changes with `persisted` while the source stays the same, so a saved row can't be
 * matched to its seat by its id.
 */
const video = (title: string, persisted: boolean) =>
  row(title, {
    id: persisted ? `version of ${title}` : `catalog:${title}`,
    source: { provider: 'youtube', videoId: title },
    persisted,
    resultProvider: 'karaokenerds',
  });
const titlesOf = (rows: readonly SearchResultRow[]) => rows.map(({ title }) => title).join(' ');

test('songs that are taken into the library stay where they were found, also when others come and go', () => {
  const seats: Seats = new Map();
  const [a, b, d] = [video('a', false), video('b', false), video('d', false)];
  keepSeats([local, a, b, video('c', false), d], seats);
  const [savedB, savedC] = [video('b', true), video('c', true)];
  expect(titlesOf(keepSeats([local, savedC, a, b, d], seats))).toBe('local a b c d');
  expect(titlesOf(keepSeats([local, savedB, savedC, a, d], seats))).toBe('local a b c d');
  expect(titlesOf(keepSeats([local, row('new', {}), savedB, savedC, a, d, video('e', false)], seats))).toBe(
    'local new a b c d e',
  );
  // With a gone, b has nothing to follow, and c follows b. Neither is reached from a row that is
  // left, so both are appended in the order in which they came.
  expect(titlesOf(keepSeats([local, savedB, savedC], seats))).toBe('local b c');
  // Whoever looks for something else finds them among the others.
  expect(titlesOf(keepSeats([local, savedC, a, b, d], new Map()))).toBe('local c a b d');
});
