/*
 * Compares byId with a plain walk. Random steps derive lists from earlier ones, and afterwards
 * every list must still find its own entries.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { byId } from './keyed-lists.ts';

interface Entry {
  readonly id: string;
  readonly mark: number;
}

test('finds what a walk through the list would find, whichever lists were made from it', () => {
  const key = fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f');
  const step = fc.record({ from: fc.nat(), id: key, mark: fc.nat() });
  return fc.assert(
    fc.property(fc.array(step, { maxLength: 25 }), (steps) => {
      const lists: (readonly Entry[])[] = [[]];
      for (const { from, id, mark } of steps) {
        // The remainder picks an existing list, so several may descend from one: with 3 lists, 7
        // picks the list at index 1.
        const list = lists[from % lists.length] ?? [];
        const known = list.some((entry) => entry.id === id);
        lists.push(known ? byId.replace(list, [{ id, mark }]) : byId.append(list, [{ id, mark }]));
      }
      for (const list of lists) {
        for (const id of 'abcdef') expect(byId.find(list, id)).toBe(list.find((entry) => entry.id === id));
      }
    }),
  );
});
