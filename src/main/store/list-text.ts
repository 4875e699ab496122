/** So many entries share one place: changing one of them writes all of these again. */
const ENTRIES = 8;
export const BLANK = ' '.charCodeAt(0);
/** The least that a text grows by. */
const STEP = 64 * 1024;

export interface Entries {
  readonly list: readonly unknown[];
  /** The JSON text of some of them, without brackets. */
  readonly textOf: (start: number, end: number) => string;
}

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

  /** How much of the bytes is in use. */
  get end(): number {
    return this.#places.at(-1)?.end ?? 0;
  }

  write(entries: Entries): void {
    const { list } = entries;
    if (list === this.#list) return;
    if (this.#list === null) this.reserve(aboutSizeOf(entries));
    this.#list = null;
    this.#shorten(Math.ceil(list.length / ENTRIES));
    for (let index = 0; index * ENTRIES < list.length; index++) {
      if (!this.#holds(list, index)) this.#put(entries, index);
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

  /** Writes the entries of a place, and those of as many places behind it as must make room for them. */
  #put({ list, textOf }: Entries, first: number): void {
    const start = this.#places[first]?.start ?? this.#startBehind(this.#places[first - 1]);
    const texts: Buffer[] = [];
    let size = 0;
    let limit: number;
    do {
      const index = first + texts.length;
      const text = Buffer.from((index === 0 ? '' : ',') + textOf(index * ENTRIES, (index + 1) * ENTRIES));
      texts.push(text);
      size += text.length;
      limit = this.#places[index + 1]?.start ?? this.#lengthFor(start + size);
    } while (start + size > limit);

    const blanks = Math.floor((limit - start - size) / texts.length);
    const last = first + texts.length - 1;
    const oldEnd = this.#places[last]?.end ?? 0;
    let at = start;
    for (const [offset, text] of texts.entries()) {
      const index = first + offset;
      const end = at + text.copy(this.bytes, at);
      this.#places[index] = { entries: entriesAt(list, index), start: at, end };
      at = end + Math.min(blanks, text.length >> 4);
      this.bytes.fill(BLANK, end, index === last ? Math.max(end, oldEnd) : at);
    }
  }

  #startBehind(place: Place | undefined): number {
    return place === undefined ? 0 : place.end + ((place.end - place.start) >> 4);
  }

  #lengthFor(end: number): number {
    if (end > this.bytes.length) this.reserve(roomFor(end));
    return this.bytes.length;
  }

  reserve(length: number): void {
    if (length <= this.bytes.length) return;
    const longer = Buffer.alloc(length, BLANK);
    this.bytes.copy(longer);
    this.bytes = longer;
  }
}

function entriesAt(list: readonly unknown[], place: number): readonly unknown[] {
  return list.slice(place * ENTRIES, (place + 1) * ENTRIES);
}

/** Some of the entries tell how long the text of all of them will be. */
function aboutSizeOf({ list, textOf }: Entries): number {
  const step = Math.ceil(list.length / 100);
  let size = 0;
  for (let index = 0; index < list.length; index += step) size += Buffer.byteLength(textOf(index, index + 1)) + 1;
  return Math.ceil(size * step * (17 / 16));
}

export function roomFor(size: number): number {
  return Math.ceil(size * (9 / 8)) + STEP;
}
