import type { LocalRecordingLookup } from '../../domain/show/commands.ts';
import type { CommunityCatalog } from './community/community-catalog.ts';

/** Searches and catalogs on the internet. */
export interface SongSources {
  cancelYouTubeSearch(): void;
  /** The host is listening to a video in the YouTube player. */
  readonly youtubePlayerOpen: boolean;
  /** The next question for ratings reads the connection profile anew. */
  forgetRatingsConnection(): void;
  readonly localRecordingFor: LocalRecordingLookup;
  /** Resolves when `localRecordingFor` knows whether the host has this video as a file of his own, or after a moment. */
  ownFilesChecked(youtubeId: string): Promise<void>;
  /** Ends what is searched. The catalog on this computer can be read until the show closes. */
  shutdown(): void;
  closeCommunityCatalog(): void;
}

export function createSongSources(catalog: CommunityCatalog): SongSources {
  return {
    cancelYouTubeSearch() {},
    youtubePlayerOpen: false,
    forgetRatingsConnection() {},
    localRecordingFor: catalog.localRecordingFor,
    ownFilesChecked: (youtubeId) => catalog.ownFilesChecked(youtubeId),
    shutdown() {},
    closeCommunityCatalog: () => catalog.close(),
  };
}
