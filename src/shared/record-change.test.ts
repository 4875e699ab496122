/*
 * Checks that a change found between two records rebuilds the later one from the earlier. Random
 * pairs test correctness: `laterThan` derives the second record from the first, so that both share
 * objects as immutable records do. Fixed cases with 50,000 rows then test that changes stay small
 * and that untouched parts keep their identity. Everything goes through `travel` before it is
 * applied, so no object of the sender can slip into the result.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { applyChange, type Change, findChange } from './record-change.ts';

/** What the other side makes of it: changes and records arrive there as JSON. */
const travel = <T>(value: T): T => JSON.parse(JSON.stringify(value));

const part = fc.oneof(
  fc.integer(),
  fc.constant(null),
  fc.string({ maxLength: 3 }),
  fc.array(fc.integer(), { maxLength: 3 }),
);
/** No names that JSON escapes: Node 26.10 reads some of one character wrongly (`JSON.parse('{"a":1,"\\u0001":2}')`). */
const memberName = fc.string({ maxLength: 2 }).filter((name) => JSON.stringify(name).length === name.length + 2);
/**
 * Ten possible ids make duplicates likely, and a row may also lack its id, so matching by id and
 * by place both get tried.
 */
const row = fc.record(
  { id: fc.integer({ min: 0, max: 9 }), name: part, tags: fc.dictionary(memberName, part) },
  { requiredKeys: [] },
);
const record = fc.dictionary(
  fc.constantFrom('rows', 'names', 'policy', '__proto__', 'x'),
  fc.oneof(part, row, fc.array(row)),
);

/** A later record that keeps, drops, moves, changes and adds parts of an earlier one. */
const laterThan = (before: unknown): fc.Arbitrary<unknown> => {
  if (Array.isArray(before)) {
    // `constantFrom` throws without a value to choose from, hence the case for an empty list. It
    // may choose a row repeatedly, which gives duplicates.
    const kept = before.length === 0 ? fc.constant([]) : fc.array(fc.constantFrom(...before), { maxLength: 12 });
    const added = fc.array(fc.oneof(part, row), { maxLength: 3 });
    // At least `kept.length` rows survive the shuffle, so no more are dropped than were added.
    return fc
      .tuple(kept, added)
      .chain(([kept, added]) => fc.shuffledSubarray([...kept, ...added], { minLength: kept.length }));
  }
  if (typeof before !== 'object' || before === null) return part;
  // Each member stays identical, is dropped (null) or becomes a later form of itself.
  const members = Object.entries(before).map(([name, member]) =>
    fc.oneof(
      fc.constant([name, member]),
      fc.constant(null),
      laterThan(member).map((later) => [name, later]),
    ),
  );
  return fc
    .tuple(fc.tuple(...members), fc.array(fc.tuple(memberName, part), { maxLength: 2 }), fc.boolean())
    .map(([kept, added, reversed]) => {
      // Where an added name repeats a kept one, the last entry gives the value: the added one, or
      // the kept one when reversed.
      const entries = [...kept.filter((entry) => entry !== null), ...added] as [string, unknown][];
      return Object.fromEntries(reversed ? entries.reverse() : entries);
    });
};

test('the change makes the later record of the earlier one, member for member in their order', () => {
  const pair = record.chain((before) => fc.tuple(fc.constant(before), laterThan(before)));
  return fc.assert(
    fc.property(pair, ([before, after]) => {
      const result = applyChange(travel(before), travel(findChange(before, after)));
      // Comparing JSON text makes the order of members count, which `toEqual` would ignore.
      expect(JSON.stringify(result)).toBe(JSON.stringify(after));
    }),
    { numRuns: 2_000 },
  );
});

const songs = Array.from({ length: 50_000 }, (_, id) => ({ id, title: `Song ${id}`, tags: ['a', 'b'] }));
const show = { revision: 1, songs, policy: { ageRestricted: false } };
/**
 * Shares `tags` with the row it replaces, so the title alone differs.
 */
const song = { id: 30_000, title: 'Other', tags: songs[30_000]?.tags };

// The number counts rows that are not objects of the received list. In the last case the inserted
// row and the changed one make 2: rows 5 to 29,999 are kept as one piece, and row 30,000 is found
// again by its id.
test.each([
  ['a changed row', songs.with(30_000, song as never), 1],
  ['a new row among the others', songs.toSpliced(20_000, 0, { id: -1, title: 'New', tags: [] }), 1],
  ['a new row among others that were read anew', travel(songs).toSpliced(9, 0, { id: -1, title: 'New', tags: [] }), 1],
  ['a moved and a removed row', [...songs.slice(0, 10), ...songs.slice(11, -1), ...songs.slice(10, 11)], 0],
  [
    'a changed row after an insertion',
    songs.with(30_000, song as never).toSpliced(5, 0, { id: -1, title: '', tags: [] }),
    2,
  ],
])('%s among 50,000 is a small change, and the rest stays identical', (_what, later, newRows) => {
  const received = travel(show);
  const change: Change = travel(findChange(show, { ...show, songs: later }));
  expect(JSON.stringify(change).length).toBeLessThan(500);

  const result = applyChange(received, change) as typeof show;
  const known = new Set<unknown>(received.songs);
  expect(result.songs.filter((row) => !known.has(row))).toHaveLength(newRows);
  expect(result.songs.find(({ id }) => id === 30_000)?.tags).toBe(received.songs[30_000]?.tags);
  expect(result.policy).toBe(received.policy);
});
