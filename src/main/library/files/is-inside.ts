/*
 * Tells whether a path lies below a folder, by comparing the paths alone.
 */
import { isAbsolute, relative, sep } from 'node:path';

/** At any depth. */
export function isInside(folder: string, path: string): boolean {
  if (!isAbsolute(path)) return false;
  const below = relative(folder, path);
  // An empty result is the folder itself. With the separator, '../a' is outside while a name like
  // '..a' is inside.
  return below !== '' && below !== '..' && !below.startsWith(`..${sep}`) && !isAbsolute(below);
}
