/*
 * Drives the entrance by hand through the reports of a window: painted, page ready, page lost. The
 * tests build it over a fresh trial of the running application, where opened sessions land in
 * `opened` and messages to the page are read from `told`. They check what is held back, in which
 * order it is let through, and when the splash goes.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { HostAction } from '../../bridges/shell.ts';
import { SHORTCUT_ACTIONS } from '../../domain/settings/shortcuts.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { createHostEntrance, type HostEntrance } from './host-entrance.ts';

let trial: RunningTrial;
let opened: string[];
beforeEach(() => {
  trial = runningTrial();
  opened = [];
  trial.services.sessionFiles.open = (file) => void opened.push(file);
});
afterEach(() => trial.close());

const enter = (action: HostAction | null, session: string | null) =>
  createHostEntrance(trial.running, trial.services, { action, session });
/**
 * The values of all messages on this channel since the start of the test, in the order of sending.
 * Nothing is removed between two looks.
 */
const actionsTold = () =>
  trial.told.filter(({ channel }) => channel === 'host:app-action').flatMap((row) => row.values);

test('what is asked of the host page waits for it, and no more than it can take', () => {
  const entrance = enter('preferences', null);
  // Up to sixteen ids, while "preferences" already takes one of the 16 places: fifteen of them fit
  // and the last is dropped.
  const later = SHORTCUT_ACTIONS.slice(3, 19).map(({ id }) => id);
  for (const action of later) entrance.dispatch(action);
  expect(actionsTold()).toEqual([]);
  entrance.pageReportsReady();
  expect(actionsTold()).toEqual(['preferences', ...later.slice(0, 15)]);

  // A lost page makes the entrance wait again, so "search" is queued until the second report.
  entrance.pageLost();
  entrance.dispatch('search');
  expect(actionsTold()).not.toContain('search');
  entrance.pageReportsReady();
  expect(actionsTold().at(-1)).toBe('search');
});

const painted = (entrance: HostEntrance) => entrance.windowPainted();
const ready = (entrance: HostEntrance) => entrance.pageReportsReady();

// Both orders are tried, as neither report alone may open the session.
test.each([[[painted, ready]], [[ready, painted]]])('a session opens once the window can be used', ([first, last]) => {
  const entrance = enter(null, '/shows/friday.zsn');
  // The later session takes the place of the one given at the start, so only Saturday's is opened.
  entrance.openSession('/shows/saturday.zsn');
  first?.(entrance);
  expect(opened).toEqual([]);
  last?.(entrance);
  expect(opened).toEqual(['/shows/saturday.zsn']);
  expect(entrance.sessionWaits).toBe(false);
});

test('until the page can act, the splash stands for the host window, and then gives way to it once', () => {
  const entrance = enter(null, null);
  const events: string[] = [];
  const splash = {
    focus: () => void events.push('in front'),
    giveWayTo: async () => void events.push('gives way'),
    dismiss() {},
  };
  entrance.splash = splash;
  expect(entrance.bringForward()).toBeNull();
  entrance.windowPainted();
  entrance.pageReportsReady();
  // A second report of painting must not make the splash give way again.
  entrance.windowPainted();
  expect(entrance.bringForward()).toBe(trial.running.hostWindow);
  expect(events).toEqual(['in front', 'gives way']);
});
