/*
 * Describes the preferences that control clients can name and checks their requests to change
 * them; it stores and applies nothing itself. One table of descriptions is expanded into a map
 * keyed by preference name or by `field.member`. The list of keys, the published definitions and
 * the accepted actions all draw on that map, so they can't disagree about which keys exist. Types
 * and default values are read from the default settings. A `reason` on an entry is the single
 * switch that makes a key read-only: its definition says so, and an action on it is refused with
 * that text.
 */
import { LIBRARY_RESULT_FIELDS } from '../domain/library/result-fields.ts';
import { DEFAULT_SETTINGS } from '../domain/settings/default-settings.ts';
import {
  HOST_LAYOUTS,
  HOST_PANEL_LIMITS,
  HOST_PANELS,
  HOST_PREVIEW_POSITIONS,
} from '../domain/settings/host-layout.ts';
import type { Settings } from '../domain/settings/settings.ts';
import {
  ACCENT_COLORS,
  APPEARANCE_FONTS,
  APPEARANCES,
  BANNER_POSITIONS,
  DESKTOP_UPDATE_MODES,
  LOGO_POSITIONS,
  LYRIC_BACKDROPS,
  METADATA_FORMATS,
  QUEUE_DISPLAY_CONTENTS,
  ROTATION_MODES,
  SOURCE_IDS,
  YOUTUBE_SEARCH_MODES,
} from '../domain/settings/vocabularies.ts';
import { HOST_ZOOM_LEVELS } from '../domain/settings/workspace.ts';
import { PROVIDER_CATALOG_IDS } from '../shared/provider-catalogs.ts';
import { hasExactKeys, isRecord } from '../shared/record.ts';
import { ControlError } from './protocol.ts';

/**
 * `choices`, `minimum` and `maximum` are only passed on to clients in definitions. No function
 * here compares an incoming value with them, so an action that sets `masterVolume` to 5 still gets
 * through parsing despite the maximum of 1.
 */
interface SettingDescription {
  /** One sentence. */
  readonly description: string;
  /** Of a list: what it may hold. */
  readonly choices?: readonly (string | number)[];
  /**
   * Zero is a real bound, as for `masterVolume`; a key without a bound leaves the property out.
   */
  readonly minimum?: number;
  readonly maximum?: number;
  /** Why clients can't change it, and where the host does. */
  readonly reason?: string;
}

/**
 * Used as a `reason`, so it does two jobs: it closes the key to clients and is the message they
 * get back when they try. The three local control switches carry it.
 */
const LOCAL_PERMISSION = 'Change this authorization preference in the desktop Preferences interface.';
/**
 * Given both to single fields and to each member of `providerCatalogProfiles`. Dropping it from
 * the members would open them to clients even while the field itself stays closed.
 */
const PRIVATE_FILE = 'Choose the private file in the desktop Preferences or Sources interface.';

/**
 * Keeps the order of the list, so clients see the choices as the vocabulary has them, without its
 * other properties.
 */
const idsOf = <Id extends string>(named: readonly { readonly id: Id }[]): readonly Id[] => named.map(({ id }) => id);

/**
 * Typed over `keyof Settings`, so a preference added there without a description here fails to
 * compile. The order of the properties counts too, as it becomes the order of the keys that
 * clients are shown. An entry is writable unless it is given a `reason`, so a new preference that
 * clients must not change needs one.
 */
const DESCRIPTIONS: Readonly<Record<keyof Settings, SettingDescription>> = {
  hostHandle: {
    description:
      'Public host handle used as the default Dada Rorav room code. Use 3–48 lowercase letters, digits or internal hyphens.',
  },
  hostSetupPending: {
    description: 'Whether the desktop is waiting for host onboarding.',
    reason: 'The first-run workflow manages this flag.',
  },
  hostZoom: { description: 'Host window zoom percentage.', choices: HOST_ZOOM_LEVELS },
  showRoomQr: { description: 'Show the Dada Rorav QR code when a room is online.' },
  roomQrUrl: {
    description: 'Optional public HTTP or HTTPS QR destination. An empty string uses the current room invitation.',
  },
  hostPreviewPosition: {
    description: 'Place the singer preview above or below the queue.',
    choices: HOST_PREVIEW_POSITIONS,
  },
  hostPanelSizes: { description: 'Saved layout dimensions in pixels for sidebar, queue, preview and libraryQueue.' },
  hostVisiblePanels: { description: 'Visibility of the five host workspace panels.' },
  hostWorkspaceViews: {
    description:
      'The saved workspace views, each with a name, layout, preview position, panel sizes and panel visibility.',
  },
  hostWorkspaceViewName: {
    description: 'Apply a saved workspace view by name. An empty string detaches the current layout from a saved view.',
  },
  singerScreenEnabled: { description: 'Enable the local singer-screen viewer.' },
  singerScreenPort: { description: 'Local port for the singer-screen viewer.', minimum: 1024, maximum: 65535 },
  settingsVersion: {
    description: 'Version of the persistent desktop preferences format.',
    reason: 'Melvane manages schema migrations.',
  },
  autoAdvance: { description: 'Advance the queue automatically after a song ends or the host skips it.' },
  bumperOnLaunch: { description: 'Allow the selected bumper when the desktop starts.' },
  bumperFadeMs: { description: 'Automatic bumper fade duration in milliseconds.', minimum: 500, maximum: 1700 },
  melvaneName: { description: 'Public show or host name displayed on the singer screen.' },
  displayLogoSize: { description: 'Singer-screen logo size percentage.', minimum: 10, maximum: 85 },
  displayLogoPosition: { description: 'Singer-screen logo location.', choices: idsOf(LOGO_POSITIONS) },
  bannerEnabled: { description: 'Show the message banner on the singer screen.' },
  bannerText: { description: 'Message shown in the singer-screen banner.' },
  bannerPosition: { description: 'Put the singer-screen banner at the top or bottom.', choices: BANNER_POSITIONS },
  bannerExpiresAt: {
    description: 'Banner expiry as an ISO timestamp with time zone, or an empty string for no expiry.',
  },
  bannerOnLaunch: { description: 'Restore the message banner when Melvane starts.' },
  latestTrackDays: {
    description: 'Days a new recording can appear in Latest Tracks. Zero disables new indicators.',
    minimum: 0,
    maximum: 365,
  },
  showQueueBetweenSongs: { description: 'Show the extended rotation on the singer screen between performances.' },
  showIntermissionPoints: { description: 'Show singer points on the intermission display.' },
  showIntermissionSongsSung: { description: 'Show completed song counts on the intermission display.' },
  queueDisplayContent: {
    description: 'Show the upcoming rotation or the active singer roster on the separate queue display.',
    choices: QUEUE_DISPLAY_CONTENTS,
  },
  showQueueDisplayPoints: { description: 'Show singer points on the separate queue display.' },
  showQueueDisplaySongsSung: { description: 'Show completed song counts on the separate queue display.' },
  queueDisplayLargeText: { description: 'Use larger text on the queue display.' },
  queueDisplayAutoCycle: { description: 'Automatically cycle pages on the queue display.' },
  libraryResultFields: {
    description: 'Visible song-library column IDs. Include title once. Custom metadata IDs use custom:FIELD.',
    choices: idsOf(LIBRARY_RESULT_FIELDS),
  },
  libraryDefaultSort: {
    description:
      'Default song-library sort. Use import-oldest, import-newest or a column ID followed by -asc or -desc.',
  },
  librarySourceFilters: {
    description: 'Initial song-library filters. An empty list means all enabled sources.',
    choices: SOURCE_IDS,
  },
  desktopUpdateMode: { description: 'Automatic desktop update behavior.', choices: DESKTOP_UPDATE_MODES },
  includeBuiltInBumpers: { description: 'Make bundled bumper music available.' },
  mobileRoomDiscovery: { description: 'Allow phones to discover the host’s active Dada Rorav room.' },
  applauseEnabled: { description: 'Enable applause effects in the show.' },
  applauseVolume: { description: 'Applause volume as a fraction from 0 to 1.', minimum: 0, maximum: 1 },
  pointsEnabled: { description: 'Track show points and credits for singers.' },
  sourceVisibility: { description: 'Enable or disable each saved, community, unmanaged and commercial song source.' },
  fontFamily: { description: 'Host and singer interface font family.', choices: idsOf(APPEARANCE_FONTS) },
  appearance: { description: 'Color theme for Melvane.', choices: APPEARANCES },
  accentColor: { description: 'Melvane accent color.', choices: ACCENT_COLORS },
  autoApprove: { description: 'Accept new song requests without waiting for host approval.' },
  localControlEnabled: { description: 'Enable the authenticated loopback API and CLI.', reason: LOCAL_PERMISSION },
  localQueueControlEnabled: {
    description: 'Allow authenticated local API clients to change the singer queue.',
    reason: LOCAL_PERMISSION,
  },
  localPlaybackControlEnabled: {
    description: 'Allow authenticated local API clients to control show playback.',
    reason: LOCAL_PERMISSION,
  },
  rotationMode: { description: 'Order the queue by singer rotation or arrival time.', choices: ROTATION_MODES },
  maxFutureRequestsPerSinger: {
    description: 'Maximum future requests per singer. Zero means unlimited.',
    minimum: 0,
    maximum: 50,
  },
  layout: { description: 'Apply a built-in host workspace layout.', choices: HOST_LAYOUTS },
  metadataFormat: {
    description: 'Filename interpretation when no metadata template matches.',
    choices: METADATA_FORMATS,
  },
  metadataTemplates: { description: 'Ordered filename or folder metadata templates used when importing.' },
  masterVolume: { description: 'Overall playback volume as a fraction from 0 to 1.', minimum: 0, maximum: 1 },
  audioOutputId: {
    description:
      'Selected audio output identifier. An empty string follows the system; changing this can pause playback.',
  },
  autoBumper: { description: 'Play bumper music during eligible interludes.' },
  autoBumperTrackId: { description: 'Track identifier for the automatic bumper.' },
  showNextSingers: { description: 'Show upcoming singers on the singer display.' },
  showDisplayLogo: { description: 'Show the host logo on the singer display.' },
  singerDisplayFullscreen: { description: 'Open the singer window full-screen when applicable.' },
  lyricBackdrop: {
    description: 'Singer-screen lyric background. Custom uses a file already chosen in Preferences.',
    choices: LYRIC_BACKDROPS,
  },
  lyricBackdropFile: { description: 'Private path to the custom MP4 lyric backdrop.', reason: PRIVATE_FILE },
  pauseIntervalSeconds: {
    description: 'Seconds to wait between eligible karaoke performances.',
    minimum: 0,
    maximum: 300,
  },
  retainRemoteMedia: { description: 'Keep supported remote recordings in the host’s selected cache.' },
  karaokeNerdsCacheDirectory: {
    description: 'Private directory used for downloaded karaoke videos.',
    reason: 'Choose the directory in desktop Preferences so its ownership can be checked.',
  },
  ytDlpExecutable: {
    description: 'Private path to a custom yt-dlp executable.',
    reason: 'Select the trusted executable on the desktop.',
  },
  ytDlpChannel: { description: 'Channel used by the managed yt-dlp installation.', choices: ['stable', 'nightly'] },
  providerCatalogEnabled: { description: 'Enable connected third-party catalog searches.' },
  showUnavailableSources: { description: 'Include results from sources that cannot currently be played.' },
  providerCatalogProfiles: {
    description: 'Private file locations for provider connection profiles.',
    reason: PRIVATE_FILE,
  },
  sharedCatalogEnabled: { description: 'Search the shared Karaoke Nerds catalog.' },
  sharedCatalogConfigFile: {
    description: 'Private path to a shared catalog connection profile.',
    reason: PRIVATE_FILE,
  },
  ratingProfileConfigFile: { description: 'Private path to a host song-rating profile.', reason: PRIVATE_FILE },
  pellaroBridgeConfigFile: {
    description: 'Private path to a Pellaro companion connection profile.',
    reason: PRIVATE_FILE,
  },
  karaokeNerdsAutoCache: {
    description: 'Cache Karaoke Nerds recordings for selected brands and artists automatically.',
  },
  karaokeNerdsBrands: { description: 'List of Karaoke Nerds brands selected for pre-caching.' },
  karaokeNerdsArtists: { description: 'List of artists selected for Karaoke Nerds pre-caching.' },
  songBlacklist: { description: 'Blocked song identities as a JSON array of objects with artist and title fields.' },
  artistBlacklist: { description: 'Blocked artists as a JSON array of exact artist names.' },
  youtubeSearchEnabled: { description: 'Enable curated YouTube karaoke discovery.' },
  youtubeSearchMode: {
    description: 'Use karaoke-channel hints and approved channels, or only approved channels.',
    choices: YOUTUBE_SEARCH_MODES,
  },
  youtubeApprovedChannels: {
    description: 'YouTube channel IDs, @handles or supported channel URLs allowed for curated results.',
  },
  youtubeBlockedChannels: {
    description: 'YouTube channel IDs, @handles or supported channel URLs excluded from results.',
  },
};

/** A preference, or with a member one value of a preference that is a record. */
export interface SettingEntry extends SettingDescription {
  /**
   * Names the preference even when the key stands for one member, so `settingValue` never has to
   * take a key apart at its dot.
   */
  readonly field: keyof Settings;
  /**
   * Null when the entry stands for the preference as a whole.
   */
  readonly member: string | null;
}

/**
 * Builds the map entries for parts of a preference that is a record. `describe` supplies the
 * complete description: nothing is taken over from the entry of the field, neither bounds nor
 * `reason`. Callers that need something besides the member's name, such as a label or limits, call
 * this once per member and let `describe` close over it.
 */
function membersOf(
  field: keyof Settings,
  members: readonly string[],
  describe: (member: string) => SettingDescription,
): readonly [string, SettingEntry][] {
  // For the field `sourceVisibility` and a member `x` this gives the key `sourceVisibility.x` and
  // an entry that holds the two names separately.
  return members.map((member) => [`${field}.${member}`, { field, member, ...describe(member) }]);
}

/** All that clients can name, in the order of every list of them. */
const ENTRIES: ReadonlyMap<string, SettingEntry> = new Map([
  ...(Object.keys(DESCRIPTIONS) as (keyof Settings)[]).map((field): [string, SettingEntry] => [
    field,
    { field, member: null, ...DESCRIPTIONS[field] },
  ]),
  ...membersOf('sourceVisibility', SOURCE_IDS, (source) => ({
    description: `Include the ${source} source in song searches and lists.`,
  })),
  ...HOST_PANELS.flatMap(({ id, label }) =>
    membersOf('hostVisiblePanels', [id], () => ({ description: `Show the ${label} in the host workspace.` })),
  ),
  ...Object.entries(HOST_PANEL_LIMITS).flatMap(([panel, limits]) =>
    membersOf('hostPanelSizes', [panel], () => ({ description: `Saved ${panel} panel size in pixels.`, ...limits })),
  ),
  ...membersOf('providerCatalogProfiles', PROVIDER_CATALOG_IDS, (catalog) => ({
    description: `Private connection profile for ${catalog}.`,
    reason: PRIVATE_FILE,
  })),
]);

/**
 * Computed once, when the module loads. Whole preferences come first, followed by the members for
 * source visibility, panel visibility, panel sizes and provider profiles.
 */
export const CONTROL_SETTINGS_KEYS: readonly string[] = [...ENTRIES.keys()];

/**
 * Definitions and actions both look up their keys here. It throws instead of returning undefined,
 * so callers use the entry without a check. The key must match exactly, including upper and lower
 * case.
 */
export function settingEntry(key: string): SettingEntry {
  const entry = ENTRIES.get(key);
  // A map knows just the keys that were put into it, so a name like `constructor`, which a plain
  // object would inherit, is refused as well.
  if (!entry) throw new ControlError('invalid-request', 'Choose a known settings key.');
  return entry;
}

/**
 * Works on whichever settings object it is given; the functions below pass the defaults, to learn
 * the value and the type that belong to a key.
 */
export function settingValue(settings: Settings, { field, member }: SettingEntry): unknown {
  const value: unknown = settings[field];
  // A member is looked up only inside a record. If the preference holds something else, its whole
  // value comes back, and a member that the record lacks gives undefined.
  return member !== null && isRecord(value) ? value[member] : value;
}

/**
 * The form of an entry that clients receive: the single `key` takes the place of `field` and
 * `member`, and `definitionOf` works out the rest.
 */
export interface ControlSettingsDefinition extends SettingDescription {
  readonly key: string;
  readonly type: 'string' | 'number' | 'boolean' | 'object' | 'array';
  /**
   * True exactly when the entry has no `reason`.
   */
  readonly writable: boolean;
  /**
   * Implies `writable`: a Boolean that clients can't change reports false here too.
   */
  readonly togglable: boolean;
  /**
   * For the key of a member, the default of that member alone and not of the whole record.
   */
  readonly defaultValue: unknown;
}

/** `parameters`: from the address of a request. They may name one key. */
export function controlSettingsDefinitions(parameters: URLSearchParams): {
  readonly definitions: readonly ControlSettingsDefinition[];
} {
  // `keys()` yields a repeated parameter each time it occurs, so `key=a&key=b` counts as two names
  // and is refused. `get` alone would quietly take the first.
  const names = [...parameters.keys()];
  if (names.length > 1 || names.some((name) => name !== 'key')) {
    throw new ControlError('invalid-request', 'Provide at most one settings definition key.');
  }
  // Null means that the parameter is absent, which asks for every definition. A parameter with an
  // empty value is still a key to look up.
  const key = parameters.get('key');
  const chosen = key === null ? CONTROL_SETTINGS_KEYS : [key];
  return { definitions: chosen.map(definitionOf) };
}

/**
 * For `bumperFadeMs`, which has no `reason`, the result keeps the minimum 500 and the maximum 1700
 * and is writable; with a number as its default it isn't togglable. `lyricBackdropFile` has a
 * `reason`, so it is neither writable nor togglable, and the reason is sent along.
 */
function definitionOf(key: string): ControlSettingsDefinition {
  const entry = settingEntry(key);
  // Takes out the internal names so that they aren't published. What remains in `description` is
  // the text together with those of the choices and bounds that the entry has.
  const { field: _field, member: _member, reason, ...description } = entry;
  const defaultValue = settingValue(DEFAULT_SETTINGS, entry);
  // `typeof` says `object` for an array, hence the test before it. The cast holds only while each
  // entry has a default of one of the listed types; for a missing default the type would read
  // `undefined`.
  const type = Array.isArray(defaultValue) ? 'array' : (typeof defaultValue as ControlSettingsDefinition['type']);
  const writable = reason === undefined;
  const togglable = writable && type === 'boolean';
  // The spread leaves `reason` out altogether for a writable key, instead of adding it as
  // undefined.
  return { key, type, ...description, writable, togglable, defaultValue, ...(reason !== undefined && { reason }) };
}

/**
 * The same two names are written out in `ControlSettingsAction` and in
 * `parseControlSettingsAction`; another action has to be added in all three places.
 */
export const CONTROL_SETTINGS_ACTIONS = ['set', 'toggle'] as const;

/**
 * A toggle carries no value, so its outcome depends on the setting at the time it is applied.
 */
export type ControlSettingsAction =
  | { readonly action: 'set'; readonly key: string; readonly value: unknown }
  | { readonly action: 'toggle'; readonly key: string };

export interface ControlSettingsResult {
  readonly key: string;
  /**
   * Unknown because its type depends on the key; the definition of the key gives that type.
   */
  readonly value: unknown;
  /** Some preference differs from before. */
  readonly changed: boolean;
}

export interface ControlSettingsView {
  readonly settings: Settings;
  /** Private paths that were left out. */
  readonly redactedFields: readonly string[];
}

/** What the value may be, the host finds out. */
export function parseControlSettingsAction(body: unknown): ControlSettingsAction {
  // Anything but a record is read as an empty one, so that null doesn't make the destructuring
  // throw and ends in the error below.
  const { action, key, value } = isRecord(body) ? body : {};
  // The exact keys depend on the action: a set without `value` is refused, and so is a toggle that
  // brings one.
  const keys = action === 'set' ? ['action', 'key', 'value'] : ['action', 'key'];
  const isAction = action === 'set' || action === 'toggle';
  // The shape is settled before the key is looked up, so `settingEntry` gets a string, and every
  // mistake in the shape gives the same error.
  if (!isRecord(body) || !isAction || typeof key !== 'string' || !hasExactKeys(body, keys)) {
    throw new ControlError('invalid-request', 'Provide a settings set or toggle action.');
  }
  const entry = settingEntry(key);
  // Stands before the Boolean check, so toggling a read-only key answers with its own reason,
  // whatever its type.
  if (entry.reason !== undefined) throw new ControlError('unsupported', entry.reason);
  if (action === 'set') return { action, key, value };
  // Judged by the default value, as the current settings aren't at hand here. A preference that is
  // a record is refused, while one of its members passes if its own default is a Boolean.
  if (typeof settingValue(DEFAULT_SETTINGS, entry) !== 'boolean') {
    throw new ControlError('invalid-request', 'Toggle accepts a Boolean setting.');
  }
  return { action, key };
}
