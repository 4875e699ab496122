/*
 * Builds the complete default settings out of smaller groups that are also exported on their own.
 * Most groups are spread into the one object, so their keys lie flat beside the others and take
 * their place in the file where the spread stands. Should two groups share a key, it keeps its
 * first position but takes the last value. Spreading is shallow: nested objects and lists are
 * shared with the groups, so changing one in place would change the defaults for everyone who
 * holds them.
 */
import { DEFAULT_LATEST_TRACK_DAYS } from '../library/latest-tracks.ts';
import { DEFAULT_LIBRARY_RESULT_FIELDS } from '../library/result-fields.ts';
import { DEFAULT_LIBRARY_SORT } from '../library/result-sort.ts';
import { DEFAULT_HOST_LAYOUT } from './host-layout.ts';
import type {
  AutomationSettings,
  Settings,
  SingerBranding,
  SingerQueueSettings,
  SourceVisibility,
} from './settings.ts';
import { SETTINGS_VERSION } from './settings.ts';
import { DEFAULT_BUMPER_TRACK } from './vocabularies.ts';
import { DEFAULT_MELVANE_WORKSPACE } from './workspace.ts';

/**
 * Spread first, so these keys open the settings file in the order given here.
 */
export const DEFAULT_SINGER_QUEUE_SETTINGS: SingerQueueSettings = {
  showQueueBetweenSongs: false,
  showIntermissionPoints: false,
  showIntermissionSongsSung: false,
  queueDisplayContent: 'rotation',
  showQueueDisplayPoints: false,
  showQueueDisplaySongsSung: false,
  queueDisplayLargeText: false,
  queueDisplayAutoCycle: false,
};

/**
 * The settings version travels in this group and reaches the full settings through its spread, so
 * it stands in the middle of the file, not at its head. The fade is in milliseconds: 1000 is one
 * second.
 */
export const DEFAULT_AUTOMATION_SETTINGS: AutomationSettings = {
  settingsVersion: SETTINGS_VERSION,
  autoAdvance: true,
  bumperOnLaunch: true,
  bumperFadeMs: 1000,
};

/**
 * Whether the logo is shown at all isn't part of this group: showDisplayLogo is set directly in
 * DEFAULT_SETTINGS.
 */
export const DEFAULT_SINGER_BRANDING: SingerBranding = {
  melvaneName: 'Tarnwick Karaoke',
  displayLogoSize: 50,
  displayLogoPosition: 'classic',
  bannerEnabled: false,
  bannerText: '',
  bannerPosition: 'bottom',
  bannerExpiresAt: '',
  bannerOnLaunch: false,
};

/**
 * Kept nested under sourceVisibility instead of being spread, so bare names such as local and
 * youtube don't become settings of their own. The switches for YouTube search and the catalogs are
 * separate keys.
 */
export const DEFAULT_SOURCE_VISIBILITY: SourceVisibility = {
  local: true,
  karaokenerds: true,
  youtube: true,
  karafun: true,
  partytyme: true,
  sunfly: true,
  stingray: true,
};

/** The order of the keys is the order in the settings file. */
export const DEFAULT_SETTINGS: Settings = {
  ...DEFAULT_SINGER_QUEUE_SETTINGS,
  latestTrackDays: DEFAULT_LATEST_TRACK_DAYS,
  ...DEFAULT_MELVANE_WORKSPACE,
  libraryResultFields: DEFAULT_LIBRARY_RESULT_FIELDS,
  libraryDefaultSort: DEFAULT_LIBRARY_SORT,
  librarySourceFilters: [],
  desktopUpdateMode: 'notify',
  includeBuiltInBumpers: true,
  mobileRoomDiscovery: true,
  applauseEnabled: true,
  applauseVolume: 0.75,
  pointsEnabled: true,
  sourceVisibility: DEFAULT_SOURCE_VISIBILITY,
  ...DEFAULT_HOST_LAYOUT,
  ...DEFAULT_AUTOMATION_SETTINGS,
  ...DEFAULT_SINGER_BRANDING,
  appearance: 'system',
  accentColor: 'blue',
  fontFamily: 'default',
  autoApprove: true,
  localControlEnabled: false,
  localQueueControlEnabled: false,
  localPlaybackControlEnabled: false,
  rotationMode: 'singer',
  maxFutureRequestsPerSinger: 3,
  layout: 'standard',
  metadataFormat: 'artist-title',
  metadataTemplates: [],
  masterVolume: 1,
  audioOutputId: '',
  autoBumper: true,
  autoBumperTrackId: DEFAULT_BUMPER_TRACK,
  showNextSingers: false,
  showDisplayLogo: true,
  singerDisplayFullscreen: false,
  lyricBackdrop: 'default',
  lyricBackdropFile: '',
  pauseIntervalSeconds: 0,
  retainRemoteMedia: true,
  karaokeNerdsCacheDirectory: '',
  ytDlpExecutable: '',
  ytDlpChannel: 'stable',
  providerCatalogEnabled: true,
  showUnavailableSources: false,
  providerCatalogProfiles: { karafun: '', partytyme: '', sunfly: '', stingray: '' },
  sharedCatalogEnabled: true,
  sharedCatalogConfigFile: '',
  ratingProfileConfigFile: '',
  pellaroBridgeConfigFile: '',
  karaokeNerdsAutoCache: false,
  karaokeNerdsBrands: [],
  karaokeNerdsArtists: [],
  songBlacklist: [],
  artistBlacklist: [],
  youtubeSearchEnabled: true,
  youtubeSearchMode: 'karaoke-channels',
  youtubeApprovedChannels: [],
  youtubeBlockedChannels: [],
};
