import type { LocalRecordingLookup } from '../../domain/show/commands.ts';

/** Searches and catalogs on the internet. */
export interface SongSources {
  cancelYouTubeSearch(): void;
  /** The next question for ratings reads the connection profile anew. */
  forgetRatingsConnection(): void;
  readonly localRecordingFor: LocalRecordingLookup;
  closeCommunityCatalog(): void;
}

export const absentSongSources: SongSources = {
  cancelYouTubeSearch() {},
  forgetRatingsConnection() {},
  localRecordingFor: () => null,
  closeCommunityCatalog() {},
};
