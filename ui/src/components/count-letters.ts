/** By the room that they take: a Chinese, Japanese or Korean letter counts twice, an accent not at all. */
export function countLetters(text: string): number {
  const wide = text.match(/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/gu) ?? [];
  return text.replace(/\p{Mark}/gu, '').length + wide.length;
}
