/** Printable ASCII with single spaces inside: most names, and nothing but their letter case can differ. */
export function isPlainText(text: string): boolean {
  return !/[^ -~]| {2}|^ | $/.test(text);
}

/** The form in which short names that hosts give are compared: compatible characters, spacing and letter case aside. */
export function textKey(text: string): string {
  if (isPlainText(text)) return text.toLowerCase();
  return text.normalize('NFKC').trim().replace(/\s+/g, ' ').toLowerCase();
}
