import { ids } from '../../../../src/domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';

/** What the queue of video downloads says of itself. */
export interface DownloadStatus {
  readonly queue: {
    readonly activeVersionId: string | null;
    readonly failures: readonly { readonly versionId: string }[];
  };
  /** YouTube songs whose video is saved. */
  readonly cachedVersionIds: readonly string[];
  /** Requested songs whose file is there. */
  readonly readyVersionIds: readonly string[];
}

export interface ProviderPreparationStatus {
  readonly versionId: string;
  readonly phase: 'authorizing' | 'downloading' | 'checking' | 'ready' | 'failed';
}

export interface ProviderPreparations {
  readonly karafun: readonly ProviderPreparationStatus[];
  readonly partytyme: readonly ProviderPreparationStatus[];
}

export const NO_PREPARATIONS: ProviderPreparations = { karafun: [], partytyme: [] };

/** A song that can't be played yet, and what is being done about it. */
export interface SongPreparation {
  readonly failed: boolean;
  readonly label: string;
}

const inWork = (label: string): SongPreparation => ({ failed: false, label });

/** Null: nothing has to be fetched any more. */
export function preparationStatusOf(
  version: LibraryVersion | undefined,
  downloads: DownloadStatus | null,
  preparations: ProviderPreparations,
): SongPreparation | null {
  if (!version?.source || (downloads && ids.has(downloads.readyVersionIds, version.id))) return null;
  const { provider } = version.source;
  if (provider === 'youtube') return downloadOf(version.id, downloads);

  const phase = preparations[provider].find(({ versionId }) => versionId === version.id)?.phase;
  if (phase === 'failed') return { failed: true, label: 'Preparation failed · retry from the queue menu' };
  if (phase === 'ready' && !downloads) return null;
  if (phase === 'downloading') return inWork('Downloading song…');
  return inWork(phase === 'authorizing' ? 'Checking account…' : 'Preparing song…');
}

function downloadOf(versionId: string, downloads: DownloadStatus | null): SongPreparation | null {
  if (!downloads) return inWork('Waiting for download…');
  if (ids.has(downloads.cachedVersionIds, versionId)) return null;
  if (downloads.queue.failures.some((failure) => failure.versionId === versionId)) {
    return { failed: true, label: 'Download failed · retry from the queue menu' };
  }
  return inWork(downloads.queue.activeVersionId === versionId ? 'Downloading song…' : 'Waiting for download…');
}
