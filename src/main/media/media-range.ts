export interface ByteRange {
  readonly start: number;
  /** The last byte, not the one after it. */
  readonly end: number;
  /** The answer says which part it is. */
  readonly partial: boolean;
}

/** What a "Range" header asks of a file of this size; null when it can't be given. */
export function mediaRange(header: string | null, size: number): ByteRange | null {
  if (!Number.isSafeInteger(size) || size < 1) return null;
  if (header === null) return { start: 0, end: size - 1, partial: false };
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (first === '') {
    const length = Number(last);
    if (!Number.isSafeInteger(length) || length < 1) return null;
    return { start: Math.max(0, size - length), end: size - 1, partial: true };
  }
  const start = Number(first);
  const end = last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return Number.isSafeInteger(start) && Number.isSafeInteger(end) && start <= end
    ? { start, end, partial: true }
    : null;
}
