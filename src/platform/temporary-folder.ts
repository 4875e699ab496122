import { accessSync, constants } from 'node:fs';
import { tmpdir } from 'node:os';

/** The address of a socket takes 107 bytes, and the browser needs 45 of them for what follows the folder. */
const LONGEST_FOLDER = 60;

/**
 * The browser and we put sockets into the folder for temporary files that the environment names. Where it can't hold
 * them, the system's own takes its place, also for all programs that we start.
 */
export function ensureTemporaryFolder(): void {
  if (process.platform !== 'win32' && !holdsSockets(tmpdir())) process.env.TMPDIR = '/tmp';
}

function holdsSockets(folder: string): boolean {
  try {
    // With the slash a file is refused.
    accessSync(`${folder}/`, constants.W_OK);
    return Buffer.byteLength(folder) <= LONGEST_FOLDER;
  } catch {
    return false;
  }
}
