import type { LocalRecordingLookup } from '../../domain/show/commands.ts';
import type { CommunityCatalog } from './community/community-catalog.ts';

/** What other services ask the Karaoke Nerds catalog for. */
export interface SongSources {
  readonly localRecordingFor: LocalRecordingLookup;
  /** Resolves when `localRecordingFor` knows whether the host has this video as a file of his own, or after a moment. */
  ownFilesChecked(youtubeId: string): Promise<void>;
  /** The catalog on this computer can be read until the show closes. */
  closeCommunityCatalog(): void;
}

export function createSongSources(catalog: CommunityCatalog): SongSources {
  return {
    localRecordingFor: catalog.localRecordingFor,
    ownFilesChecked: (youtubeId) => catalog.ownFilesChecked(youtubeId),
    closeCommunityCatalog: () => catalog.close(),
  };
}
