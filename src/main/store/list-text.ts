/** So many entries share one place: changing one of them writes all of these again. */
const ENTRIES = 32;
const BLANK = ' '.charCodeAt(0);
const STEP = 64 * 1024;

/** A run of entries, where their text stands, and where it ends and blanks begin. */
interface Place {
  readonly entries: readonly unknown[];
  readonly start: number;
  readonly end: number;
}

/**
 * The JSON text of a list's entries, without its brackets. It stays the same but for what changed: every place has some
 * blanks behind it to grow into and takes those of the places that follow when they are not enough.
 */
export class ListText {
  /** Replaced by longer ones when the list outgrows them. */
  bytes = Buffer.alloc(0);
  #list: readonly unknown[] | null = null;
  #places: Place[] = [];

  write(list: readonly unknown[]): void {
    if (list === this.#list) return;
    this.#list = null;
    this.#shorten(Math.ceil(list.length / ENTRIES));
    for (let index = 0; index * ENTRIES < list.length; index++) {
      if (!this.#holds(list, index)) this.#put(list, index);
    }
    this.#list = list;
  }

  #shorten(count: number): void {
    const first = this.#places[count];
    if (first === undefined) return;
    this.#places.length = count;
    this.bytes.fill(BLANK, first.start);
  }

  #holds(list: readonly unknown[], index: number): boolean {
    const held = this.#places[index]?.entries;
    const start = index * ENTRIES;
    if (held?.length !== Math.min(ENTRIES, list.length - start)) return false;
    for (let at = 0; at < held.length; at++) if (held[at] !== list[start + at]) return false;
    return true;
  }

  #put(list: readonly unknown[], first: number): void {
    const start = this.#places[first]?.start ?? this.#startBehind(this.#places[first - 1]);
    const texts: { entries: readonly unknown[]; text: string; size: number }[] = [];
    let size = 0;
    let limit: number;
    do {
      const index = first + texts.length;
      const entries = list.slice(index * ENTRIES, (index + 1) * ENTRIES);
      const text = (index === 0 ? '' : ',') + JSON.stringify(entries).slice(1, -1);
      texts.push({ entries, text, size: Buffer.byteLength(text) });
      size += Buffer.byteLength(text);
      limit = this.#places[index + 1]?.start ?? this.#lengthFor(start + size);
    } while (start + size > limit);

    const blanks = Math.floor((limit - start - size) / texts.length);
    const oldEnd = this.#places[first + texts.length - 1]?.end ?? 0;
    let at = start;
    texts.forEach(({ entries, text, size }, index) => {
      const end = at + this.bytes.write(text, at);
      this.#places[first + index] = { entries, start: at, end };
      at = end + Math.min(blanks, size >> 4);
      this.bytes.fill(BLANK, end, index === texts.length - 1 ? Math.max(end, oldEnd) : at);
    });
  }

  #startBehind(place: Place | undefined): number {
    return place === undefined ? 0 : place.end + ((place.end - place.start) >> 4);
  }

  /** The whole length, grown where a text up to `end` needs it. */
  #lengthFor(end: number): number {
    if (end > this.bytes.length) {
      const longer = Buffer.alloc(roomFor(end), BLANK);
      this.bytes.copy(longer);
      this.bytes = longer;
    }
    return this.bytes.length;
  }
}

/** Room for a text of this size and about a tenth more, so that growing lists rarely move what follows them. */
export function roomFor(size: number): number {
  const step = STEP * 2 ** Math.max(0, Math.floor(Math.log2(size / STEP / 8)));
  return Math.ceil(size / step) * step;
}
