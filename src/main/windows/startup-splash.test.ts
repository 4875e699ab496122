/*
 * Opens the splash over a desktop made by hand and notes in `happened` what it sets off: the
 * browser, the end of the application, the host window. The test emits the window's events itself.
 * Covered are the bounds on a small monitor, the difference between closing and giving way, and
 * who has the focus afterwards.
 */
import { expect, test } from 'vitest';
import type { AppWindow, Desktop, WindowOptions } from '../../platform/platform.ts';
import { createWindowEvents } from '../../platform/window-events.ts';
import type { Running } from '../running.ts';
import { openSplash } from './startup-splash.ts';

const WEBSITE = 'https://tarnwick.example/';

async function splashTrial(workArea: { x: number; y: number; width: number; height: number }) {
  const happened: string[] = [];
  // Makes an asynchronous function that only notes the event, to stand in for a call of the
  // desktop.
  const log = (event: string) => async () => void happened.push(event);
  const events = createWindowEvents();
  // Alive, visible and focused: the host counts as present, so only an opened website can keep the
  // focus away.
  const window = {
    ...events,
    alive: true,
    visible: true,
    focused: true,
    load: async () => {},
    // Tells of the closing as a window closed by the user would. So the second test also shows
    // that `giveWayTo` doesn't quit the application through this event.
    destroy: async () => events.closed.emit(),
  };
  let options: WindowOptions | null = null;
  const desktop = {
    monitors: { all: () => [{ primary: true, workArea }] },
    colourScheme: { prefersDark: false },
    programs: { openAddress: log('browser opens') },
    async createWindow(given: WindowOptions) {
      // Kept so that a test can look at the size, position and page asked for.
      options = given;
      return window;
    },
  } as Partial<Record<keyof Desktop, unknown>> as Desktop;
  const splash = await openSplash(
    {
      desktop,
      settings: { appearance: 'system' },
      application: { quit: () => void happened.push('quit') },
      reportFault() {},
    } as unknown as Running,
    WEBSITE,
  );
  const hostWindow = {
    show: async (focus: boolean) => void happened.push(focus ? 'host in front' : 'host behind'),
  } as Partial<AppWindow> as AppWindow;
  return { splash, events, happened, hostWindow, options: () => options };
}

/**
 * Smaller than the splash wants. 32 are taken off each side length: 600 - 32 = 568 and 300 - 32 =
 * 268. Half of the rest lies before it: x = 0 + 16, y = 30 + 16 = 46.
 */
const SCREEN = { x: 0, y: 30, width: 600, height: 300 };

test('it fits a small monitor, in the middle, in the colours of the day', async () => {
  const { options } = await splashTrial(SCREEN);
  expect(options()).toMatchObject({
    width: 568,
    height: 268,
    position: { x: 16, y: 46 },
    background: '#FDFEF8',
    page: expect.stringContaining('theme=day'),
  });
});

test('closing it ends the application; giving way to the host window does not', async () => {
  const left = await splashTrial(SCREEN);
  left.events.closed.emit();
  expect(left.happened).toEqual(['quit']);

  // A new trial, as the window of the first one is closed already.
  const { splash, happened, hostWindow } = await splashTrial(SCREEN);
  await splash.giveWayTo(hostWindow);
  expect(happened).toEqual(['host in front']);
});

test('whoever reads the website in the meantime is left there', async () => {
  const { splash, events, happened, hostWindow } = await splashTrial(SCREEN);
  // An address other than the website is ignored, which is why the browser opens only once below.
  events.linkFollowed.emit('https://elsewhere.example/');
  events.linkFollowed.emit(WEBSITE);
  await splash.giveWayTo(hostWindow);
  expect(happened).toEqual(['browser opens', 'host behind']);
});
