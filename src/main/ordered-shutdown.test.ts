/*
 * Runs the ordered shutdown with ports that write down their calls, and reads the order of events
 * from one list. `quitWith` plays the platform: a quit is asked for, and once it isn't refused the
 * final notice follows; the shutdown calls the same `quit` itself when it is done. The timers are
 * fake, so a test moves the shutdown on by advancing them, and bounds of up to a minute pass at
 * once.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createOrderedShutdown } from './ordered-shutdown.ts';
import type { Restart } from './restart.ts';
import { runningTrial } from './running.fixture.ts';
import type { Services } from './services.ts';

/**
 * Never settles: a service that hangs, or an exit after which nothing goes on.
 */
const never = new Promise<never>(() => {});
const fails = () => Promise.reject(new Error('broken'));
const trial = runningTrial();
afterAll(trial.close);

/** Quits as the platform does, and keeps what happened in order. */
function quitWith(given: Partial<Services>, restart: Restart | null = null) {
  const events: string[] = [];
  const services: Services = { ...trial.services, ...given };
  const log = (event: string) => () => void events.push(event);
  const quit = () => {
    let refused = false;
    // `refuse` is called before `quitRequested` returns or not at all, so the flag can be read
    // right after.
    shutdown.quitRequested({
      refuse() {
        refused = true;
      },
    });
    events.push(refused ? 'wait' : 'windows close');
    if (!refused) shutdown.finalNotice({ refuse: log('end postponed') });
  };
  const shutdown = createOrderedShutdown({
    application: {
      quit,
      exit(status) {
        events.push(`exit ${status}`);
        return never as never;
      },
      relaunch: (launch) => void events.push(`starts again with ${launch.arguments}`),
      showErrorBox: async (title) => void events.push(title),
    },
    services,
    store: { disableRemoteQueue: log('guests end'), close: log('store closes') },
    markShuttingDown: log('nothing new starts'),
    dismissSplash() {},
    cancelDialogs: log('dialogs end'),
    silenceWindows() {},
    closeSingerDisplay: async () => void events.push('display closes'),
    reportFault() {},
  });
  if (restart) shutdown.restart(restart);
  else quit();
  return { events, quit };
}

const restoring = (events: string[]): Restart => ({
  arguments: ['--after-show-restore'],
  installsUpdate: false,
  restoredShow: {
    async install(closeCurrent) {
      // Closes the current show first; the shutdown's own closing afterwards then does nothing, so
      // "store closes" is logged once.
      closeCurrent();
      events.push('restored');
    },
    discard: async () => void events.push('discarded'),
  },
  failure: { title: 'Show restore stopped', text: '' },
});

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

// Guests end before the first "wait" because the shutdown starts its work inside `quitRequested`,
// before the answer is noted. The second quit is refused and starts nothing anew.
test('the show closes last, and once', async () => {
  const { events, quit } = quitWith({});
  quit();
  await vi.runAllTimersAsync();
  expect(events).toEqual([
    'nothing new starts',
    'dialogs end',
    'guests end',
    'wait',
    'wait',
    'store closes',
    'windows close',
  ]);
});

// The bounds differ, and so does the outcome: local show presence is given up without counting as
// unfinished, so the show still closes. For it the clock stops at 749 ms, where the shutdown must
// still wait, and one more millisecond ends it.
test.each<[keyof Services, number, string]>([
  ['libraryImports', 5_000, 'exit 1'],
  ['videoDownloads', 12_000, 'exit 1'],
  ['playbackTimeline', 5_000, 'exit 1'],
  ['sessionFiles', 60_000, 'exit 1'],
  ['localShowPresence', 750, 'windows close'],
])('%s that hangs is given up after %i ms: %s', async (name, longestMs, end) => {
  const { events, quit } = quitWith({ [name]: { ...trial.services[name], shutdown: () => never } });
  await vi.advanceTimersByTimeAsync(longestMs - 1);
  // Asking again changes nothing.
  quit();
  expect(events.at(-1)).toBe('wait');
  await vi.advanceTimersByTimeAsync(1);
  expect(events.at(-1)).toBe(end);
  expect(events.includes('store closes')).toBe(end !== 'exit 1');
});

// Three ways to end badly: a rejected promise, an answer of false, and a throw before there is a
// promise.
test.each<[string, Partial<Services>]>([
  ['a failure', { localControl: { ...trial.services.localControl, shutdown: fails } }],
  [
    'a room whose end nobody confirmed',
    { internetRoom: { ...trial.services.internetRoom, shutdown: async () => false } },
  ],
  [
    'a failure at once',
    {
      singerScreens: {
        ...trial.services.singerScreens,
        shutdown() {
          throw new Error('broken');
        },
      },
    },
  ],
])('after %s a restored show is not put in place, and the host reads why nothing starts again', async (_, services) => {
  const shown: string[] = [];
  const { events } = quitWith(services, restoring(shown));
  await vi.runAllTimersAsync();
  expect(shown).toEqual(['discarded']);
  expect(events.slice(-2)).toEqual(['Show restore stopped', 'exit 1']);
});

test('a restored show takes its place after all has ended, and no update follows', async () => {
  const order: string[] = [];
  const { events } = quitWith(
    {
      desktopUpdates: { ...trial.services.desktopUpdates, canApplyOnQuit: true },
      mediaFolders: {
        ...trial.services.mediaFolders,
        hasTemporary: true,
        removeTemporary: async () => void order.push('files'),
      },
    },
    restoring(order),
  );
  await vi.runAllTimersAsync();
  expect(order).toEqual(['files', 'restored']);
  // The first four events are the usual opening up to "wait". No "end postponed" follows although
  // an update is ready, since `installsUpdate` is false.
  expect(events.slice(4)).toEqual([
    'display closes',
    'store closes',
    'starts again with --after-show-restore',
    'windows close',
  ]);
});

// The handing over fails here, so the error box comes and `quit` is called again. By then the
// stage is past "ready", and the second notice goes through without another attempt.
test('a downloaded update is handed over once, when all windows are gone', async () => {
  const applyOnQuit = vi.fn(fails);
  const { events } = quitWith({
    desktopUpdates: { ...trial.services.desktopUpdates, canApplyOnQuit: true, applyOnQuit },
  });
  await vi.runAllTimersAsync();
  expect(applyOnQuit).toHaveBeenCalledOnce();
  expect(events.filter((event) => event === 'end postponed')).toHaveLength(1);
  expect(events).toContain('Melvane update could not be opened');
  expect(events.at(-1)).toBe('windows close');
});
