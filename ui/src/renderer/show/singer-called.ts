import type { Singer } from '../../../../src/domain/show/state.ts';
import { textKey } from '../../../../src/domain/songs/text-key.ts';

/** Whom somebody means who types this: the singer of this name, else the first one whose name begins so. */
export function singerCalled(singers: readonly Singer[], typed: string): Singer | undefined {
  const text = textKey(typed);
  if (text === '') return undefined;
  return (
    singers.find(({ name }) => textKey(name) === text) ??
    singers.find(({ name }) => plainKey(name) === text) ??
    singers.find(({ name }) => textKey(name).startsWith(text)) ??
    singers.find(({ name }) => plainKey(name).startsWith(text))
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
