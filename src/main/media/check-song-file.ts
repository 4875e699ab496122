import { ReadyThread } from '../../machine/ready-thread.ts';
import type { fingerprintMedia, MediaFingerprint } from './fingerprint-media.ts';

export type CheckSongFile = typeof fingerprintMedia;

export interface SongFileCheck {
  readonly check: CheckSongFile;
  /** So that the first song doesn't wait for a thread. */
  prepare(): void;
}

/**
 * Reads whole files in a thread. There it takes a third of the time, and the main loop stays free for what plays. Each
 * file that is read at the same time has a thread of its own: a drive that hangs holds up no song of another one.
 */
export function createSongFileCheck(): SongFileCheck {
  const thread = new ReadyThread<string, MediaFingerprint>(new URL('./song-check-worker.ts', import.meta.url), null);
  return {
    check: (path, signal) => thread.ask(path, signal ?? null),
    prepare: () => thread.prepare(),
  };
}
