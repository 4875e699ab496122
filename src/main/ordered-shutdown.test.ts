import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createOrderedShutdown } from './ordered-shutdown.ts';
import { absentServices, type Services } from './services.ts';

const never = new Promise<never>(() => {});
const fails = () => Promise.reject(new Error('broken'));

/** Quits as the platform does, and keeps what happened in order. */
function quitWith(given: Partial<Services>) {
  const events: string[] = [];
  const services: Services = { ...absentServices(), ...given };
  const log = (event: string) => () => void events.push(event);
  const quit = () => {
    let refused = false;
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
        return undefined as never;
      },
      showErrorBox: async (title) => void events.push(title),
    },
    services,
    store: { disableRemoteQueue: log('guests end'), close: log('store closes') },
    markShuttingDown: log('nothing new starts'),
    dismissSplash() {},
    silenceWindows() {},
    closeSingerDisplay: async () => void events.push('display closes'),
    reportFault() {},
  });
  quit();
  return { events, quit };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('with nothing to end the application ends at once', () => {
  expect(quitWith({}).events).toEqual(['nothing new starts', 'guests end', 'store closes', 'windows close']);
});

const absent = absentServices();

test.each<[string, number, string, Partial<Services>]>([
  ['an import', 5_000, 'exit 1', { libraryImports: { ...absent.libraryImports, runningJob: 'j', wait: () => never } }],
  ['a download', 12_000, 'exit 1', { videoDownloads: { ...absent.videoDownloads, busy: true, shutdown: () => never } }],
  [
    'a seek',
    5_000,
    'exit 1',
    { playbackTimeline: { ...absent.playbackTimeline, seeking: true, waitForSeek: () => never } },
  ],
  ['an export', 5_000, 'exit 1', { exports: { needsShutdownWait: true, shutdown: () => never } }],
  ['local control', 12_000, 'exit 1', { localControl: { ...absent.localControl, present: true, stop: () => never } }],
  ['presence', 750, 'windows close', { localShowPresence: { ...absent.localShowPresence, shutdown: () => never } }],
])('%s that hangs is given up after %i ms: %s', async (_, longestMs, end, services) => {
  const { events, quit } = quitWith(services);
  expect(events.at(-1)).toBe('wait');
  await vi.advanceTimersByTimeAsync(longestMs - 1);
  // Asking again changes nothing.
  quit();
  expect(events.at(-1)).toBe('wait');
  await vi.advanceTimersByTimeAsync(1);
  expect(events.at(-1)).toBe(end);
  expect(events.includes('store closes')).toBe(end !== 'exit 1');
});

test.each<[string, Partial<Services>]>([
  ['a failure', { localControl: { ...absent.localControl, present: true, stop: fails } }],
  ['a room whose end nobody confirmed', { lanRoom: { needsShutdownWait: true, shutdown: async () => false } }],
  [
    'a failure at once',
    {
      singerScreens: {
        ...absent.singerScreens,
        serverStopped: false,
        stopServer() {
          throw new Error('broken');
        },
      },
    },
  ],
])('%s makes the end unclean, and a restored show is not put in place', async (_, services) => {
  const sessionFiles = {
    ...absent.sessionFiles,
    restorePending: true,
    finishRestore: vi.fn(async () => {}),
    discardRestore: vi.fn(async () => {}),
  };
  const { events } = quitWith({ ...services, sessionFiles });
  await vi.runAllTimersAsync();
  expect(events.at(-1)).toBe('exit 1');
  expect(sessionFiles.finishRestore).not.toHaveBeenCalled();
  expect(sessionFiles.discardRestore).toHaveBeenCalledOnce();
});

test('a restored show takes its place after all has ended, and no update follows', async () => {
  const desktopUpdates = { ...absent.desktopUpdates, canApplyOnQuit: true };
  const order: string[] = [];
  const { events } = quitWith({
    desktopUpdates,
    temporaryMedia: { present: true, remove: async () => void order.push('files') },
    sessionFiles: { ...absent.sessionFiles, restorePending: true, finishRestore: async () => void order.push('show') },
  });
  await vi.runAllTimersAsync();
  expect(order).toEqual(['files', 'show']);
  expect(events.slice(2)).toEqual([
    'wait',
    'display closes',
    'nothing new starts',
    'guests end',
    'store closes',
    'windows close',
  ]);
});

test('a downloaded update is handed over once, when all windows are gone', async () => {
  const applyOnQuit = vi.fn(fails);
  const { events } = quitWith({ desktopUpdates: { ...absent.desktopUpdates, canApplyOnQuit: true, applyOnQuit } });
  await vi.runAllTimersAsync();
  expect(applyOnQuit).toHaveBeenCalledOnce();
  expect(events.filter((event) => event === 'end postponed')).toHaveLength(1);
  expect(events).toContain('Melvane update could not be opened');
  expect(events.at(-1)).toBe('windows close');
});
