/*
 * Checks that quick changes are saved one at a time with the newest value last, seen through the
 * host's volume and panel sizes. Each test starts a host whose replies to `saveSettings` are held
 * open, and `saves` collects the requests in order of arrival. A test settles them by index with
 * `end`; a request that waited behind another is there only once that one has ended, so the order
 * matters.
 */
import { expect, test } from 'vitest';
import { shell } from '../../../../src/bridges/shell.ts';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { shownVolume } from '../playback/volume.ts';
import { startHost } from './host.fixture.ts';

/** Preferences whose saves end when the test says so. */
function startSaving() {
  const host = startHost();
  const saves: { readonly patch: SettingsPatch; readonly end: (works: boolean) => Promise<unknown> }[] = [];
  host.answer(shell.saveSettings, (patch) => {
    // Read when the request arrives, so the reply holds the settings of that moment plus the
    // patch.
    const before = host.state.current.settings;
    const reply = Promise.withResolvers<typeof before>();
    const end = (works: boolean) => {
      if (works) reply.resolve({ ...before, ...patch });
      else reply.reject(new Error('The disk is full.'));
      // A turn of the timer lets the waiting promise callbacks run first, so the follow-up save is
      // already in `saves` when the test goes on.
      return new Promise((resolve) => setTimeout(resolve));
    };
    saves.push({ patch, end });
    return reply.promise;
  });
  return { host, saves, patches: () => saves.map(({ patch }) => patch) };
}

test('a volume moved quickly: the newest is saved after the first, and shown all the time', async () => {
  const { host, saves, patches } = startSaving();
  const volume = () => shownVolume(host.state.current);
  for (const step of [0.9, 0.8, 0.7]) host.setVolume(step);
  // 0.9 went out at once; 0.8 was waiting when 0.7 replaced it, so this ending sends 0.7.
  await saves[0]?.end(true);
  expect(volume()).toBe(0.7);
  await saves[1]?.end(true);
  expect(patches()).toEqual([{ masterVolume: 0.9 }, { masterVolume: 0.7 }]);
  expect(volume()).toBe(0.7);
  // Zero has to count as a value to save, not as nothing waiting.
  host.setVolume(0);
  await saves[2]?.end(true);
  expect(volume()).toBe(0);
});

test('a volume that can’t be saved falls back to the one in force, and only the last failure is told', async () => {
  const { host, saves } = startSaving();
  host.setVolume(0.2);
  host.setVolume(0.1);
  await saves[0]?.end(false);
  // 0.1 was still waiting when 0.2 failed, so that failure is not told.
  expect(host.state.current.notice).toBe(null);
  await saves[1]?.end(false);
  expect(shownVolume(host.state.current)).toBe(DEFAULT_SETTINGS.masterVolume);
  expect(host.state.current.notice?.message).toBe('Could not save volume: The disk is full.');
});

test('sizes that come from elsewhere count, except while the host’s own are being saved', async () => {
  const { host, saves, patches } = startSaving();
  const { settings } = host.state.current;
  const sizesElsewhere = (sidebar: number) =>
    host.settings.take({ ...settings, hostPanelSizes: { ...settings.hostPanelSizes, sidebar } });
  const sidebar = () => host.state.current.panelSizes.sidebar;

  sizesElsewhere(150);
  expect(sidebar()).toBe(150);
  host.commitPanelSize('sidebar', 300);
  // Comes while 300 is being saved, so it changes the settings but not the size shown.
  sizesElsewhere(160);
  expect(sidebar()).toBe(300);
  await saves[0]?.end(true);
  expect(patches()).toEqual([{ hostPanelSizes: { ...settings.hostPanelSizes, sidebar: 300 } }]);

  host.commitPanelSize('sidebar', 310);
  await saves[1]?.end(false);
  // A failed save doesn't take back the dragged size. It does end the saving, so the 170 that
  // follows is shown.
  expect(sidebar()).toBe(310);
  expect(host.state.current.notice?.message).toBe('Could not save panel sizes. Try moving the separator again.');
  sizesElsewhere(170);
  expect(sidebar()).toBe(170);
});
