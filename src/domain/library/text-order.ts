const collator = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

/** As a reader orders titles: letter case and accents don't count, and 9 comes before 10. */
export const compareTexts: (one: string, other: string) => number = collator.compare;

/** Many texts in their order, which grows: comparing takes a while, so each finds its place only once. */
export interface TextOrder {
  /** For texts whose places will be asked for later. */
  add(texts: Iterable<string>): void;
  /**
   * A number for each text, these included. The numbers stand in the order of the texts, the same one for texts that are
   * the same to a reader. They hold until new texts come along.
   */
  placesOf(texts: Iterable<string>): ReadonlyMap<string, number>;
}

export function createTextOrder(): TextOrder {
  let ordered: readonly string[] = [];
  const places = new Map<string, number>();
  let isNumbered = true;
  const add = (texts: Iterable<string>) => {
    const added: string[] = [];
    for (const text of texts) {
      if (places.has(text)) continue;
      places.set(text, 0);
      added.push(text);
    }
    if (added.length === 0) return;
    ordered = merged(ordered, added.sort(compareTexts));
    isNumbered = false;
  };
  return {
    add,
    placesOf(texts) {
      add(texts);
      if (isNumbered) return places;
      let place = 0;
      for (const [index, text] of ordered.entries()) {
        if (index > 0 && compareTexts(ordered[index - 1] ?? '', text) !== 0) place++;
        places.set(text, place);
      }
      isNumbered = true;
      return places;
    },
  };
}

/** Both are in order. Few texts among many cost few comparisons. */
function merged(many: readonly string[], few: readonly string[]): readonly string[] {
  const all: string[] = [];
  let taken = 0;
  for (const text of few) {
    const end = endBefore(many, text, taken);
    for (; taken < end; taken++) all.push(many[taken] ?? '');
    all.push(text);
  }
  for (; taken < many.length; taken++) all.push(many[taken] ?? '');
  return all;
}

/** Where the texts after this one begin. */
function endBefore(ordered: readonly string[], text: string, from: number): number {
  let [low, high] = [from, ordered.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (compareTexts(ordered[middle] ?? '', text) <= 0) low = middle + 1;
    else high = middle;
  }
  return low;
}
