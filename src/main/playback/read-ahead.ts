import { open } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { READ_WITHOUT_LINKS } from '../../machine/file-identity.ts';
import { inTurn } from '../../shared/in-turn.ts';
import { identityAt } from '../media/verified-media-file.ts';

const BLOCK_BYTES = 1024 * 1024;
/** The song that has just begun comes first, and the host may still be choosing. */
const FIRST_REST_MS = 500;
const SHORTEST_REST_MS = 10;

/**
 * Reads the file that is needed next and keeps nothing of it: the system then has it in memory, and whoever reads it
 * doesn't wait for a slow drive. It says nothing about the file, which is checked when it is played.
 */
export interface ReadAhead {
  /** Null: none. The same file again is not read again. */
  follow(path: string | null): void;
}

export function createReadAhead(): ReadAhead {
  // A drive that hangs holds up one read, not one for each song.
  const readInTurn = inTurn();
  let current: string | null = null;
  let given = new AbortController();
  return {
    follow(path) {
      if (path === current) return;
      current = path;
      given.abort();
      given = new AbortController();
      const { signal } = given;
      // What is wrong with the file is found when it is checked.
      if (path !== null) readInTurn(() => readThrough(path, signal)).catch(() => {});
    },
  };
}

/** The song that plays may lie on the same drive: it has at least half of the time. */
async function readThrough(path: string, signal: AbortSignal): Promise<void> {
  const rest = (ms: number) => wait(ms, null, { signal, ref: false });
  await rest(FIRST_REST_MS);
  // A pipe would wait for somebody who writes.
  if (!(await identityAt(path))) return;
  await using file = await open(path, READ_WITHOUT_LINKS);
  const block = Buffer.allocUnsafeSlow(BLOCK_BYTES);
  for (;;) {
    const begunAt = performance.now();
    const { bytesRead } = await file.read(block, 0, BLOCK_BYTES, null);
    if (bytesRead === 0) return;
    await rest(Math.max(SHORTEST_REST_MS, performance.now() - begunAt));
  }
}
