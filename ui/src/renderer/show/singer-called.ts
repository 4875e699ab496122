import type { Singer } from '../../../../src/domain/show/state.ts';
import { textKey } from '../../../../src/domain/songs/text-key.ts';
import type { Entry } from '../../components/combo-field.tsx';

/** One for each singer. Where several have the same name, all but the first get a number. */
export function singerEntries(singers: readonly Singer[]): readonly Entry[] {
  const taken = new Set<string>();
  return singers.map(({ id, name }) => {
    let text = name;
    for (let number = 2; taken.has(spelling(text)); number += 1) text = `${name} (${number})`;
    taken.add(spelling(text));
    return { id, text };
  });
}

/** Whom somebody means who types this name. */
export function singerCalled(singers: readonly Entry[], typed: string): Entry | undefined {
  const key = textKey(typed);
  return (
    singers.find(({ text }) => spelling(text) === spelling(typed)) ??
    singers.find(({ text }) => textKey(text) === key) ??
    singers.find(({ text }) => plainKey(text) === key)
  );
}

/** Whose name begins so, first of all the one who is called so. */
export function singersLike(singers: readonly Entry[], typed: string): readonly Entry[] {
  const called = singerCalled(singers, typed);
  const beginning = plainKey(typed);
  const others = singers.filter((singer) => singer !== called && plainKey(singer.text).startsWith(beginning));
  return called ? [called, ...others] : others;
}

function spelling(name: string): string {
  return name.normalize('NFC').trim().replace(/\s+/g, ' ');
}

/** Letters with a stroke, which Unicode doesn't take apart, and the i without a dot. */
const PLAIN_LETTERS: Readonly<Record<string, string>> = { ø: 'o', ł: 'l', đ: 'd', ı: 'i', '‘': "'", '’': "'" };

/** Not every keyboard has the letters that a guest's phone has: "Jose" is José, though "José" isn't Jose. */
function plainKey(name: string): string {
  const letters = textKey(name.normalize('NFD').replace(/[\u0300-\u036f]/g, ''));
  return letters.replace(/[øłđı‘’]/g, (letter) => PLAIN_LETTERS[letter] ?? letter);
}
