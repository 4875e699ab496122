import type { ShowState } from '../../domain/show/state.ts';
import { isRecord } from '../../shared/record.ts';
import { ListText, roomFor } from './list-text.ts';

/**
 * The stored text of a show. Only what changed since the last call is turned into text; all else keeps its place and
 * the whole its length, with blanks in the gaps, so that SQLite writes just the pages that differ.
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
      this.#lists = lists.map(({ head }) => ({ head, text: new ListText() }));
    }
    for (const [index, { entries }] of lists.entries()) this.#lists[index]?.text.write(entries);
    const size = Buffer.byteLength(fields);
    if (size > this.#fields.length) this.#fields = Buffer.alloc(roomFor(size));
    this.#fields.fill(' ', this.#fields.write(fields));
    this.#join();
    return this.#bytes;
  }

  /** Puts the parts into one text, of which they are views from then on. A part that has outgrown it is none. */
  #join(): void {
    const parts = [...this.#lists.map(({ text }) => text.bytes), this.#fields];
    if (parts.every(({ buffer }) => buffer === this.#bytes.buffer)) return;
    this.#bytes = Buffer.concat([...this.#lists.flatMap(({ head, text }) => [head, text.bytes]), this.#fields]);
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
  readonly lists: readonly { readonly head: Buffer; readonly entries: readonly unknown[] }[];
  /** The end of the last list and all that is no list. */
  readonly fields: string;
}

function partsOf({ versions, points, ...rest }: ShowState): Parts {
  const ledger = isRecord(points) ? split(points) : { lists: [], fields: '' };
  const ledgerFollows = ledger.lists.length > 0;
  const show = split({ versions, ...rest, ...(ledgerFollows ? {} : { points }) });
  const named =
    (start: string) =>
    ({ name, entries }: NamedList, index: number) => ({
      head: Buffer.from(`${index === 0 ? start : '],'}${JSON.stringify(name)}:[`),
      entries,
    });
  return {
    lists: [...show.lists.map(named('{')), ...ledger.lists.map(named('],"points":{'))],
    fields: `]${ledgerFollows ? `${ledger.fields}}` : ''}${show.fields}}`,
  };
}

interface NamedList {
  readonly name: string;
  readonly entries: readonly unknown[];
}

function split(record: object): { readonly lists: readonly NamedList[]; readonly fields: string } {
  const members = Object.entries(record);
  const fields = JSON.stringify(Object.fromEntries(members.filter(([, value]) => !Array.isArray(value)))).slice(1, -1);
  return {
    lists: members.flatMap(([name, value]) => (Array.isArray(value) ? [{ name, entries: value }] : [])),
    fields: fields === '' ? '' : `,${fields}`,
  };
}
