import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';

const HEADER = ['Performed at', 'Singer', 'Artist', 'Title', 'Outcome'];
/** Spreadsheet programs need it to know the encoding. */
const BYTE_ORDER_MARK = '\ufeff';
const ROWS_AT_ONCE = 500;

/** Full-width signs begin a formula, too, and so may what follows an invisible character. */
const FORMULA = /^[\s[^ -~\u0080-\u{10ffff}]]*[=+\-@＝＋－＠]|^[ \u00a0\ufeff]*[^ -~\u0080-\u{10ffff}]/v;

/** In pieces: between them, the show goes on. */
export function* historyCsv(entries: readonly PerformanceHistoryEntry[]): Generator<string> {
  yield BYTE_ORDER_MARK + row(HEADER);
  for (let first = 0; first < entries.length; first += ROWS_AT_ONCE) {
    yield entries
      .slice(first, first + ROWS_AT_ONCE)
      .map(({ at, singer, artist, title, outcome }) => row([at, singer, artist, title, outcome]))
      .join('');
  }
}

function row(cells: readonly string[]): string {
  return `${cells.map(cell).join(',')}\r\n`;
}

function cell(text: string): string {
  return `"${FORMULA.test(text) ? "'" : ''}${text.replaceAll('"', '""')}"`;
}
