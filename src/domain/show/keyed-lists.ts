/**
 * Finds and changes the entries of a show's long lists without walking them.
 *
 * Where a list has its keys is worked out once and handed on to the lists made from it, also when two are made from the
 * same one. It then says for each key the first place that any of them has it at: a place past the end of a list proves
 * that the key isn't in it. Should another entry be at the place, the list gets its own positions.
 */
export interface KeyedLists<Shape> {
  readonly find: <Item extends Shape>(list: readonly Item[], key: string) => Item | undefined;
  readonly has: (list: readonly Shape[], key: string) => boolean;
  readonly append: <Item extends Shape>(list: readonly Item[], items: readonly Item[]) => readonly Item[];
  /** Puts each item where the list holds the one with the same key. */
  readonly replace: <Item extends Shape>(list: readonly Item[], items: readonly Item[]) => readonly Item[];
}

interface Positions {
  readonly byKey: Map<unknown, number>;
  /** The length of the list that they were worked out for. */
  readonly length: number;
}

function keyedLists<Shape>(keyOf: (item: Shape) => unknown): KeyedLists<Shape> {
  const remembered = new WeakMap<readonly Shape[], Positions>();

  function positionsOf(list: readonly Shape[]): Map<unknown, number> {
    const known = remembered.get(list);
    if (known?.length === list.length) return known.byKey;
    const byKey = new Map<unknown, number>();
    note(byKey, list, 0);
    remembered.set(list, { byKey, length: list.length });
    return byKey;
  }

  function note(byKey: Map<unknown, number>, items: readonly Shape[], start: number): void {
    items.forEach((item, index) => {
      const key = keyOf(item);
      const known = byKey.get(key);
      if (known === undefined || known > start + index) byKey.set(key, start + index);
    });
  }

  function positionOf(list: readonly Shape[], key: string): number | undefined {
    const position = positionsOf(list).get(key);
    if (position === undefined || position >= list.length) return undefined;
    const item = list[position];
    if (item !== undefined && keyOf(item) === key) return position;
    remembered.delete(list);
    return positionsOf(list).get(key);
  }

  return {
    find(list, key) {
      const position = positionOf(list, key);
      return position === undefined ? undefined : list[position];
    },
    has: (list, key) => positionOf(list, key) !== undefined,
    append(list, items) {
      if (items.length === 0) return list;
      const byKey = positionsOf(list);
      const longer = list.concat(items);
      note(byKey, items, list.length);
      remembered.set(longer, { byKey, length: longer.length });
      return longer;
    },
    replace(list, items) {
      const changed = list.slice();
      for (const item of items) {
        const position = positionOf(list, String(keyOf(item)));
        if (position === undefined) throw new Error('The list has no entry to replace.');
        changed[position] = item;
      }
      remembered.set(changed, { byKey: positionsOf(list), length: changed.length });
      return changed;
    },
  };
}

/** Stored lists of receipts may hold entries that are no records: they have no key. */
export const byId = keyedLists<{ readonly id: string }>((item: { readonly id: string } | null) => item?.id);
export const bySingerId = keyedLists<{ readonly singerId: string }>((item) => item.singerId);
export const byRequestId = keyedLists<{ readonly requestId: string }>((item) => item.requestId);
export const byGenerationId = keyedLists<{ readonly generationId: string }>((item) => item.generationId);
export const ids = keyedLists<string>((id) => id);
