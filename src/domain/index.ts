// Library

// Songs
export { PROVIDER_CATALOG_IDS, PROVIDER_CATALOG_LABELS, type ProviderCatalogId } from '../shared/provider-catalogs.ts';
export { isYtDlpChannel, type YtDlpChannel } from '../shared/yt-dlp-channel.ts';
export {
  capturedMetadataValue,
  MAX_CAPTURED_METADATA_FIELDS,
  metadataFieldKey,
  validCapturedMetadata,
  validMetadataFieldName,
} from './library/captured-metadata.ts';
export {
  type FilenameMetadata,
  MAX_FILENAME_METADATA_BATCH,
  metadataFromFilename,
  metadataFromPath,
} from './library/filename-metadata.ts';
export {
  DEFAULT_LATEST_TRACK_DAYS,
  latestTrackDay,
  MAX_LATEST_TRACK_DAYS,
  recentTrackRange,
} from './library/latest-tracks.ts';
export { compileTemplate, METADATA_TEMPLATE_FIELDS, validateMetadataTemplates } from './library/metadata-template.ts';
export {
  DEFAULT_LIBRARY_RESULT_FIELDS,
  isCustomLibraryResultField,
  isLibraryResultField,
  LIBRARY_RESULT_FIELDS,
  libraryResultFieldOptions,
  MAX_LIBRARY_RESULT_FIELDS,
  parseLibraryResultFields,
} from './library/result-fields.ts';
export {
  activeLibrarySort,
  compareLibrarySortValues,
  DEFAULT_LIBRARY_SORT,
  isLibraryResultSort,
  nextLibrarySort,
} from './library/result-sort.ts';
export {
  libraryBpm,
  libraryDate,
  libraryDurationSeconds,
  libraryMusicalKey,
  validTrackDate,
} from './library/track-facts.ts';
export {
  MAX_BLACKLIST_ARTISTS,
  MAX_BLACKLIST_SONGS,
  MAX_BLACKLIST_TEXT,
  parseArtistBlacklist,
  parseSongBlacklist,
  type SongBlacklistEntry,
} from './songs/blacklist.ts';
export { compileSongBlacklist, type SongBlacklistMatcher } from './songs/blacklist-matcher.ts';
export {
  MAX_HOST_SONG_NOTES_LENGTH,
  MAX_HOST_SONG_TAG_LENGTH,
  MAX_HOST_SONG_TAGS,
  parseHostSongAnnotations,
  songTagKey,
} from './songs/host-annotations.ts';
export type * from './songs/library-version.ts';
export { isMissingSongStatus, MISSING_SONG_STATUSES, normalizeMissingRequest } from './songs/missing-song.ts';
export { MAX_POLICY_IDS, parseHostPolicy } from './songs/policy.ts';
export {
  normalizeBlacklistIdentity,
  type SongIdentity,
  sameSong,
  songIdentity,
  songKey,
  songSearchIdentity,
} from './songs/song-identity.ts';
export { validStreamingSource, youtubeIdentity } from './songs/streaming-source.ts';
export { sourceForVersion, sourceIsVisible } from './songs/version-source.ts';
