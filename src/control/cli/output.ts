/*
 * Turns the result of a command into text for a person, a script or a JSON reader. JSON takes a
 * short path through jsonText and keeps the whole reply. The other formats first lose the envelope
 * in contentOf, then linesOf walks the value and calls itself for nested members, handing lists of
 * records to tableOf. Keys and cells pass through plainText on the way, so the line breaks and
 * tabs in the final text come from the layout and not from the data.
 */
import { isRecord } from '../../shared/record.ts';
import type { CliFormat } from './grammar.ts';

/**
 * These three stay visible as two characters each, so a title "a\nb" is shown as a\nb on one line.
 * Control characters without an entry here are dropped.
 */
const WRITTEN: Readonly<Record<string, string>> = { '\n': '\\n', '\r': '\\r', '\t': '\\t' };

/** What guests typed in must not steer the terminal, nor begin a line of its own. */
export function plainText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is taken out.
  return text.replace(/[\u0000-\u001f\u007f-\u009f]/g, (character) => WRITTEN[character] ?? '');
}

/** Terminals obey these, too, and JSON alone leaves them as they are. */
export function jsonText(value: unknown): string {
  return JSON.stringify(value).replace(
    /[\u0080-\u009f]/g,
    (character) => `\\u00${character.charCodeAt(0).toString(16)}`,
  );
}

/** What a command gave, as a text that ends its last line. A reply of the host is shown without its envelope. */
export function formatOutput(output: unknown, format: CliFormat, inColor: boolean): string {
  if (format === 'json') return `${jsonText(output)}\n`;
  const [first, ...others] = linesOf(contentOf(output), format, '');
  // The bold codes go on after the cells were cleaned, as plainText would strip the escape
  // character from them. An empty record gives no lines at all, so `first` can be undefined and
  // the output is then a single line break.
  const emphasised = inColor && format === 'table' && first !== undefined ? `\u001b[1m${first}\u001b[0m` : first;
  return `${[emphasised ?? '', ...others].join('\n')}\n`;
}

function contentOf(output: unknown): unknown {
  if (!isRecord(output) || output.ok !== true || !Object.hasOwn(output, 'instance')) return output;
  const { status, result } = output;
  // The result is spread last, so its own `status` wins over that of the envelope.
  return status && isRecord(result) ? { status, ...result } : result;
}

function linesOf(value: unknown, format: CliFormat, indent: string): readonly string[] {
  const deeper = `${indent}  `;
  if (Array.isArray(value)) {
    if (value.length === 0) return [`${indent}(empty)`];
    // For tsv even one record becomes a header and a row; a table needs two or more, and a lone
    // record is listed by its keys.
    const isTable = format === 'tsv' || (format === 'table' && value.length > 1);
    if (isTable && value.every(isRecord)) return tableOf(value, format, indent);
    return value.flatMap((element) =>
      isNested(element) ? linesOf(element, format, deeper) : `${indent}- ${cellOf(element)}`,
    );
  }
  if (!isRecord(value)) return [`${indent}${cellOf(value)}`];
  return Object.entries(value).flatMap(([key, member]) => {
    const name = plainText(key);
    if (!isNested(member)) return `${indent}${name}${format === 'tsv' ? '\t' : ': '}${cellOf(member)}`;
    if (format === 'tsv') return `${name}\t${cellOf(member)}`;
    return [`${indent}${name}`, ...linesOf(member, format, deeper)];
  });
}

function tableOf(
  records: readonly Readonly<Record<string, unknown>>[],
  format: CliFormat,
  indent: string,
): readonly string[] {
  // Records may differ in their keys: {a, b} and {b, c} give the columns a, b, c, in the order of
  // first sight.
  const columns = [...new Set(records.flatMap(Object.keys))];
  if (columns.length === 0) return [`${indent}(empty)`];
  const rows = [columns.map(plainText), ...records.map((record) => columns.map((column) => cellOf(record[column])))];
  if (format === 'tsv') return rows.map((row) => row.join('\t'));
  const widths = columns.map((column, index) => {
    // An id is of use only as a whole.
    const most = /(id|cursor)$/i.test(column) ? 128 : 40;
    return rows.reduce((widest, row) => Math.max(widest, Math.min(most, [...(row[index] ?? '')].length)), 0);
  });
  return rows.map((row) =>
    `${indent}${row.map((cell, index) => filled(cell, widths[index] ?? 0)).join('  ')}`.trimEnd(),
  );
}

function filled(cell: string, width: number): string {
  const characters = [...cell];
  // The ellipsis takes one place: at width 40, a cell of 41 characters keeps 39 and ends with "…".
  if (characters.length > width) return `${characters.slice(0, width - 1).join('')}…`;
  return cell + ' '.repeat(width - characters.length);
}

function isNested(value: unknown): boolean {
  return typeof value === 'object' && value !== null;
}

function cellOf(value: unknown): string {
  if (value === null || value === undefined) return '—';
  return plainText(typeof value === 'string' ? value : JSON.stringify(value));
}
