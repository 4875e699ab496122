import { writeFileSync } from 'node:fs';
import { errorCode } from '../shared/failure.ts';

/**
 * Makes an empty file for a database, which would let everybody read it; what SQLite puts beside it gets the same
 * rights. Never opens a file that exists: closing it again would drop a lock that this process holds on it.
 */
export function createOwnerOnly(path: string): void {
  try {
    writeFileSync(path, '', { flag: 'wx', mode: 0o600 });
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error;
  }
}
