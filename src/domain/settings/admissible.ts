import { hasControlCharacters } from '../../shared/control-characters.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';

export type Accepts<T> = (value: unknown) => value is T;

/** Once it returns, the compiler knows the checked values by their types. */
export function check<R extends Readonly<Record<keyof T, unknown>>, T extends object>(
  record: R,
  sentence: string,
  accepted: { readonly [K in keyof T]: Accepts<T[K]> },
): asserts record is R & Readonly<T> {
  for (const key in accepted) {
    if (!accepted[key](record[key])) throw new Refusal(sentence);
  }
}

export function isBoolean(value: unknown): value is boolean {
  return typeof value === 'boolean';
}

export function isOneOf<const T extends readonly (string | number)[]>(choices: T): Accepts<T[number]> {
  const accepted: ReadonlySet<unknown> = new Set(choices);
  return (value): value is T[number] => accepted.has(value);
}

export function isWholeNumber(minimum: number, maximum: number): Accepts<number> {
  return (value): value is number => Number.isInteger(value) && isBetween(value, minimum, maximum);
}

/** A share of the whole, from nothing to all of it. */
export function isFraction(value: unknown): value is number {
  return isBetween(value, 0, 1);
}

function isBetween(value: unknown, minimum: number, maximum: number): value is number {
  return typeof value === 'number' && value >= minimum && value <= maximum;
}

export function isText(maximumLength: number): Accepts<string> {
  return (value): value is string => typeof value === 'string' && value.length <= maximumLength;
}

/** One line of text: no control characters. */
export function isLine(maximumLength: number): Accepts<string> {
  return (value): value is string =>
    typeof value === 'string' && value.length <= maximumLength && !hasControlCharacters(value);
}

/** A line that says something: not blank. */
export function isName(maximumLength: number): Accepts<string> {
  const accepts = isLine(maximumLength);
  return (value): value is string => accepts(value) && value.trim() !== '';
}

const DRIVE_OR_ROOT = /^(?:\/|[a-z]:[\\/])/i;
const NETWORK_SHARE = /^\\\\[^\\/]+[\\/][^\\/]+/;

/** A file or folder of the host's own: an absolute path of any system, or empty for none. */
export function isPrivatePath(value: unknown): value is string {
  return isLine(4096)(value) && (value === '' || DRIVE_OR_ROOT.test(value) || NETWORK_SHARE.test(value));
}

/** A record with exactly these keys, each with an accepted value. */
export function isRecordOf<const K extends string, T>(
  keys: readonly K[],
  accepts: Accepts<T>,
): Accepts<Readonly<Record<K, T>>> {
  return (value): value is Readonly<Record<K, T>> =>
    isRecord(value) && hasExactKeys(value, keys) && keys.every((key) => accepts(value[key]));
}
