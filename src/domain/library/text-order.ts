const collator = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

/** As a reader orders titles: letter case and accents don't count, and 9 comes before 10. */
export const compareTexts: (one: string, other: string) => number = collator.compare;

/**
 * Gives texts numbers that stand in their order, the same one to texts that are the same to a reader. They hold until new
 * texts come along. Comparing tens of thousands of texts takes a while: here each has to find its place only once.
 */
export function createTextOrder(): (texts: readonly string[]) => ReadonlyMap<string, number> {
  let ordered: readonly string[] = [];
  const places = new Map<string, number>();
  return (texts) => {
    const unknown = new Set(texts.filter((text) => !places.has(text)));
    if (unknown.size > 0) {
      // Those that stand in order already cost little.
      ordered = [...ordered, ...unknown].sort(compareTexts);
      let place = 0;
      for (const [index, text] of ordered.entries()) {
        if (index > 0 && compareTexts(ordered[index - 1] ?? '', text) !== 0) place++;
        places.set(text, place);
      }
    }
    return places;
  };
}
