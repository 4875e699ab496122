/** True when a text holds one of U+0000 to U+001F or U+007F. */
export function hasControlCharacters(text: string): boolean {
  return /[^ -~\u0080-\uffff]/.test(text);
}

/** A text on one line in which nothing was lost: U+FFFD stands where letters could not be read. */
export function isWholeText(value: unknown, longest: number): value is string {
  const isFit = typeof value === 'string' && value !== '' && value.length <= longest;
  return isFit && !hasControlCharacters(value) && !value.includes('\ufffd');
}
