// Songs
export { PROVIDER_CATALOG_IDS, PROVIDER_CATALOG_LABELS, type ProviderCatalogId } from '../shared/provider-catalogs.ts';
export { isYtDlpChannel, type YtDlpChannel } from '../shared/yt-dlp-channel.ts';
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
