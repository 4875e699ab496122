/** The form in which short names that hosts give are compared: compatible characters, spacing and letter case aside. */
export function textKey(text: string): string {
  return text.normalize('NFKC').trim().replace(/\s+/g, ' ').toLowerCase();
}
