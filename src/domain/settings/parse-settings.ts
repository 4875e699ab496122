/*
 * Turns unknown data into complete, checked settings, or throws a `Refusal` at the first fault.
 * The data passes through migration, a search for unknown keys and the defaults before its values
 * are checked; then a new record is built from the checked and rebuilt parts. A patch is laid over
 * the current settings and takes the same path, so rules that join two settings hold after a
 * change as well. The order of the checks decides which message the host sees.
 */
import { PROVIDER_CATALOG_IDS } from '../../shared/provider-catalogs.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { parseYouTubeChannels } from '../../shared/youtube-channels.ts';
import { isYtDlpChannel } from '../../shared/yt-dlp-channel.ts';
import { MAX_LATEST_TRACK_DAYS } from '../library/latest-tracks.ts';
import { validateMetadataTemplates } from '../library/metadata-template.ts';
import { parseLibraryResultFields } from '../library/result-fields.ts';
import { isLibraryResultSort } from '../library/result-sort.ts';
import { parseArtistBlacklist, parseSongBlacklist } from '../songs/blacklist.ts';
import {
  check,
  isBoolean,
  isFraction,
  isLine,
  isName,
  isOneOf,
  isPrivatePath,
  isRecordOf,
  isText,
  isWholeNumber,
} from './admissible.ts';
import { validateCacheSelections } from './cache-selections.ts';
import { DEFAULT_SETTINGS } from './default-settings.ts';
import { migrateSettings } from './migrate-settings.ts';
import { isHostLayout, parseHostLayout } from './parse-host-layout.ts';
import { SETTINGS_VERSION, type Settings, type SingerQueueSettings } from './settings.ts';
import {
  ACCENT_COLORS,
  APPEARANCES,
  BANNER_POSITIONS,
  isAppearanceFont,
  isDesktopUpdateMode,
  isLogoPosition,
  isQueueDisplayContent,
  LYRIC_BACKDROPS,
  METADATA_FORMATS,
  ROTATION_MODES,
  SOURCE_IDS,
  type SourceId,
  YOUTUBE_SEARCH_MODES,
} from './vocabularies.ts';
import { validateMelvaneWorkspace } from './workspace.ts';

const NO_RECORD = 'Settings must be a JSON object.';
const NO_BACKDROP = 'Invalid lyric backdrop: choose the default, solid background, or an absolute custom MP4 path.';

const isKnownVersion = isWholeNumber(1, SETTINGS_VERSION);

/**
 * The order here is the order of the reports. The compiler does not compare this list with what
 * `validateSingerQueueSettings` asserts, so a switch that is left out would go unchecked.
 */
const SINGER_QUEUE_SWITCHES = [
  'showQueueBetweenSongs',
  'showIntermissionPoints',
  'showIntermissionSongsSung',
  'showQueueDisplayPoints',
  'showQueueDisplaySongsSung',
  'queueDisplayLargeText',
  'queueDisplayAutoCycle',
] as const;

/**
 * Preferences from outside, of this or an earlier version, whole or in part. Of several bad values the host reads of
 * the first in the order below.
 */
export function parseSettings(value: unknown): Settings {
  if (!isRecord(value)) throw new Refusal(NO_RECORD);
  // Must come before migration, which stamps the current version on its result and so hides the
  // one that was given. It also comes before the search for unknown keys, so a file from a later
  // version is refused for its version and not for settings that are new in it.
  if (value.settingsVersion !== undefined && !isKnownVersion(value.settingsVersion)) {
    throw new Refusal('Unsupported settings version. Use the settings file created by this application version.');
  }
  const migrated = migrateSettings(value);
  refuseUnknownKeys(migrated);
  // The defaults come first, which also fixes the order of the keys: a spread that overwrites a
  // key leaves it in its place. Every value is typed as unknown until a check narrows it. A key
  // that is present with undefined replaces its default and reaches the checks that way.
  const settings: Readonly<Record<keyof Settings, unknown>> = { ...DEFAULT_SETTINGS, ...migrated };

  validateMelvaneWorkspace(settings);
  validateSingerQueueSettings(settings);
  check(settings, 'Invalid available updates mechanism.', { desktopUpdateMode: isDesktopUpdateMode });
  check(settings, 'Invalid playback automation settings: fade must be 500–1700 milliseconds.', {
    autoAdvance: isBoolean,
    bumperOnLaunch: isBoolean,
    bumperFadeMs: isWholeNumber(500, 1700),
  });
  check(settings, 'Invalid singer display branding. Check the melvane name, logo size and banner expiry.', {
    melvaneName: isName(120),
    displayLogoPosition: isLogoPosition,
    displayLogoSize: isWholeNumber(10, 85),
    bannerEnabled: isBoolean,
    bannerOnLaunch: isBoolean,
    bannerText: isLine(1000),
    bannerPosition: isOneOf(BANNER_POSITIONS),
    bannerExpiresAt: isExpiry,
  });
  check(settings, 'Invalid accent color: choose blue, pink or purple.', { accentColor: isOneOf(ACCENT_COLORS) });
  check(settings, 'Invalid font: choose Melvane Default, System Sans, Serif, or Monospace.', {
    fontFamily: isAppearanceFont,
  });
  check(settings, 'Invalid automatic bumper settings.', {
    includeBuiltInBumpers: isBoolean,
    autoBumper: isBoolean,
    autoBumperTrackId: isName(128),
  });
  check(settings, 'Invalid settings: check appearance, queue, library, audio and singer display options.', {
    appearance: isOneOf(APPEARANCES),
    autoApprove: isBoolean,
    rotationMode: isOneOf(ROTATION_MODES),
    maxFutureRequestsPerSinger: isWholeNumber(0, 50),
    layout: isHostLayout,
    metadataFormat: isOneOf(METADATA_FORMATS),
    masterVolume: isFraction,
    audioOutputId: isText(1024),
    showNextSingers: isBoolean,
    showDisplayLogo: isBoolean,
    singerDisplayFullscreen: isBoolean,
    pauseIntervalSeconds: isWholeNumber(0, 300),
  });
  check(settings, 'Invalid shared catalog settings: choose an absolute private configuration path.', {
    sharedCatalogEnabled: isBoolean,
    sharedCatalogConfigFile: isPrivatePath,
  });
  check(settings, NO_BACKDROP, { lyricBackdrop: isOneOf(LYRIC_BACKDROPS), lyricBackdropFile: isVideoPath });
  // Each value can be valid alone and the pair still useless: "custom" is a known backdrop and an
  // empty path is allowed, but together they name no video.
  if (settings.lyricBackdrop === 'custom' && settings.lyricBackdropFile === '') throw new Refusal(NO_BACKDROP);
  check(settings, 'Invalid rating profile configuration: choose an absolute private JSON file path.', {
    ratingProfileConfigFile: isPrivatePath,
  });
  check(settings, 'Invalid Pellaro bridge profile: choose an absolute private connection JSON path.', {
    pellaroBridgeConfigFile: isPrivatePath,
  });
  check(settings, 'Invalid applause or points setting: use true or false.', {
    applauseEnabled: isBoolean,
    pointsEnabled: isBoolean,
  });
  check(settings, 'Invalid applause volume. Choose a level from 0% to 100%.', { applauseVolume: isFraction });
  check(settings, 'Invalid mobile room discovery setting: use true or false.', { mobileRoomDiscovery: isBoolean });
  check(settings, 'Invalid local control setting: use true or false.', {
    localControlEnabled: isBoolean,
    localQueueControlEnabled: isBoolean,
    localPlaybackControlEnabled: isBoolean,
  });
  check(settings, 'Invalid provider catalog setting: use true or false.', {
    providerCatalogEnabled: isBoolean,
    showUnavailableSources: isBoolean,
  });
  check(settings, 'Invalid new-track window. Enter a whole number of days from 0 to 365.', {
    latestTrackDays: isWholeNumber(0, MAX_LATEST_TRACK_DAYS),
  });
  check(settings, 'Invalid default library sort. Choose a sort field and direction.', {
    libraryDefaultSort: isLibraryResultSort,
  });
  check(settings, 'Invalid library source filters. List each selected source once.', {
    librarySourceFilters: isSourceSelection,
  });
  // Migration has already filled in sources that were added later, so an older record passes here.
  // One that lacks an original source does not: `{ local: true }` is refused.
  check(settings, 'Invalid source visibility settings: use true or false for each source.', {
    sourceVisibility: isRecordOf(SOURCE_IDS, isBoolean),
  });
  check(settings, 'Invalid provider catalog profiles: choose absolute private credential file paths.', {
    providerCatalogProfiles: isRecordOf(PROVIDER_CATALOG_IDS, isPrivatePath),
  });
  // The parsers that return a value are called in line with the other checks, to keep the order of
  // the reports. Their results wait for the record built at the end.
  const metadataTemplates = validateMetadataTemplates(settings.metadataTemplates);
  check(settings, 'Invalid yt-dlp release channel. Choose stable or nightly.', { ytDlpChannel: isYtDlpChannel });
  check(settings, 'Invalid yt-dlp executable: use an absolute path or leave blank for the managed build.', {
    ytDlpExecutable: isPrivatePath,
  });
  check(settings, 'Invalid Karaoke Nerds video-cache settings: use an absolute directory.', {
    karaokeNerdsCacheDirectory: isPrivatePath,
    karaokeNerdsAutoCache: isBoolean,
    retainRemoteMedia: isBoolean,
  });
  const karaokeNerdsBrands = validateCacheSelections(settings.karaokeNerdsBrands, 'brand');
  const karaokeNerdsArtists = validateCacheSelections(settings.karaokeNerdsArtists, 'artist');
  const songBlacklist = parseSongBlacklist(settings.songBlacklist);
  const artistBlacklist = parseArtistBlacklist(settings.artistBlacklist);
  check(settings, 'Invalid YouTube search settings: choose karaoke channels or approved channels only.', {
    youtubeSearchEnabled: isBoolean,
    youtubeSearchMode: isOneOf(YOUTUBE_SEARCH_MODES),
  });
  const youtubeApprovedChannels = parseYouTubeChannels(settings.youtubeApprovedChannels);
  const youtubeBlockedChannels = parseYouTubeChannels(settings.youtubeBlockedChannels);
  // Takes the whole record, picks out its own members and fits them together, such as the selected
  // view and the list of saved views.
  const hostLayout = parseHostLayout(settings);
  const libraryResultFields = parseLibraryResultFields(settings.libraryResultFields);

  const chosenSources = settings.librarySourceFilters;
  // The parsed parts come after `settings` and so replace the raw values, as when the position
  // "hidden" has become "above". Filtering the known sources puts the chosen ones in a fixed
  // order: youtube, local becomes local, youtube. The two spread records are copies, so that the
  // result doesn't share them with the input or the defaults. A setting that no check has narrowed
  // is still unknown here, and the assignment to `Settings` does not compile.
  const parsed: Settings = {
    ...settings,
    ...hostLayout,
    settingsVersion: SETTINGS_VERSION,
    libraryResultFields,
    librarySourceFilters: SOURCE_IDS.filter((source) => chosenSources.includes(source)),
    sourceVisibility: { ...settings.sourceVisibility },
    providerCatalogProfiles: { ...settings.providerCatalogProfiles },
    metadataTemplates,
    karaokeNerdsBrands,
    karaokeNerdsArtists,
    songBlacklist,
    artistBlacklist,
    youtubeApprovedChannels,
    youtubeBlockedChannels,
  };
  // Looks at the finished record, so it covers text at any depth, including what the parsers
  // returned. It comes last, and another fault is therefore reported first.
  refuseHalfCharacters(parsed);
  return parsed;
}

/** The preferences with a change laid over them. */
export function applySettingsPatch(current: Settings, patch: unknown): Settings {
  if (!isPlainRecord(patch)) throw new Refusal(NO_RECORD);
  // `parseSettings` would find unknown keys too, but only after the version. Checking the patch by
  // itself names them first.
  refuseUnknownKeys(patch);
  // The merge is shallow, so a nested record in the patch replaces the current one whole: panel
  // sizes that name just the queue get the default for the other three, not their current sizes.
  // Parsing everything again catches a change that is fine alone but doesn't fit the rest, such as
  // a custom backdrop without a file.
  return parseSettings({ ...current, ...patch });
}

/**
 * Stops at the first bad switch and looks at the content choice last. It returns nothing: the
 * caller's own record is narrowed, so after the call its values can be used with their types.
 */
export function validateSingerQueueSettings<R extends Readonly<Record<keyof SingerQueueSettings, unknown>>>(
  record: R,
): asserts record is R & SingerQueueSettings {
  for (const key of SINGER_QUEUE_SWITCHES) {
    if (!isBoolean(record[key])) throw new Refusal(`Invalid display setting ${key}. Use true or false.`);
  }
  if (!isQueueDisplayContent(record.queueDisplayContent)) {
    throw new Refusal('Invalid Queue Display content. Choose Upcoming queue or All Singers.');
  }
}

function refuseUnknownKeys(record: Readonly<Record<string, unknown>>): void {
  // Asks for own keys because `in` would also find inherited names such as "constructor" and
  // "toString" and let them pass as settings.
  const unknown = Object.keys(record).filter((key) => !Object.hasOwn(DEFAULT_SETTINGS, key));
  if (unknown.length > 0) throw new Refusal(`Unknown settings: ${unknown.join(', ')}`);
}

/** As a script may send them: a page that hands one to the browser can crash. */
function refuseHalfCharacters(settings: Settings): void {
  const broken = Object.entries(settings).find(([, value]) => !isWellFormed(value));
  if (broken) throw new Refusal(`Invalid text in ${broken[0]}: half of a character is missing.`);
}

function isWellFormed(value: unknown): boolean {
  if (typeof value === 'string') return value.isWellFormed();
  return typeof value !== 'object' || value === null || Object.values(value).every(isWellFormed);
}

/**
 * Accepts object literals, parsed JSON and objects without a prototype. Instances of a class are
 * refused, since a `Date` or `Map` would spread to nothing and look like a patch without changes.
 */
function isPlainRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return isRecord(value) && [Object.prototype, null].includes(Object.getPrototypeOf(value));
}

/**
 * An empty path passes because a custom video is optional; whether one is needed depends on the
 * chosen backdrop, which `parseSettings` checks. The ending may be in capitals, as in
 * "/videos/back.MP4".
 */
function isVideoPath(value: unknown): value is string {
  return isPrivatePath(value) && (value === '' || /\.mp4$/i.test(value));
}

/**
 * Seconds and up to three decimals are optional, but the zone is not: `Date.parse` reads a date
 * and time without one as local time, so the same text would mean another moment on another
 * computer.
 */
const ZONED_TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d{1,3})?)?(?:Z|[+-]\d\d:\d\d)$/;

/**
 * The pattern settles the shape and `Date.parse` the ranges: "2025-13-01T23:30Z" fits the pattern
 * but gives NaN. An empty text means no expiry.
 */
function isExpiry(value: unknown): value is string {
  return value === '' || (typeof value === 'string' && ZONED_TIME.test(value) && !Number.isNaN(Date.parse(value)));
}

/**
 * A repeated source makes the set smaller than the list: local, local has size 1 against length 2.
 * An empty list passes. The order is not checked, as `parseSettings` sets it afterwards.
 */
function isSourceSelection(value: unknown): value is readonly SourceId[] {
  return Array.isArray(value) && value.every(isOneOf(SOURCE_IDS)) && new Set(value).size === value.length;
}
