import { compactPerformance, compactPointsReceipt, compactReceipt } from '../../domain/show/compact-show.ts';
import type { PointsLedger, ShowState } from '../../domain/show/state.ts';
import { BLANK, type Entries, ListText, roomFor } from './list-text.ts';

/** What all lists of a show together grow by in hundreds of songs. */
const NIGHT = 1024 * 1024;

/**
 * The stored text of a show. Only what changed since the last call is turned into text; all else keeps its place and
 * the whole its length, with blanks in the gaps, so that SQLite writes just the pages that differ. What the next launch
 * takes out of the show isn't even written: among 500 singers it is most of what a song adds.
 */
export class ShowText {
  #bytes = Buffer.alloc(0);
  #lists: readonly { readonly head: Buffer; readonly text: ListText }[] = [];
  #fields = Buffer.alloc(0);

  /** The bytes stand until the next call. */
  of(state: ShowState): Buffer {
    const { lists, fields } = partsOf(state);
    if (
      lists.length !== this.#lists.length ||
      lists.some(({ head }, index) => !this.#lists[index]?.head.equals(head))
    ) {
      const known = [...this.#lists];
      this.#lists = lists.map(({ head }) => {
        // Each once: the commands and the points ledger both have receipts, with the same text before them.
        const at = known.findIndex((list) => list.head.equals(head));
        const [list] = at === -1 ? [] : known.splice(at, 1);
        return list ?? { head, text: new ListText() };
      });
      this.#bytes = Buffer.alloc(0);
    }
    for (const [index, { entries }] of lists.entries()) this.#lists[index]?.text.write(entries);
    const end = Buffer.from(fields);
    const isWhole = this.#lists.every(({ text }) => text.bytes.buffer === this.#bytes.buffer);
    if (!isWhole || end.length > this.#fields.length) this.#join(end.length);
    this.#fields.fill(BLANK, end.copy(this.#fields));
    return this.#bytes;
  }

  /**
   * Puts the lists into one text, of which they are views from then on; one that has outgrown it is none. It takes its room
   * from the blanks at the end, so only what follows it is written anew. When they are used up, all lists get new room.
   */
  #join(fieldsSize: number): void {
    const parts = () => this.#lists.flatMap(({ head, text }) => [head, text.bytes]);
    const sizeNeeded = () => parts().reduce((sum, part) => sum + part.length, fieldsSize);
    let length = this.#bytes.length;
    if (sizeNeeded() > length) {
      for (const { text } of this.#lists) text.reserve(roomFor(text.end));
      length = Math.min(roomFor(sizeNeeded()), sizeNeeded() + NIGHT);
    }
    this.#bytes = Buffer.concat(parts(), length);
    let at = 0;
    for (const { head, text } of this.#lists) {
      const start = at + head.length;
      at = start + text.bytes.length;
      text.bytes = this.#bytes.subarray(start, at);
    }
    this.#fields = this.#bytes.subarray(at);
  }
}

interface Parts {
  /** Each list with the text that leads to its first entry. */
  readonly lists: readonly { readonly head: Buffer; readonly entries: Entries }[];
  /** The end of the last list and all that is no list. */
  readonly fields: string;
}

function partsOf({ versions, receipts, points, ...rest }: ShowState): Parts {
  const show = split({ versions, ...rest });
  const ledger = points === undefined ? null : splitLedger(points);
  const named =
    (start: string) =>
    ({ name, ...entries }: NamedList, index: number) => ({
      head: Buffer.from(`${index === 0 ? start : '],'}${JSON.stringify(name)}:[`),
      entries,
    });
  return {
    lists: [
      ...[...show.lists, listNamed('receipts', receipts, compactReceipt)].map(named('{')),
      ...(ledger?.lists ?? []).map(named('],"points":{')),
    ],
    fields: `]${ledger === null ? '' : `${ledger.fields}}`}${show.fields}}`,
  };
}

function splitLedger({ performances, receipts, ...rest }: PointsLedger): Split {
  const { lists, fields } = split(rest);
  return {
    lists: [
      ...lists,
      listNamed('performances', performances, compactPerformance),
      listNamed('receipts', receipts, compactPointsReceipt),
    ],
    fields,
  };
}

interface NamedList extends Entries {
  readonly name: string;
}

interface Split {
  readonly lists: readonly NamedList[];
  readonly fields: string;
}

function split(record: object): Split {
  const members = Object.entries(record);
  const fields = JSON.stringify(Object.fromEntries(members.filter(([, value]) => !Array.isArray(value)))).slice(1, -1);
  return {
    lists: members.flatMap(([name, value]) => (Array.isArray(value) ? [listNamed(name, value, asItIs)] : [])),
    fields: fields === '' ? '' : `,${fields}`,
  };
}

function asItIs(entry: unknown): unknown {
  return entry;
}

function listNamed<Entry>(name: string, list: readonly Entry[], stored: (entry: Entry) => unknown): NamedList {
  return { name, list, textOf: (start, end) => JSON.stringify(list.slice(start, end).map(stored)).slice(1, -1) };
}
