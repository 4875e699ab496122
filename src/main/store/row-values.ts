import type { SQLOutputValue } from 'node:sqlite';

/** SQLite lets any column hold any kind of value: these say what a row must hold. */
export function textOf(value: SQLOutputValue | undefined): string {
  if (typeof value !== 'string') throw new Error('The show database holds another kind of value in place of a text.');
  return value;
}

export function textOrNull(value: SQLOutputValue | undefined): string | null {
  return value === null ? null : textOf(value);
}

export function numberOf(value: SQLOutputValue | undefined): number {
  if (typeof value !== 'number') throw new Error('The show database holds another kind of value in place of a number.');
  return value;
}
