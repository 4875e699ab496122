import type { Singer } from '../../../../src/domain/show/state.ts';
import { textKey } from '../../../../src/domain/songs/text-key.ts';

/** Whom somebody means who types this: the singer of this name, else the first one whose name begins so. */
export function singerCalled(singers: readonly Singer[], typed: string): Singer | undefined {
  return singerNamed(singers, typed) ?? findName(singers, typed, (name, text) => name.startsWith(text));
}

/** The singer of this whole name. */
export function singerNamed(singers: readonly Singer[], typed: string): Singer | undefined {
  return findName(singers, typed, (name, text) => name === text);
}

type Comparison = (name: string, text: string) => boolean;

function findName(singers: readonly Singer[], typed: string, fits: Comparison): Singer | undefined {
  const text = textKey(typed);
  if (text === '') return undefined;
  return (
    singers.find(({ name }) => fits(textKey(name), text)) ?? singers.find(({ name }) => fits(plainKey(name), text))
  );
}

/** Not every keyboard has the letters that a guest's phone has: "Jose" is José, though "José" isn't Jose. */
function plainKey(name: string): string {
  return textKey(
    name
      .normalize('NFD')
      .replace(/[\u0300-\u036f]/g, '')
      .replace(/[‘’]/g, "'"),
  );
}
