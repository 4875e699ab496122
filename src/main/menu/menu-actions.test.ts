/*
 * Sends menu actions through the real dispatcher of a trial application and looks at the settings
 * that result. Each test gets a fresh trial, and `choose` sends its actions without a pause, as
 * quick clicks would, so the tests also cover changes that overlap.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Settings } from '../../domain/settings/settings.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { createHostEntrance } from '../windows/host-entrance.ts';
import { createMenuActions } from './menu-actions.ts';
import type { ApplicationMenuAction } from './menu-items.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => trial.close());

/** Chooses them in one breath, and waits until all is saved. */
async function choose(...actions: readonly ApplicationMenuAction[]): Promise<Settings> {
  const { running, services } = trial;
  const dispatch = createMenuActions(running, services, {
    entrance: createHostEntrance(running, services, { action: null, session: null }),
    showAbout: async () => {},
    releasePage: null,
    toggleHostFullscreen() {},
  });
  // Not awaited: the second action is sent before the first has been saved.
  for (const action of actions) dispatch(action);
  // Runs after the changes that are already waiting, so it reads the settings they leave behind.
  return running.settingsUpdates.run(() => running.settings);
}

// The last number counts what was told after saving. From 130, two steps in lead to 140 and one
// save, since the second finds no higher level; from 80, a step out saves nothing.
test.each<[Settings['hostZoom'], readonly ApplicationMenuAction[], Settings['hostZoom'], number]>([
  [100, ['zoomIn'], 110, 1],
  [90, ['zoomOut'], 80, 1],
  [130, ['zoomIn', 'zoomIn'], 140, 1],
  [80, ['zoomOut'], 80, 0],
  [120, ['resetZoom', 'resetZoom'], 100, 1],
])('from a zoom of %i, %j leads to %i', async (hostZoom, actions, expected, saved) => {
  const { running, told } = trial;
  running.writeSettings({ ...running.settings, hostZoom });
  expect(await choose(...actions)).toMatchObject({ hostZoom: expected });
  expect(told).toHaveLength(saved);
});

test('panels chosen in quick succession are all kept, and a reset shows every panel', async () => {
  const toggle = (id: 'queue' | 'library') => ({ type: 'togglePanel', id }) as const;
  const { hostVisiblePanels } = await choose(toggle('queue'), toggle('library'));
  // Had both changes started from the same old record, the later one would have brought the queue
  // back.
  expect(hostVisiblePanels).toMatchObject({ queue: false, library: false, playback: true });
  expect(Object.values((await choose('resetVisiblePanels')).hostVisiblePanels)).not.toContain(false);
});

test('once the application is closing, the menu does nothing', async () => {
  trial.parts.shuttingDown = true;
  // `search` is not handled in the main process and would go to the host window, so both ways out
  // are tried.
  expect(await choose('zoomIn', 'search')).toMatchObject({ hostZoom: 100 });
  expect(trial.told).toEqual([]);
});
