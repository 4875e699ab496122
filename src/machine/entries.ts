import { type Dirent, readdirSync } from 'node:fs';

/** What lies in a folder, for tidying up: one that isn't there, or can't be looked into, stays as it is. */
export function entriesOf(folder: string): readonly Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}
