import type { LocalRecordingLookup } from '../../domain/show/commands.ts';

/** Searches and catalogs on the internet. */
export interface SongSources {
  cancelYouTubeSearch(): void;
  /** The host is listening to a video in the YouTube player. */
  readonly youtubePlayerOpen: boolean;
  /** The next question for ratings reads the connection profile anew. */
  forgetRatingsConnection(): void;
  readonly localRecordingFor: LocalRecordingLookup;
  /** Ends what is searched. The catalog on this computer can be read until the show closes. */
  shutdown(): void;
  closeCommunityCatalog(): void;
}

export const absentSongSources: SongSources = {
  cancelYouTubeSearch() {},
  youtubePlayerOpen: false,
  forgetRatingsConnection() {},
  localRecordingFor: () => null,
  shutdown() {},
  closeCommunityCatalog() {},
};
