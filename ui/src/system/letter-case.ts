/** Letter case aside, whatever the system's language: in Turkish an I is no capital i. */
export function withoutCase(text: string): string {
  return text.replaceAll(/[ıİ]/g, 'i').toLowerCase();
}
