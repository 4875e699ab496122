/** True for an id, and for any other text that must say something. */
export function nonempty(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

export function isText(value: unknown): value is string {
  return typeof value === 'string';
}

export function isBoolean(value: unknown): value is boolean {
  return typeof value === 'boolean';
}

/**
 * Zero passes; negative numbers, fractions, NaN and integers above Number.MAX_SAFE_INTEGER don't.
 */
export function isWholeNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0;
}

type Check<Type> = (value: unknown) => value is Type;

/**
 * Only undefined counts as absent: null goes to the check like other values.
 */
export function isOptional<Type>(value: unknown, check: Check<Type>): value is Type | undefined {
  return value === undefined || check(value);
}

/**
 * An empty list passes, whatever the check.
 */
export function isListOf<Item>(value: unknown, check: Check<Item>): value is readonly Item[] {
  return Array.isArray(value) && value.every(check);
}

/**
 * Compares as a Set does: ['a', 'a'] has size 1 but length 2, so the answer is false.
 */
export function isDistinct(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length;
}
