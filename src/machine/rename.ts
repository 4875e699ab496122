import { renameSync } from 'node:fs';
import * as files from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { errorCode } from '../shared/failure.ts';

const IN_USE = new Set(['EPERM', 'EACCES', 'EBUSY']);
const PAUSES_MS = [10, 20, 40, 80, 150, 300, 400];

/** Windows moves and replaces no file that is open elsewhere, and a virus scanner opens each new one for a moment. */
export async function rename(from: string, to: string): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await files.rename(from, to);
    } catch (error) {
      await wait(pauseAfter(error, attempt));
    }
  }
}

/** The same for whoever can't let anything else happen in between: all of this thread waits. */
export function renameNow(from: string, to: string): void {
  for (let attempt = 0; ; attempt++) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseAfter(error, attempt));
    }
  }
}

/** Throws what no pause can mend. */
function pauseAfter(error: unknown, attempt: number): number {
  const pause = PAUSES_MS[attempt];
  if (process.platform !== 'win32' || pause === undefined || !IN_USE.has(errorCode(error))) throw error;
  return pause;
}
