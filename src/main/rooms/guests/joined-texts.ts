/** Many texts in one piece: looked through as such, they are searched several times as fast as one after the other. */
export class JoinedTexts {
  readonly #texts: readonly string[];
  readonly #whole: string;
  /** Where each text begins in the whole. */
  readonly #starts: Uint32Array;

  /** No text has a line break. */
  constructor(texts: readonly string[]) {
    this.#texts = texts;
    this.#whole = texts.join('\n');
    this.#starts = new Uint32Array(texts.length + 1);
    let start = 0;
    texts.forEach((text, place) => {
      this.#starts[place] = start;
      start += text.length + 1;
    });
    this.#starts[texts.length] = start;
  }

  /** The places of the texts in which each of these stands. At least one, and no line breaks. */
  find(terms: readonly string[]): readonly number[] {
    // The longest one stands in the fewest.
    const [longest = '', ...others] = [...terms].sort((one, other) => other.length - one.length);
    const hasOthers = (text: string) => others.every((term) => text.includes(term));
    const found: number[] = [];
    const starts = this.#starts;
    let place = 0;
    let at = this.#whole.indexOf(longest);
    while (at !== -1) {
      while ((starts[place + 1] ?? Number.POSITIVE_INFINITY) <= at) place += 1;
      if (hasOthers(this.#texts[place] ?? '')) found.push(place);
      place += 1;
      at = this.#whole.indexOf(longest, starts[place]);
    }
    return found;
  }
}
