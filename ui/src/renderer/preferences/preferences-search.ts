/** Words that people type between those that count. */
const PREFERENCE_STOP_WORDS: ReadonlySet<string> = new Set('a an and for in my of on the to with'.split(' '));

export function preferenceSearchTerms(text: string): readonly string[] {
  return foldPreferenceText(text)
    .split(' ')
    .filter((term) => term !== '' && !PREFERENCE_STOP_WORDS.has(term));
}

/** Every term stands somewhere in the section's title, the topic's title or its keywords. */
export function matchesPreferenceTerms(
  terms: readonly string[],
  section: string,
  topic: string,
  keywords: string,
): boolean {
  const searched = foldPreferenceText(`${section} ${topic} ${keywords}`);
  return terms.every((term) => searched.includes(term));
}

function foldPreferenceText(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/\p{M}/gu, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
