import type { SongProgress } from '../../../../src/bridges/preparation.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';

/** A song that can't be played yet, and what is being done about it. */
export interface SongPreparation {
  readonly failed: boolean;
  readonly label: string;
}

/** `progress`: none when the song is here. */
export function describeProgress(
  version: LibraryVersion | undefined,
  progress: SongProgress | undefined,
): SongPreparation | null {
  if (!version?.source || !progress) return null;
  const isVideo = version.source.provider === 'youtube';
  switch (progress.phase) {
    case 'failed':
      return { failed: true, label: `${isVideo ? 'Download' : 'Preparation'} failed · retry from the queue menu` };
    case 'downloading':
      return { failed: false, label: 'Downloading song…' };
    case 'authorizing':
      return { failed: false, label: 'Checking account…' };
    default:
      return { failed: false, label: isVideo ? 'Waiting for download…' : 'Preparing song…' };
  }
}
