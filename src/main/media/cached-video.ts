import { Refusal } from '../../shared/refusal.ts';
import type { MediaRow } from '../store/media-rows.ts';
import type { CheckSongFile } from './check-song-file.ts';
import type { MediaFingerprint } from './fingerprint-media.ts';
import { cachedVideoIdentityMatches } from './verified-media-file.ts';

export interface CachedVideoInspection extends MediaFingerprint {
  /** The file still has the content that was saved. */
  readonly valid: boolean;
}

export async function inspectCachedVideo(
  media: MediaRow,
  check: CheckSongFile,
  signal: AbortSignal,
): Promise<CachedVideoInspection> {
  try {
    const { fingerprint, identity } = await check(media.path, signal);
    if (cachedVideoIdentityMatches(media.path, identity)) {
      return { valid: fingerprint === media.fingerprint, fingerprint, identity };
    }
  } catch {
    // Told below, as for a file that changed right after the check.
  }
  throw new Refusal(
    signal.aborted
      ? 'Video verification was cancelled.'
      : 'The saved video could not be checked. Check its drive and wait for file changes to finish, then retry.',
  );
}

/** Whether a song still has the file that it had before a wait; null: it has none. */
export function sameStoredMedia(expected: MediaRow | null, actual: MediaRow | null): boolean {
  if (expected === null || actual === null) return expected === actual;
  return expected.id === actual.id && expected.path === actual.path && expected.fingerprint === actual.fingerprint;
}
