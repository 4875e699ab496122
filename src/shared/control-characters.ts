/** True when a text holds one of U+0000 to U+001F or U+007F. */
export function hasControlCharacters(text: string): boolean {
  return /[^ -~\u0080-\uffff]/.test(text);
}
