/** Not as the system's language has it: in Turkish the small I has no dot, and the i keeps its own as a capital. */
export function withoutCase(text: string): string {
  return text.replaceAll(/[ıİ]/g, 'i').toLowerCase();
}
