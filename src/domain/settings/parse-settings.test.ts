/*
 * Holds the parsing of settings to its promises: the order and wording of refusals, complete
 * results in a fixed key order, no sharing of nested data, migration of older records, and
 * patches. Most tests go through `parseSettings` with a record that names one or two keys and
 * leaves the rest to the defaults. Tables list the cases, and the helpers at the end turn refusals
 * into text and collect nested objects for comparison by identity.
 */
import { describe, expect, test } from 'vitest';
import { Refusal } from '../../shared/refusal.ts';
import { DEFAULT_SETTINGS } from './default-settings.ts';
import { applySettingsPatch, parseSettings } from './parse-settings.ts';
import { SETTINGS_VERSION } from './settings.ts';

/** One fault for each check, in the order in which they are reported. */
const FAULTS: readonly (readonly [Readonly<Record<string, unknown>>, string])[] = [
  [
    { settingsVersion: SETTINGS_VERSION + 1 },
    'Unsupported settings version. Use the settings file created by this application version.',
  ],
  [{ zeta: 1, alpha: 2 }, 'Unknown settings: zeta, alpha'],
  [{ hostHandle: 'No' }, 'Choose a host handle with 3–48 lowercase letters, numbers and internal hyphens.'],
  [{ hostZoom: 105 }, 'Choose a supported host zoom between 80% and 140%.'],
  [{ roomQrUrl: 'ftp://example.com' }, 'Enter a public HTTP or HTTPS address for the room QR code.'],
  [{ showQueueBetweenSongs: 1 }, 'Invalid display setting showQueueBetweenSongs. Use true or false.'],
  [{ queueDisplayAutoCycle: null }, 'Invalid display setting queueDisplayAutoCycle. Use true or false.'],
  [{ queueDisplayContent: 'all' }, 'Invalid Queue Display content. Choose Upcoming queue or All Singers.'],
  [{ desktopUpdateMode: 'on' }, 'Invalid available updates mechanism.'],
  [{ bumperFadeMs: 499 }, 'Invalid playback automation settings: fade must be 500–1700 milliseconds.'],
  [{ melvaneName: ' ' }, 'Invalid singer display branding. Check the melvane name, logo size and banner expiry.'],
  [{ accentColor: 'green' }, 'Invalid accent color: choose blue, pink or purple.'],
  [{ fontFamily: 'Arial' }, 'Invalid font: choose Melvane Default, System Sans, Serif, or Monospace.'],
  [{ autoBumperTrackId: '' }, 'Invalid automatic bumper settings.'],
  [
    { maxFutureRequestsPerSinger: 51 },
    'Invalid settings: check appearance, queue, library, audio and singer display options.',
  ],
  [
    { sharedCatalogConfigFile: 'catalog.json' },
    'Invalid shared catalog settings: choose an absolute private configuration path.',
  ],
  [
    { lyricBackdrop: 'custom' },
    'Invalid lyric backdrop: choose the default, solid background, or an absolute custom MP4 path.',
  ],
  [
    { ratingProfileConfigFile: 'x' },
    'Invalid rating profile configuration: choose an absolute private JSON file path.',
  ],
  [
    { pellaroBridgeConfigFile: 'x' },
    'Invalid Pellaro bridge profile: choose an absolute private connection JSON path.',
  ],
  [{ pointsEnabled: 'yes' }, 'Invalid applause or points setting: use true or false.'],
  [{ applauseVolume: 1.01 }, 'Invalid applause volume. Choose a level from 0% to 100%.'],
  [{ mobileRoomDiscovery: 0 }, 'Invalid mobile room discovery setting: use true or false.'],
  [{ localQueueControlEnabled: 0 }, 'Invalid local control setting: use true or false.'],
  [{ showUnavailableSources: 0 }, 'Invalid provider catalog setting: use true or false.'],
  [{ latestTrackDays: 366 }, 'Invalid new-track window. Enter a whole number of days from 0 to 365.'],
  [{ libraryDefaultSort: 'title' }, 'Invalid default library sort. Choose a sort field and direction.'],
  [{ librarySourceFilters: ['local', 'local'] }, 'Invalid library source filters. List each selected source once.'],
  [{ sourceVisibility: { local: true } }, 'Invalid source visibility settings: use true or false for each source.'],
  [
    { providerCatalogProfiles: { karafun: '', partytyme: '', sunfly: '', stingray: 'x' } },
    'Invalid provider catalog profiles: choose absolute private credential file paths.',
  ],
  [{ metadataTemplates: 'x' }, 'Metadata templates must be a list of at most 32 strings.'],
  [{ ytDlpChannel: 'beta' }, 'Invalid yt-dlp release channel. Choose stable or nightly.'],
  [
    { ytDlpExecutable: 'yt-dlp' },
    'Invalid yt-dlp executable: use an absolute path or leave blank for the managed build.',
  ],
  [{ retainRemoteMedia: 1 }, 'Invalid Karaoke Nerds video-cache settings: use an absolute directory.'],
  [{ karaokeNerdsBrands: {} }, 'Invalid Karaoke Nerds brand list.'],
  [{ karaokeNerdsArtists: ['a\tb'] }, 'Invalid Karaoke Nerds artist entry.'],
  [{ songBlacklist: 1 }, 'Invalid song blacklist: use an array of at most 2000 artist/title entries.'],
  [{ artistBlacklist: 1 }, 'Invalid artist blacklist: use an array of at most 1000 names.'],
  [{ youtubeSearchMode: 'all' }, 'Invalid YouTube search settings: choose karaoke channels or approved channels only.'],
  [{ youtubeApprovedChannels: 1 }, 'Use an array of at most 1000 YouTube channel IDs or @handles.'],
  [{ youtubeBlockedChannels: ['@one', '@ONE'] }, 'Duplicate YouTube channel ID or @handle.'],
  [{ hostWorkspaceViewName: 'None' }, 'Select an existing workspace view.'],
  [
    { libraryResultFields: ['artist'] },
    'Invalid library result fields. Keep the title field and list each field once.',
  ],
];

// Each round merges one row with all rows after it, so a check that runs too early reports a later
// sentence and fails the comparison. The first round holds the whole table and must complain of
// the version; the last holds `libraryResultFields` alone. The rows must name different keys,
// because `Object.assign` lets a later row overwrite an earlier one.
test('of several faults the earliest check is reported, in its own words', () => {
  const reported = FAULTS.map((_, index) =>
    refusalOf(Object.assign({}, ...FAULTS.slice(index).map(([values]) => values))),
  );
  expect(reported).toEqual(FAULTS.map(([, sentence]) => sentence));
});

// Walks the keys of the defaults instead of a written list, so a setting that is added there
// without a check fails here. The key is passed as the message, to tell which one it was.
test('no preference takes whatever is given', () => {
  for (const key of Object.keys(DEFAULT_SETTINGS)) {
    for (const value of [null, { what: 'ever' }]) expect(() => parseSettings({ [key]: value }), key).toThrow(Refusal);
  }
});

test.each([undefined, null, [], 4, 'text', true])('%j is no record of settings', (value) => {
  expect(() => parseSettings(value)).toThrow('Settings must be a JSON object.');
});

test('a record is complete and in the order of the file, whatever was given', () => {
  // Compared as JSON text because `toEqual` ignores the order of keys. The second half gives the
  // same settings in reverse and expects the order of the defaults all the same.
  expect(JSON.stringify(parseSettings({}))).toBe(JSON.stringify(DEFAULT_SETTINGS));
  const backwards = Object.fromEntries(Object.entries(DEFAULT_SETTINGS).reverse());
  expect(Object.keys(parseSettings(backwards))).toEqual(Object.keys(DEFAULT_SETTINGS));
});

test('no list or record inside is shared with the defaults or with what was given', () => {
  // The defaults alone may hold empty lists, so a saved view and a blacklist entry are given to
  // have records at a deeper level too. Parsing the result again also shows that a parsed record
  // passes unchanged.
  const given = parseSettings({ hostWorkspaceViews: [savedView], songBlacklist: [{ artist: 'a', title: 'b' }] });
  const parsed = parseSettings(given);
  expect(parsed).toEqual(given);
  // `includes` compares objects by identity, so equal copies pass and just a reference that was
  // handed on is caught.
  const shared = nestedRecords(parsed).filter(
    (record) => nestedRecords(given).includes(record) || nestedRecords(DEFAULT_SETTINGS).includes(record),
  );
  expect(shared).toEqual([]);
});

// The expected side names what differs from the defaults. A record without a version counts as
// version 1, which is why the first two cases end alike, while from version 2 on a bumper that was
// switched off stays off.
describe('migration', () => {
  test.each([
    [{ autoBumper: false }, { autoBumper: true }],
    [{ settingsVersion: 1, autoBumper: false }, { autoBumper: true }],
    [{ settingsVersion: 2, autoBumper: false }, { autoBumper: false }],
    [{ settingsVersion: 4, autoBumper: false }, { autoBumper: false }],
    [{ settingsVersion: 4, autoBumperTrackId: 'builtin-lounge' }, { autoBumperTrackId: 'builtin-zen' }],
    [
      { settingsVersion: 3, libraryResultFields: ['title', 'code'] },
      { libraryResultFields: ['title', 'code', 'brand'] },
    ],
    [{ libraryResultFields: ['title', 'artist'] }, { libraryResultFields: ['title', 'artist'] }],
    [{ settingsVersion: 4, libraryResultFields: ['title', 'code'] }, { libraryResultFields: ['title', 'code'] }],
    [
      { settingsVersion: 4, libraryResultFields: ['title', 'custom:catalog number'] },
      { libraryResultFields: ['title', 'catalogNumber'] },
    ],
    [
      { settingsVersion: 4, libraryDefaultSort: 'custom:catalog number-desc' },
      { libraryDefaultSort: 'catalogNumber-desc' },
    ],
    [
      { settingsVersion: 4, hostPreviewPosition: 'hidden' },
      { hostPreviewPosition: 'above', hostVisiblePanels: { ...DEFAULT_SETTINGS.hostVisiblePanels, preview: false } },
    ],
  ])('%j becomes %j', (stored, expected) => {
    // Freezing makes a write to the top level of the stored record throw, so this also shows that
    // migration works on a copy.
    expect(parseSettings(Object.freeze(stored))).toEqual({ ...DEFAULT_SETTINGS, ...expected });
  });

  // The text "4" is refused although it would convert to a number. Null is refused as well: only
  // an absent or undefined version counts as the first.
  test.each([0, 4.5, '4', null])('version %j is refused', (settingsVersion) => {
    expect(refusalOf({ settingsVersion })).toMatch(/^Unsupported settings version\./);
  });
});

// Each row gives a key, values that must come back unchanged, and values that must be refused.
// Many sit right at a limit: a path of 4096 characters with its slash passes and one of 4097
// doesn't. The month 13 has the right shape for a time and fails only when it is read as a date.
// The name " Friday " shows that `melvaneName` keeps its spaces.
test.each([
  ['hostHandle', ['', 'friday-9'], ['Friday', 'host', 9]],
  ['melvaneName', ['x'.repeat(120), ' Friday '], ['x'.repeat(121), '', null, 'a\nb']],
  [
    'bannerExpiresAt',
    ['', '2025-06-01T23:30Z', '2025-06-01T23:30:05.123-04:00'],
    ['2025-06-01T23:30', '2025-06-01 23:30Z', '2025-06-01T23:30:05.1234Z', '2025-13-01T23:30Z', 0],
  ],
  [
    'lyricBackdropFile',
    ['', '/videos/back.MP4', 'C:\\videos\\back.mp4', '\\\\server\\share\\back.mp4'],
    ['videos/back.mp4', '/videos/back.mov', '\\\\server.mp4', 'C:back.mp4', '/a\n.mp4'],
  ],
  ['ytDlpExecutable', [`/${'x'.repeat(4095)}`], [`/${'x'.repeat(4096)}`]],
  ['maxFutureRequestsPerSinger', [0, 50], [2.5, -1, '3']],
  ['masterVolume', [0, 0.5, 1], [Number.NaN, -0.1, Number.POSITIVE_INFINITY, '1']],
  [
    'sourceVisibility',
    [allSources(false)],
    [{ ...allSources(true), eighth: true }, { ...allSources(true), local: 1 }, []],
  ],
  [
    'karaokeNerdsBrands',
    [['x'.repeat(200)]],
    [['Brand A', ' brand a '], [' '], ['x'.repeat(201)], new Array(501).fill('x')],
  ],
])('%s', (key, accepted, refused) => {
  // `toHaveProperty` compares by content, so lists and records may be copies but must hold the
  // same values.
  for (const value of accepted) expect(parseSettings({ [key]: value })).toHaveProperty(key, value);
  for (const value of refused) expect(() => parseSettings({ [key]: value }), JSON.stringify(value)).toThrow();
});

// One case is the first half of a surrogate pair and the other the second. The second case sits
// inside a list entry, yet the message names the setting at the top.
test.each([
  ['audioOutputId', '\ud800'],
  ['songBlacklist', [{ artist: 'The Lanterns', title: 'Song \udc00' }]],
])('%s takes no half of a character', (key, value) => {
  expect(() => parseSettings({ [key]: value })).toThrow(`Invalid text in ${key}`);
});

test('names are trimmed and chosen sources put in their order', () => {
  // The sources are given in reverse, and the brand has a space on both sides.
  const settings = parseSettings({ karaokeNerdsBrands: [' Brand A '], librarySourceFilters: ['youtube', 'local'] });
  expect(settings).toMatchObject({ karaokeNerdsBrands: ['Brand A'], librarySourceFilters: ['local', 'youtube'] });
});

test.each(['constructor', '__proto__', 'toString'])('"%s" is not a setting', (key) => {
  // `JSON.parse` makes "__proto__" an own key, as a stored file would. In an object literal it
  // would set the prototype instead, and the test would prove nothing.
  const hostile: unknown = JSON.parse(`{"${key}": {"polluted": true}}`);
  expect(() => parseSettings(hostile)).toThrow(`Unknown settings: ${key}`);
  expect(() => applySettingsPatch(DEFAULT_SETTINGS, hostile)).toThrow(`Unknown settings: ${key}`);
  // Replaces the first "local" in the text, so the record keeps its number of members but has one
  // wrong name. Counting the members would not be enough to refuse it.
  const visibility = JSON.stringify(allSources(true)).replace('local', key);
  expect(() => parseSettings({ sourceVisibility: JSON.parse(visibility) })).toThrow('Invalid source visibility');
});

test('a patch changes what it names', () => {
  // `autoBumper` is false here on purpose: if the patched record were migrated as version 1, it
  // would turn true and the next comparison would fail.
  const current = parseSettings({ accentColor: 'pink', autoBumper: false, settingsVersion: 4 });
  expect(applySettingsPatch(current, { hostZoom: 120 })).toEqual({ ...current, hostZoom: 120 });
  // A `Date` or an empty `Map` has no own keys to spread, so without a check of its kind it would
  // pass as an empty patch.
  for (const patch of [undefined, null, [], new Date(), new Map()]) {
    expect(() => applySettingsPatch(current, patch)).toThrow('Settings must be a JSON object.');
  }
  // The zoom is bad too, but the unknown key is reported first.
  expect(() => applySettingsPatch(current, { hostZoom: 1, other: 1 })).toThrow('Unknown settings: other');
  expect(() => applySettingsPatch(current, { hostZoom: null })).toThrow('Choose a supported host zoom');
});

/**
 * This constant can stand below the tests because their bodies run after the whole module has been
 * evaluated. It could not be used in a `test.each` table above, which is built while the module
 * loads.
 */
const savedView = {
  name: 'Late Show',
  layout: 'library',
  hostPreviewPosition: 'below',
  hostPanelSizes: DEFAULT_SETTINGS.hostPanelSizes,
  hostVisiblePanels: DEFAULT_SETTINGS.hostVisiblePanels,
};

/**
 * Gives "accepted" instead of throwing when nothing is refused, so a missing check shows up as a
 * wrong entry in the compared list.
 */
function refusalOf(value: unknown): string {
  try {
    parseSettings(value);
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
  return 'accepted';
}

/**
 * The tables above call this while the module loads, which works because function declarations are
 * hoisted. Taking the names from the defaults keeps the record complete when a source is added.
 */
function allSources(visible: boolean): Record<string, boolean> {
  return Object.fromEntries(Object.keys(DEFAULT_SETTINGS.sourceVisibility).map((source) => [source, visible]));
}

/**
 * Collects the arrays and objects at every depth, without the outermost one. It has no guard
 * against cycles, so it suits plain data such as settings.
 */
function nestedRecords(value: object): object[] {
  return Object.values(value)
    .filter((part) => typeof part === 'object' && part !== null)
    .flatMap((part) => [part, ...nestedRecords(part)]);
}
