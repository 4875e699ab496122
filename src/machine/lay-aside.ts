import { existsSync } from 'node:fs';
import { renameNow } from './rename.ts';

/** Makes room where a file can't be read any more. Gives the new name, which nothing else had. */
export function layAside(path: string): string {
  let aside = `${path}.unreadable`;
  for (let number = 2; existsSync(aside); number++) aside = `${path}.unreadable-${number}`;
  renameNow(path, aside);
  return aside;
}
