const MAX_SHORT_STRING = 500;

/** An id or a name from outside: not blank and of bearable length. */
export function shortString(value: unknown): value is string {
  return typeof value === 'string' && value.length <= MAX_SHORT_STRING && value.trim() !== '';
}
