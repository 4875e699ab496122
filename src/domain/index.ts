// For scripts outside this project, which import the rules from here. Within it nobody does.

export { PROVIDER_CATALOG_IDS, PROVIDER_CATALOG_LABELS, type ProviderCatalogId } from '../shared/provider-catalogs.ts';
export { validateSessionSlug, validSessionLink } from '../shared/session-link.ts';
export { parseYouTubeChannels } from '../shared/youtube-channels.ts';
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
export { matchPlaylist, parsePlaylistDestination } from './library/playlist-match.ts';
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
export { validateCacheSelections } from './settings/cache-selections.ts';
export {
  DEFAULT_AUTOMATION_SETTINGS,
  DEFAULT_SETTINGS,
  DEFAULT_SINGER_BRANDING,
  DEFAULT_SINGER_QUEUE_SETTINGS,
  DEFAULT_SOURCE_VISIBILITY,
} from './settings/default-settings.ts';
export {
  DEFAULT_HOST_LAYOUT,
  DEFAULT_HOST_PANEL_SIZES,
  DEFAULT_HOST_VISIBLE_PANELS,
  findHostWorkspaceView,
  fitHostPanelSizes,
  HOST_PANEL_LIMITS,
  HOST_PANELS,
  type HostLayout,
  type HostLayoutSettings,
  type HostPanel,
  type HostPanelSizes,
  type HostPreviewPosition,
  type HostVisiblePanels,
  type HostWorkspaceView,
  MAX_WORKSPACE_VIEW_NAME,
  MAX_WORKSPACE_VIEWS,
} from './settings/host-layout.ts';
export { canonicalShortcut, formatShortcut } from './settings/key-binding.ts';
export {
  isHostLayout,
  parseHostLayout,
  parseHostWorkspaceViews,
  parsePanelSizes,
  parsePreviewPosition,
  parseViewName,
  parseVisiblePanels,
} from './settings/parse-host-layout.ts';
export { applySettingsPatch, parseSettings, validateSingerQueueSettings } from './settings/parse-settings.ts';
export { isProviderCatalogId, validProviderQuery } from './settings/provider-query.ts';
export {
  SETTINGS_VERSION,
  type Settings,
  type SettingsPatch,
  type SingerBranding,
  type SourceVisibility,
} from './settings/settings.ts';
export {
  DEFAULT_SHORTCUTS,
  KARAOKE_PAIR_IMPORT_LABEL,
  MAX_SHORTCUTS_PER_ACTION,
  parseShortcuts,
  SHORTCUT_ACTIONS,
  type ShortcutAction,
  type ShortcutActionId,
  type ShortcutMap,
} from './settings/shortcuts.ts';
export {
  ACCENT_COLORS,
  type AccentColor,
  APPEARANCE_FONTS,
  type Appearance,
  type AppearanceFont,
  appearanceFontStack,
  DEFAULT_BUMPER_TRACK,
  DESKTOP_UPDATE_MODES,
  type DesktopUpdateMode,
  isAppearanceFont,
  isDesktopUpdateMode,
  isLogoPosition,
  isQueueDisplayContent,
  LOGO_POSITIONS,
  type LogoPosition,
  type MetadataFormat,
  nextAccentColor,
  type QueueDisplayContent,
  RETIRED_BUMPER_TRACKS,
  type RotationMode,
  SOURCE_IDS,
  type SourceId,
} from './settings/vocabularies.ts';
export {
  DEFAULT_MELVANE_WORKSPACE,
  HOST_ZOOM_LEVELS,
  publicRoomUrl,
  resolveMelvaneTheme,
  roomShareUrl,
  validateMelvaneWorkspace,
} from './settings/workspace.ts';
export {
  builtInHostView,
  selectHostWorkspaceView,
  upsertHostWorkspaceView,
} from './settings/workspace-views.ts';
export { acceptRequest } from './show/accept-request.ts';
export { allowedVersion, isVersionAllowed, visibleVersions } from './show/allowed-versions.ts';
export { applyCommand, type CommandResult } from './show/apply-command.ts';
export { canonical } from './show/canonical.ts';
export type * from './show/commands.ts';
export { compactShow } from './show/compact-show.ts';
export { nonempty } from './show/field-checks.ts';
export { createInitialState } from './show/initial-state.ts';
export { orderedFuture } from './show/ordered-future.ts';
export { permitted } from './show/permitted.ts';
export { remainingPauseSeconds } from './show/playback-commands.ts';
export { awardAllListenerBonus } from './show/points/performance-points.ts';
export type * from './show/points/points-event.ts';
export { applyPointsEvent, newPointsLedger } from './show/points/points-ledger.ts';
export { validPoints } from './show/points/valid-points.ts';
export { futureRequestLimitMessage, singerRequestLimit } from './show/request-limit.ts';
export { nextSingerReturnAt, singerAvailable, timedSingerReturnAt } from './show/singer-availability.ts';
export * from './show/state.ts';
export { validState } from './show/valid-state.ts';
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
export { isLocalRecordingKey, isRecordingKey, recordingKeyFor } from './songs/recording-key.ts';
export {
  normalizeBlacklistIdentity,
  type SongIdentity,
  sameSong,
  songIdentity,
  songKey,
  songSearchIdentity,
} from './songs/song-identity.ts';
export { parseRecordingKeys, parseSongRating, validHeartVote } from './songs/song-rating.ts';
export { validStreamingSource, youtubeIdentity } from './songs/streaming-source.ts';
export { sourceForVersion, sourceIsVisible } from './songs/version-source.ts';
