import { type SongProgress, withoutPlay } from '../../../../src/bridges/preparation.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { SOURCE_LABELS } from '../library/sources.ts';

/** A song that can't be played yet, and what is being done about it. */
export interface SongPreparation {
  readonly failed: boolean;
  /** It comes only when the host asks for it again. */
  readonly canRetry: boolean;
  readonly label: string;
  /** It is on this computer. */
  readonly isHere?: boolean;
}

/** `progress`: none when the song can start. */
export function describeProgress(
  version: LibraryVersion | undefined,
  progress: SongProgress | undefined,
): SongPreparation | null {
  if (!version || !progress) return null;
  if (progress.isHere && progress.failure !== null) {
    return { failed: true, canRetry: true, label: withoutPlay(progress.failure), isHere: true };
  }
  if (!version.source) return null;
  const { provider } = version.source;
  const isVideo = provider === 'youtube';
  if (progress.isSignedOut) {
    return { failed: true, canRetry: false, label: `Sign in to ${SOURCE_LABELS[provider]} in Sources` };
  }
  if (progress.phase === 'failed') {
    const end = progress.isCancelled ? 'cancelled' : 'failed';
    const label = `${isVideo ? 'Download' : 'Preparation'} ${end} · retry from the queue menu`;
    return { failed: !progress.isCancelled, canRetry: true, label };
  }
  const coming = { failed: false, canRetry: false };
  // All of it may be here: a start needs the service's leave.
  if (progress.isStuck && !isVideo) return { ...coming, label: `Waiting for ${SOURCE_LABELS[provider]}…` };
  switch (progress.phase) {
    case 'downloading':
      return { ...coming, label: 'Downloading song…' };
    case 'authorizing':
      return { ...coming, label: isVideo ? 'Downloading song…' : 'Checking account…' };
    default:
      return { ...coming, label: isVideo ? 'Waiting for download…' : 'Preparing song…' };
  }
}
