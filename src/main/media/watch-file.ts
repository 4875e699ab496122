import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { inTurn } from '../../shared/in-turn.ts';
import type { identityAt } from './verified-media-file.ts';

const LOOK_EVERY_MS = 1000;
/** Between two looks: a whole queue of files costs next to nothing. */
const REST_MS = 20;

/** Resolves soon after the file has become another one. */
export type WatchFile = (path: string, signal: AbortSignal) => Promise<void>;

/**
 * Looks at one file after the other. Node's own `watchFile` looks at all at once: four on a drive that begins to hang keep
 * the application from every other file, also from the song that plays.
 */
export function createWatchFile(lookAt: typeof identityAt): WatchFile {
  const lookInTurn = inTurn();
  const look = (path: string) =>
    lookInTurn(async () => {
      const identity = await lookAt(path).catch(() => null);
      return wait(REST_MS, identity, { ref: false });
    });
  return async (path, signal) => {
    const before = await look(path);
    do await wait(LOOK_EVERY_MS, null, { signal, ref: false });
    while (isDeepStrictEqual(before, await look(path)));
  };
}
