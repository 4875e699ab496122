import { ReadyThread } from '../../machine/ready-thread.ts';
import type { MediaFingerprint } from './fingerprint-media.ts';

/** `isRead`: called now and then while something of the file comes, however slowly. */
export type CheckSongFile = (
  path: string,
  signal: AbortSignal | null,
  isRead?: () => void,
) => Promise<MediaFingerprint>;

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
  const thread = new ReadyThread<string, MediaFingerprint, null>(
    new URL('./song-check-worker.ts', import.meta.url),
    null,
  );
  return {
    check: (path, signal, isRead) => thread.ask(path, signal, isRead),
    prepare: () => thread.prepare(),
  };
}
