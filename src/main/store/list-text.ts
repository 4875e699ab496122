/** So many entries share one place: changing one of them writes all of these again. */
const ENTRIES = 8;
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
  bytes = Buffer.alloc(roomFor(0), BLANK);
  #list: readonly unknown[] | null = null;
  #places: Place[] = [];

  write(list: readonly unknown[]): void {
    if (list === this.#list) return;
    if (this.#list === null) this.#reserve(roomFor(aboutSizeOf(list)));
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

  /** Writes the entries of a place, and those of as many places behind it as must make room for them. */
  #put(list: readonly unknown[], first: number): void {
    const start = this.#places[first]?.start ?? this.#startBehind(this.#places[first - 1]);
    const texts: Buffer[] = [];
    let size = 0;
    let limit: number;
    do {
      const index = first + texts.length;
      const text = Buffer.from((index === 0 ? '' : ',') + JSON.stringify(entriesAt(list, index)).slice(1, -1));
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
    if (end > this.bytes.length) this.#reserve(roomFor(end));
    return this.bytes.length;
  }

  #reserve(length: number): void {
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
function aboutSizeOf(list: readonly unknown[]): number {
  const step = Math.ceil(list.length / 100);
  const some = list.filter((_, index) => index % step === 0);
  return Buffer.byteLength(JSON.stringify(some)) * step * (17 / 16);
}

/** Where a text outgrows its room, all behind it moves: so small ones get twice the room, large ones an eighth more. */
export function roomFor(size: number): number {
  const free = Math.max(STEP, size / 8, Math.min(size, 16 * STEP));
  return Math.ceil((size + free) / STEP) * STEP;
}
