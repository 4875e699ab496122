/*
 * Pins down which host actions get through while the window is busy, a song plays or a dialog is
 * open, and what they set off. The bridge is answered by small fakes that write each call into one
 * list, so a test sees the order of the calls and also that nothing was called. The table drives
 * performAppAction through single ids. The tests after it follow longer sequences across dialogs,
 * settings and questions on the same kind of host.
 */
import { expect, test, vi } from 'vitest';
import { playback } from '../../../../src/bridges/playback.ts';
import { shell } from '../../../../src/bridges/shell.ts';
import { type HostActionResult, show } from '../../../../src/bridges/show.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import type { OpenDialogs } from '../host/dialogs.ts';
import { startHost } from '../host/host.fixture.ts';
import { performAppAction } from './app-actions.ts';

const PREFERENCES: OpenDialogs = { preferences: { section: 'general', request: 1, close() {} } };
const MISSING_FILES: OpenDialogs = { missingFiles: { close() {} } };

function startWatched() {
  const calls: string[] = [];
  const perform = async (name: string): Promise<HostActionResult> => {
    calls.push(name);
    return { ok: true };
  };
  const host = startHost();
  host.answer(playback.playPause, () => perform('playPause'));
  host.answer(show.command, ({ type }) => perform(type));
  host.answer(shell.refreshMenu, () => void calls.push('refreshMenu'));
  // Only the keys of the patch are noted, joined by commas: { appearance: 'night' } becomes "save
  // appearance". Their order counts, so the layout row below also fixes the order in which the
  // patch is built.
  host.answer(shell.saveSettings, async (patch) => {
    calls.push(`save ${Object.keys(patch)}`);
    return { ...host.state.current.settings, ...patch };
  });
  return { host, calls };
}

// An empty list means that the action was dropped. The ids "constructor" and
// "appearance:__proto__" would find something inherited if they were looked up on a plain object.
// "removeRequest" passes the guards here but has no selected request to remove.
test.each<[string, { busy?: boolean; playing?: boolean; dialogs?: OpenDialogs }, readonly string[]]>([
  ['playPause', {}, ['playPause']],
  ['playPause', { busy: true }, []],
  ['playPause', { busy: true, playing: true }, ['playPause']],
  ['playPause', { dialogs: PREFERENCES }, []],
  ['stop', { busy: true }, ['stop']],
  ['stop', { dialogs: PREFERENCES }, ['stop']],
  ['stop', { dialogs: MISSING_FILES }, ['stop']],
  ['appearance:night', {}, ['save appearance']],
  ['appearance:night', { busy: true }, ['refreshMenu']],
  ['appearance:night', { dialogs: MISSING_FILES }, []],
  ['appearance:__proto__', {}, []],
  ['layoutRotation', {}, ['save layout,hostWorkspaceViewName,hostVisiblePanels,hostPanelSizes']],
  ['layoutRotation', { busy: true }, ['refreshMenu']],
  ['removeRequest', {}, []],
  ['constructor', {}, []],
])('%s with %j does %j', async (action, { busy = false, playing = false, dialogs = {} }, expected) => {
  const { host, calls } = startWatched();
  // Busy is only a count of 1 here, with no real action behind it, so it never ends during the
  // test.
  host.state.change({ actionsRunning: busy ? 1 : 0, show: playing ? smallShow() : null, dialogs });
  performAppAction(host, action);
  // performAppAction returns nothing to wait for. The count is back at its starting value once the
  // action has ended, and where nothing was started the first look succeeds.
  await vi.waitFor(() => expect(host.state.current.actionsRunning).toBe(busy ? 1 : 0));
  expect(calls).toEqual(expected);
});

test('Preferences asked for during an action open when it ends, unless the host searched meanwhile', async () => {
  const { host } = startWatched();
  // Holds one action open, performs the given ids meanwhile, then lets it end and returns the
  // section of Preferences that is open, or undefined. Closing the dialog lets the next call start
  // without it.
  const openAfter = async (...actions: readonly string[]) => {
    const action = Promise.withResolvers<void>();
    const running = host.runAction(() => action.promise, null);
    for (const name of actions) performAppAction(host, name);
    action.resolve();
    await running;
    const { preferences } = host.state.current.dialogs;
    preferences?.close();
    return preferences?.section;
  };
  // The later of two wishes wins: "keybindings" replaces the general section.
  expect(await openAfter('preferences', 'keybindings')).toBe('keyboard-shortcuts');
  expect(await openAfter('preferences', 'search')).toBe(undefined);
});

test('searching brings back hidden panels and closes what is open about one song', async () => {
  const { host, calls } = startWatched();
  const { settings } = host.state.current;
  const hostVisiblePanels = { ...settings.hostVisiblePanels, library: false, navigation: false };
  host.state.change({
    view: 'singers',
    settings: { ...settings, hostVisiblePanels },
  });
  // One dialog about a song and one that is not: searching has to close the first and leave the
  // second.
  host.openDialog('editSong', { versionId: 'song' });
  host.openDialog('hostSetup', {});
  performAppAction(host, 'search');
  await vi.waitFor(() => expect(host.state.current.settings.hostVisiblePanels).toEqual(settings.hostVisiblePanels));
  expect(host.state.current).toMatchObject({ view: 'library', searchFocusWanted: true });
  expect(Object.keys(host.state.current.dialogs)).toEqual(['hostSetup']);
  host.openView('requests');
  expect(calls).toEqual(['save hostVisiblePanels']);
});

test('a preference that can’t be saved gives the menu its old mark back and says why', async () => {
  const { host, calls } = startWatched();
  // Takes the place of the recording answer, so a failed save leaves no "save appearance" in the
  // list, only the refreshed menu.
  host.answer(shell.saveSettings, async () => {
    throw new Error('The disk is full.');
  });
  // Resolves although the write fails; a rejection would end the test here.
  await host.saveSettings({ appearance: 'day' });
  expect(calls).toEqual(['refreshMenu']);
  expect(host.state.current.notice?.message).toBe('The disk is full.');
});

test('no is the answer to a question that another one replaces', async () => {
  const { host } = startWatched();
  // Nobody answers this question. Asking the second one settles it with false, so whoever awaits
  // it is not left hanging.
  const first = host.confirm('Skip? ', 'Skip');
  const second = host.confirm('Remove?', 'Remove');
  expect(await first).toBe(false);
  host.state.current.dialogs.question?.answer(true);
  expect(await second).toBe(true);
  expect(host.state.current.dialogs).toEqual({});
});
