/*
 * Checks how the settings get into the host at start: asking again after a failure, taking over a
 * former theme, and which of two reports about dark mode counts. Each test starts a host with a
 * stubbed local storage and scripted answers of the shell. The timers are fake, so the waiting
 * between two requests takes no real time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shell } from '../../../../src/bridges/shell.ts';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { startHost } from '../host/host.fixture.ts';
import { NOTHING_OFFERED } from '../host/shell-state.ts';
import { loadSettings } from './load-settings.ts';

const REPLY = {
  settings: DEFAULT_SETTINGS,
  path: '/settings.json',
  created: false,
  systemPrefersDark: false,
  relayOrigin: null,
  offered: NOTHING_OFFERED,
};

/**
 * The storage is stubbed before the host starts and knows a single key; every other one gives
 * null, as an absent entry does.
 */
function startLoading(formerTheme: string | null) {
  vi.stubGlobal('localStorage', { getItem: (key: string) => (key === 'qmr-theme' ? formerTheme : null) });
  return startHost();
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('asks every second until the settings come: the window is hidden before', async () => {
  const host = startLoading(null);
  const ready = vi.fn();
  let answers = 0;
  host.answer(shell.getSettings, () => {
    // The requests at 0, 1000 and 2000 ms fail and the fourth, at 3000 ms, succeeds. So at 2999 ms
    // the notice still stands, and one millisecond later the loading is done.
    if (++answers < 4) throw new Error('Busy.');
    return REPLY;
  });
  const loading = loadSettings(host).then(ready);
  await vi.advanceTimersByTimeAsync(2999);
  expect(host.state.current.notice?.message).toBe('Could not load preferences: Busy.');
  expect(ready).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await loading;
  expect(host.state.current).toMatchObject({ settingsPath: '/settings.json', notice: null });
});

// The former theme counts only if the settings have just been created, and only if it is day or
// night. In the other rows the appearance stays at the default.
test.each([
  ['night', true, 'night'],
  ['night', false, 'system'],
  ['system', true, 'system'],
])('the former theme %j, settings created now: %j', async (formerTheme, created, appearance) => {
  const host = startLoading(formerTheme);
  host.answer(shell.getSettings, () => ({ ...REPLY, created }));
  host.answer(shell.saveSettings, (patch) => ({ ...DEFAULT_SETTINGS, ...patch }));
  await loadSettings(host);
  expect(host.state.current.settings.appearance).toBe(appearance);
});

// Nothing answers the request to save here, so it fails. Loading must resolve all the same and
// leave an error notice.
test('a theme that can’t be saved doesn’t keep the window hidden', async () => {
  const host = startLoading('day');
  host.answer(shell.getSettings, () => ({ ...REPLY, created: true }));
  await loadSettings(host);
  expect(host.state.current.notice?.tone).toBe('error');
});

test('a dark mode that was pushed meanwhile is newer than the one in the answer', async () => {
  const host = startLoading(null);
  host.answer(shell.getSettings, () => {
    // The push arrives while the request is still under way, and the reply that follows says
    // false.
    host.push(shell.onSystemDarkMode, true);
    return REPLY;
  });
  await loadSettings(host);
  expect(host.state.current.systemPrefersDark).toBe(true);
});

test('settings that say the same stay the same', async () => {
  const host = startLoading(null);
  const { settings } = host.state.current;
  // The clone consists of new objects throughout, so an equal list is still a different one until
  // the host compares them.
  const changed = { ...structuredClone(settings), masterVolume: 0.5, songBlacklist: [{ artist: 'A', title: 'B' }] };
  host.settings.take(changed);
  expect(host.state.current.settings).toEqual(changed);
  // Identity, not equality: the unchanged list keeps its old object although its neighbour has
  // changed.
  expect(host.state.current.settings.artistBlacklist).toBe(settings.artistBlacklist);
});
