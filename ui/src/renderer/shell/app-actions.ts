/*
 * Decides whether an action id may run now and hands it to the function that does the work. Plain
 * ids stand in two tables, one for actions that pass the general guard and one for those it can
 * refuse. Ids with a colon carry the value of a setting and stand in neither. A refused action is
 * dropped, not kept for later. Most of the work is passed on to the host's methods, the bridge or
 * the folders of the single capabilities.
 */
import type { HostAction } from '../../../../src/bridges/shell.ts';
import type { HostLayout } from '../../../../src/domain/settings/host-layout.ts';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { ACCENT_COLORS, APPEARANCES, isAppearanceFont } from '../../../../src/domain/settings/vocabularies.ts';
import { builtInHostView } from '../../../../src/domain/settings/workspace-views.ts';
import { dialogsThat, isAnyOpen } from '../host/dialogs.ts';
import type { Host } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { importSongs } from '../library/library-files.ts';
import { silencesRoom } from '../playback/can-play.ts';
import { restartTrack, seekBy, skipCurrent, stopPlayback, togglePlayback } from '../playback/playback-actions.ts';
import { toggleLiveQueue } from '../rooms/toggle-live-queue.ts';
import { backUpShow, restoreShowBackup } from '../sessions/show-backup.ts';
import { selectedRequest } from '../show/queue.ts';

/**
 * performAppAction ignores what comes back, even a promise, so nobody above these functions
 * catches a rejection.
 */
type Perform = (host: Host) => unknown;

/** These work at any time. */
const freeActions = {
  search: (host) => host.focusLibrarySearch(),
  preferences: (host) => host.openPreferences('general'),
  keybindings: (host) => host.openPreferences('keyboard-shortcuts'),
  appearance: (host) => host.openPreferences('appearance'),
  accentColor: (host) => host.openPreferences('appearance'),
  checkDesktopUpdate,
  // The layouts count as free, yet they save nothing while the window is busy: saveFromMenu checks
  // that itself.
  layoutStandard: (host) => applyBuiltInLayout(host, 'standard'),
  layoutRotation: (host) => applyBuiltInLayout(host, 'rotation'),
  layoutLibrary: (host) => applyBuiltInLayout(host, 'library'),
  stop: stopPlayback,
} satisfies Partial<Record<HostAction, Perform>>;

/** These wait until nothing runs and no dialog about one thing is open. */
const guardedActions: Readonly<
  Record<Exclude<HostAction, keyof typeof freeActions | 'toggleHostFullscreen' | `${string}:${string}`>, Perform>
> = {
  saveWorkspaceView: (host) => host.openDialog('saveView', {}),
  chooseVisiblePanels: (host) => host.openDialog('visiblePanels', {}),
  playPause: togglePlayback,
  previous: restartTrack,
  skip: skipCurrent,
  seekBackward: (host) => seekBy(host, -10),
  seekForward: (host) => seekBy(host, 10),
  singerDisplay: ({ bridge, runAction }) => runAction(bridge.openDisplay, null),
  toggleFullscreen: ({ bridge, runAction }) => runAction(bridge.toggleDisplayFullscreen, null),
  importVideo: (host) => importInLibrary(host, 'files'),
  importDirectory: (host) => importInLibrary(host, 'folder'),
  importCdg: importLyricPair,
  backupShow: backUpShow,
  restoreShow: restoreShowBackup,
  // performance.now() counts from the start of the page, not from the epoch, so it can only be
  // compared with other times of that clock.
  toggleRemoteRoom: (host) => toggleLiveQueue(host, performance.now()),
  removeRequest: removeSelectedRequest,
  cycleAccent,
  cycleAppearance,
};

/**
 * The ids come in as any string. A Map finds only its own entries, while a plain object would
 * answer "constructor" with an inherited function.
 */
const FREE_ACTIONS = new Map<string, Perform>(Object.entries(freeActions));
/**
 * The type of guardedActions demands an entry for each plain HostAction that is not free, so a new
 * one does not compile until it has its place. Host fullscreen and the ids with a colon are left
 * out because performAppAction handles them itself.
 */
const GUARDED_ACTIONS = new Map<string, Perform>(Object.entries(guardedActions));

/** While one of these is open, the guarded actions wait. */
const GUARDING_DIALOGS = dialogsThat({
  hostSetup: false,
  preferences: true,
  saveView: true,
  visiblePanels: true,
  editRequest: true,
  addToQueue: true,
  addToPlaylist: true,
  editSong: true,
  missingFiles: false,
  libraryFiles: false,
  question: true,
});

/** Whatever a key, the application's menu or the main process asks of this window, by its id. */
export function performAppAction(host: Host, action: string): void {
  const { bridge, state } = host;
  const { dialogs } = state.current;
  // Comes before the checks for dialogs, so that it works even while missing files are shown.
  if (action === 'toggleHostFullscreen') {
    bridge.toggleHostFullscreen().catch(() => {});
    return;
  }
  // These two dialogs are false in GUARDING_DIALOGS because they are stricter: returning here also
  // stops free actions and the menu's settings. Only stopping gets past the first, stopping and
  // searching past the second.
  if (dialogs.missingFiles && action !== 'stop') return;
  if (dialogs.libraryFiles && action !== 'stop' && action !== 'search') return;

  // Does not depend on the guard below: "appearance:night" is saved while Preferences is open.
  // Being busy is dealt with in saveFromMenu.
  const preference = preferenceOf(action);
  if (preference) saveFromMenu(host, () => preference);
  // An action that silences the room need not wait for a running one. This lifts only the busy
  // check: with Preferences open, "playPause" is still refused.
  const mustWait = isBusy(state.current) && !silencesRoom(state.current, action);
  const guarded = mustWait || isAnyOpen(dialogs, GUARDING_DIALOGS);
  // The free table is asked first, whatever the guard says. A guarded id that has to wait and an
  // unknown id both end as undefined, and then nothing is called.
  const perform = FREE_ACTIONS.get(action) ?? (guarded ? undefined : GUARDED_ACTIONS.get(action));
  perform?.(host);
}

/** The menu's "appearance:night", "accent:pink", "font:serif". */
function preferenceOf(action: string): SettingsPatch | null {
  // "appearance:night" gives "appearance" and "night". Plain "appearance" has no value, matches
  // nothing and returns null, so it goes on to the table and opens Preferences. A value outside
  // the vocabulary also gives null and never reaches the settings.
  const [name, value] = action.split(':');
  const appearance = APPEARANCES.find((one) => one === value);
  const accentColor = ACCENT_COLORS.find((one) => one === value);
  if (name === 'appearance' && appearance) return { appearance };
  if (name === 'accent' && accentColor) return { accentColor };
  if (name === 'font' && isAppearanceFont(value)) return { fontFamily: value };
  return null;
}

/** The menu has marked the new value already: while the window is busy it gets the old mark back. */
function saveFromMenu({ bridge, state, saveSettings }: Host, patch: () => SettingsPatch): void {
  // The patch is a function so that it is worked out only when it is going to be saved.
  if (isBusy(state.current)) bridge.refreshMenu().catch(() => {});
  else void saveSettings(patch());
}

function applyBuiltInLayout(host: Host, layout: HostLayout): void {
  const { panelSizes, windowWidth } = host.state.current;
  saveFromMenu(host, () => builtInHostView(layout, panelSizes, windowWidth));
}

async function importInLibrary(host: Host, kind: 'files' | 'folder'): Promise<void> {
  host.openView('library');
  await importSongs(host, kind);
}

async function importLyricPair({ bridge, openView, runAction }: Host): Promise<void> {
  openView('library');
  // Drops what start() resolves to, so that runAction cannot take it for a reply.
  await runAction(async () => void (await bridge.cdg.start()), null);
}

async function checkDesktopUpdate({ bridge, openPreferences, notices }: Host): Promise<void> {
  // Opened before the check starts, so the host is already at the place that the notice below
  // names.
  openPreferences('updates');
  try {
    await bridge.checkDesktopUpdate();
  } catch {
    notices.show('Could not start the update check. Try Check Now in Preferences.', 'error');
  }
}

async function removeSelectedRequest({ state, sendCommand }: Host): Promise<void> {
  const request = selectedRequest(state.current);
  if (!request) return;
  // The request was read before this, because its id is still needed for the command once the
  // selection is empty.
  state.change({ selectedRequestId: '' });
  await sendCommand({ type: 'removeRequest', requestId: request.id }, null);
}

async function cycleAppearance({ state, saveSettings }: Host): Promise<void> {
  // Goes round: system, night, day, and system again.
  const next = { system: 'night', night: 'day', day: 'system' } as const;
  await saveSettings({ appearance: next[state.current.settings.appearance] });
}

async function cycleAccent({ bridge, state, settings, notices }: Host): Promise<void> {
  // Does nothing until the settings are loaded, and ignores a second press while the first is
  // still being answered.
  if (state.current.settingsPath === '' || state.current.accentCycling) return;
  state.change({ accentCycling: true });
  try {
    const accentColor = await bridge.cycleAccentColor();
    // The main process picks the color; here it is only taken over. The settings are read again
    // after the wait, so a change made meanwhile is not overwritten by an older copy.
    settings.take({ ...state.current.settings, accentColor });
  } catch {
    notices.show('Could not save the accent color. Please try again.', 'error');
  } finally {
    // Also after a failure, or the check at the top would refuse every later press.
    state.change({ accentCycling: false });
  }
}
