/*
 * Builds the object that the page finds as globalThis.qmr and answers its calls from a few
 * variables in this module: the show, the settings, the shortcuts, the logo and the activity
 * switch. Commands go through perform, which hands them to the real applyCommand, keeps the
 * resulting state and publishes it to the page. Settings, shortcuts and the logo are kept and
 * pushed in a similar way by their own handlers. Larger areas are answered by helpers that get the
 * bridge and, where they need the show, a function that reads it. Most other handlers return fixed
 * values, and some throw to give the page an error.
 */
import { audience } from '../../src/bridges/audience.ts';
import { collections } from '../../src/bridges/collections.ts';
import { foundSongs } from '../../src/bridges/community-catalog.ts';
import { desktopUpdates } from '../../src/bridges/desktop-updates.ts';
import { hostBridge } from '../../src/bridges/host-bridge.ts';
import type { HostCommand } from '../../src/bridges/host-command.ts';
import { library } from '../../src/bridges/library.ts';
import { localControl } from '../../src/bridges/local-control.ts';
import { localShowPresence } from '../../src/bridges/local-show-presence.ts';
import { playback } from '../../src/bridges/playback.ts';
import { type ComingSongs, preparation } from '../../src/bridges/preparation.ts';
import { type HostAction, shell } from '../../src/bridges/shell.ts';
import { shortcuts } from '../../src/bridges/shortcuts.ts';
import { type HostActionResult, show } from '../../src/bridges/show.ts';
import { type SingerPreviewFrame, singerPreview } from '../../src/bridges/singer-preview.ts';
import { singerScreens } from '../../src/bridges/singer-screens.ts';
import { vocalMix } from '../../src/bridges/vocal-mix.ts';
import { catalogRecording } from '../../src/domain/library/catalog-recording.ts';
import type { DiscoveredResultSelection } from '../../src/domain/library/online-songs.ts';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import { applySettingsPatch } from '../../src/domain/settings/parse-settings.ts';
import type { Settings } from '../../src/domain/settings/settings.ts';
import { DEFAULT_SHORTCUTS, parseShortcuts } from '../../src/domain/settings/shortcuts.ts';
import { nextAccentColor, SOURCE_IDS } from '../../src/domain/settings/vocabularies.ts';
import { applyCommand } from '../../src/domain/show/apply-command.ts';
import type { CommandOf } from '../../src/domain/show/commands.ts';
import { createInitialState } from '../../src/domain/show/initial-state.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import { PROVIDER_CATALOG_IDS } from '../../src/shared/provider-catalogs.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { createAnsweredBridge } from './answered-bridge.ts';
import { smallShow } from './small-show.ts';
import { answerBumpers } from './stand-in-bumpers.ts';
import { answerCatalogs } from './stand-in-catalogs.ts';
import { answerCollections } from './stand-in-collections.ts';
import { answerDownloads } from './stand-in-downloads.ts';
import { answerFilenameMetadata } from './stand-in-filenames.ts';
import { answerLibraryFiles } from './stand-in-files.ts';
import { answerController, answerInternetRoom, answerRooms } from './stand-in-rooms.ts';
import { answerSong } from './stand-in-song.ts';

/*
 * Takes the place of the main process inside the page: the real rules, nothing saved. The address says how it starts:
 * ?show=small, large or empty, and ?settings= those that differ from the defaults, as JSON.
 */
const given = new URLSearchParams(location.search);
const bridge = createAnsweredBridge(hostBridge);
const { members, answer, push } = bridge;
// These functions read state, which is declared further down. That works because they run only
// when a test calls them, after the module has been evaluated.
Object.assign(globalThis, {
  qmr: members,
  /** For tests: what the application's menu would ask of the window. */
  chooseFromMenu: (action: HostAction) => push(shell.onAppAction, action),
  /** For tests: the next song starts by itself, or no longer. */
  pushAdvance: (advances: boolean) => push(playback.onAdvance, advances),
  /** For tests: the drive with this song doesn't answer. */
  pushHangingSong: (generation: string | null) => push(playback.onHangingSong, generation),
  /** For tests: the singer display shows something else. */
  pushSingerPreview: (frame: SingerPreviewFrame) => push(singerPreview.onSingerPreview, frame),
  /** For tests: how far the songs from elsewhere are. */
  pushComingSongs: (coming: ComingSongs) => push(preparation.onComingSongs, coming),
  /** For tests: the song on stage comes in parts. */
  pushVocalMix() {
    // The stems carry the generation now on stage, so a song should be playing before a test calls
    // this.
    const stems = [{ id: 1, role: 'lead', label: 'Lead Vocals', volume: 0 }] as const;
    push(vocalMix.vocalMix.subscribe, { generation: state.playback?.generationId ?? '', stems });
  },
  /** For tests: as an import does. */
  addSongs(titles: readonly string[]) {
    // The title doubles as the id, so titles must differ from one another and from the ids already
    // in the show.
    const versions = titles.map((title) => ({ id: title, title, artist: 'Late Arrivals', rating: 'clean' as const }));
    // No command runs here, so the revision is raised by hand. The state is replaced by a new
    // object and not altered in place.
    state = { ...state, revision: state.revision + 1, versions: [...state.versions, ...versions] };
    push(show.subscribe, state);
  },
  /** For tests: another show takes the place of this one, without any song of it. */
  loadEmptyShow() {
    // The revision goes on from the former show, say from 12 to 13, so it does not fall back
    // although the show is new.
    state = { ...createInitialState('other show', 'epoch'), revision: state.revision + 1 };
    push(show.subscribe, state);
  },
  // Unlike addSongs this goes through perform and so by the rules of the show. Every version with
  // one of the titles is named, and titles that the show lacks are passed over.
  removeSongs(titles: readonly string[]) {
    perform({
      type: 'removeLocalVersions',
      ids: state.versions.flatMap((v) => (titles.includes(v.title) ? v.id : [])),
    });
  },
});

/**
 * Functions and not finished states, so that just the chosen show is built.
 */
const shows: Readonly<Record<string, () => ShowState>> = {
  small: smallShow,
  large: largeShow,
  empty: () => createInitialState('show', 'epoch'),
};
/**
 * A missing or unknown name, such as ?show=huge, gives the small show.
 */
let state = (shows[given.get('show') ?? ''] ?? smallShow)();
/**
 * JSON that cannot be parsed throws here, which ends the module before the mark below is set and
 * before any call has its answer.
 */
let settings = applySettingsPatch(DEFAULT_SETTINGS, JSON.parse(given.get('settings') ?? '{}'));
let keys = DEFAULT_SHORTCUTS;

/** From here on it is the page's own time. */
performance.mark('stand-in-ready');

/** Before the answer, as the main process does. */
const publish = () => queueMicrotask(() => push(show.subscribe, state));

/**
 * Wraps the command in an envelope made from the current state, so the expected revision is always
 * the latest and the page need not send one. The sender is always the host.
 */
function perform(command: HostCommand | CommandOf<'removeLocalVersions' | 'addVersion'>): HostActionResult {
  const { revision: expectedRevision, showId, hostEpoch } = state;
  // The page's start command does not carry the generation id by which a playback is told from the
  // next, so a new one is added for each start.
  const wanted = command.type === 'start' ? { ...command, generationId: crypto.randomUUID() } : command;
  const envelope = { commandId: crypto.randomUUID(), showId, hostEpoch, expectedRevision, command: wanted };
  const result = applyCommand(state, { ...envelope, actor: { role: 'host', id: 'host' } }, settings, Date.now());
  // State is taken over and published whether or not the command succeeded; the outcome decides
  // only what the caller gets back.
  state = result.state;
  // The push runs in a microtask and reads the state only then. Two commands in one go, as in
  // requestCatalogTrack, therefore push the final state twice and never the one in between.
  publish();
  return result.outcome.ok ? { ok: true } : { ok: false, error: result.outcome.message };
}

/**
 * Turns a search result into a version of the show and returns its new id, which callers need to
 * request the song. Results of another kind are refused with an error before anything changes.
 */
function takeIn(song: DiscoveredResultSelection): string {
  if (song.kind !== 'karaokenerds') throw new Error('Search again and choose an available recording.');
  const version = catalogRecording(song.track, crypto.randomUUID(), 'karaokenerds');
  perform({ type: 'addVersion', version });
  return version.id;
}

function takeSettings(next: Settings): Settings {
  settings = next;
  // A timer holds the push back until the current call has returned, so the caller has its value
  // first. What is pushed is whatever the settings are by then.
  setTimeout(() => push(shell.onSettings, settings));
  return settings;
}

answer(show.getState, () => state);
answer(show.command, perform);
answer(foundSongs.requestCatalogTrack, ({ track, singerId, requestId }) => {
  // The version must be in the show before the request that names it. Its id goes back to the page
  // even if the request is refused.
  const versionId = takeIn({ kind: 'karaokenerds', track });
  return { ...perform({ type: 'request', versionId, singerId, requestId }), versionId };
});
answer(preparation.getComingSongs, () => {
  const waiting = { phase: 'waiting', received: 0, total: null, failure: null } as const;
  // Only versions with a source are listed, each as waiting with nothing received. Those without
  // one count as local files, for which getLibraryFilenames has the names.
  return Object.fromEntries(state.versions.flatMap(({ id, source }) => (source ? [[id, waiting]] : [])));
});
answer(preparation.prepareSong, () => ({ ok: false, error: 'Playback is not connected for this service.' }));

answer(shell.getAppVersion, () => '1.0.0');
answer(shell.appReady, () => {});
answer(shell.refreshMenu, () => {});
answer(shell.updateMenuContext, () => {});
answer(shell.openDisplay, () => {});
answer(shell.toggleHostFullscreen, () => {});
answer(shell.toggleDisplayFullscreen, () => {
  throw new Error('Open the singer display first.');
});
// Settings are read at each call and so include saved changes; the rest is the same every time.
answer(shell.getSettings, () => ({
  settings,
  path: '/settings.json',
  created: false,
  systemPrefersDark: true,
  relayOrigin: 'https://rooms.example',
  offered: {
    searchableSources: SOURCE_IDS,
    providerCatalogs: PROVIDER_CATALOG_IDS,
    hasKaraFunAccounts: true,
    hasPartyTymeAccounts: true,
    hasKaraokeOnDemand: true,
  },
}));
// The patch is laid over the current settings, so fields it leaves out keep their values.
answer(shell.saveSettings, (patch) => takeSettings(applySettingsPatch(settings, patch)));
// Answers with the new colour alone, while the push from takeSettings brings the whole settings.
answer(shell.cycleAccentColor, () => {
  const accentColor = nextAccentColor(settings.accentColor);
  return takeSettings({ ...settings, accentColor }).accentColor;
});
answer(shell.revealConfigFile, () => {
  throw new Error('Configuration file is unavailable.');
});
let logo: string | null = null;
/**
 * Both choosing and clearing end here, so the stored logo and what the page was told stay the
 * same. Null means no logo.
 */
const takeLogo = (next: string | null) => {
  logo = next;
  push(shell.onDisplayLogo, logo);
};
answer(shell.getDisplayLogo, () => logo);
answer(shell.clearDisplayLogo, () => takeLogo(null));
answer(shell.chooseDisplayLogo, () => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 3 1"><path fill="#e94" d="M0 0h3v1H0z"/></svg>';
  // The picture has to be encoded because its colour contains a #, which would otherwise begin the
  // fragment of the URL and cut the picture off.
  takeLogo(`data:image/svg+xml,${encodeURIComponent(picture)}`);
  return true;
});

/**
 * Kept between calls, so that get returns what set was last given.
 */
let sharesActivity = false;
answer(localShowPresence.localShowPresence.get, () => sharesActivity);
answer(localShowPresence.localShowPresence.set, (enabled) => {
  sharesActivity = enabled;
  return enabled;
});
answer(localShowPresence.showAnalyticsDocumentation, () => {});

answer(localControl.getLocalControlStatus, () => ({ enabled: false, status: 'disabled' as const }));
answer(localControl.showControlCli, () => {});
answer(desktopUpdates.desktopUpdateStatus, () => ({
  phase: 'unavailable' as const,
  message: 'Update checks are available in packaged Melvane builds.',
}));

answer(shortcuts.getShortcuts, () => ({ shortcuts: keys, path: '/keybindings.json', error: '' }));
answer(shortcuts.saveShortcuts, (changed) => {
  // What is kept, pushed and returned is the parsed result, not the raw input, so all three agree.
  keys = parseShortcuts(changed);
  push(shortcuts.onShortcuts, keys);
  return keys;
});

answer(shortcuts.editShortcutsFile, () => {});

answer(library.getLibraryFilenames, async () => {
  await new Promise((resolve) => setTimeout(resolve, 50));
  // The state is read after the wait, so songs added during those 50 ms are included. A local
  // version titled Blue gets the name Blue.mp4.
  return Object.fromEntries(state.versions.flatMap(({ id, title, source }) => (source ? [] : [[id, `${title}.mp4`]])));
});
answerBumpers(bridge);
answerCatalogs(bridge);
answerDownloads(bridge);
answer(audience.applause.trigger, () => ({ ok: true }) as const);
answer(singerPreview.getSingerPreview, () => null);
answer(singerScreens.singerScreens.status, () => ({
  status: 'stopped' as const,
  port: null,
  urls: [],
  viewers: 0,
  maximumViewers: 64,
}));
answerRooms(bridge);
answerController(bridge);
answerInternetRoom(bridge);
// State is replaced with every command, so helpers get a function that reads it. The value itself
// would go stale after the first change.
answerCollections(bridge, { state: () => state, takeIn });
answer(collections.addMissingSongRequest, () => ({ ok: true }) as const);
answer(collections.getMissingSongReviews, () => []);
answer(library.getLibraryMetadata, async (ids) => {
  await new Promise((resolve) => setTimeout(resolve));
  // Derives a steady length from the number after the first hyphen of the id, between 150 and 299
  // seconds. For version-12 that is 12 * 37 = 444, the remainder by 150 is 144, and the song lasts
  // 294 seconds.
  const durationOf = (id: string) => 150 + ((Number(id.split('-')[1]) * 37) % 150);
  return Object.fromEntries(ids.map((id) => [id, { dateAdded: '2025-11-28', durationSeconds: durationOf(id) }]));
});
// Removal passes through perform, so it follows the show's rules and is published like any other
// command.
answerLibraryFiles(bridge, { state: () => state, remove: (ids) => perform({ type: 'removeLocalVersions', ids }) });
answerFilenameMetadata(bridge, () => state);
// This helper reads the state at once to set its first place, so the call must come after state
// has been assigned.
answerSong(bridge, { state: () => state, perform });
