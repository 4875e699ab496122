import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { browserPlaces } from '../shared/browser-places.ts';
import { Refusal } from '../shared/refusal.ts';
import { giveWindowsColour } from './browser-colours.ts';
import { writePreferences } from './browser-preferences.ts';
import { waitForFreeProfile } from './browser-profile.ts';
import { connectDevtools, type Devtools, type DevtoolsSession, Gone } from './devtools.ts';
import { reportFault } from './faults.ts';
import { PAGE_HOST, PAGE_ORIGIN, type PageServer, type StartPage, startPageAddress } from './page-server.ts';

const LONGEST_START_MS = 60_000;

export interface Browser {
  readonly devtools: Devtools;
  /** The page with which the browser starts, empty and in the colour of the application. */
  readonly firstTarget: string;
  readonly firstPage: DevtoolsSession;
  /** Before each page: the browser forgets the server's cookie when the process that speaks with the network dies. */
  giveCookie(): Promise<void>;
  /** True: it ended in order, for example because its last window was closed. False: it died. */
  readonly ended: Promise<boolean>;
  close(): Promise<void>;
}

export interface BrowserOptions {
  readonly browserFolder: string;
  readonly server: PageServer;
  /** Its colour is that of every window until it is drawn. */
  readonly startPage: StartPage;
  /** Its process runs, and needs its time. */
  readonly comingUp: () => void;
}

/** For tests: the monitors of a browser that nobody sees, for example "1920x1080,1280x720". */
const readTestScreens = () => process.env.MELVANE_TEST_SCREENS || null;

export function isWithoutMonitor(): boolean {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  return process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY && readTestScreens() === null;
}

/** X11 counts the place of a window without the frame that the window manager draws around it. */
export const framesLieOutside = () => process.platform === 'linux' && !readTestScreens() && !isWithoutMonitor();

export function findBrowser(): string {
  const places = browserPlaces(process.platform, process.env);
  const found = places.find((place) => existsSync(place));
  if (found) return found;
  throw new Refusal(
    process.env.MELVANE_BROWSER
      ? `There is no browser at ${process.env.MELVANE_BROWSER}, which MELVANE_BROWSER names.`
      : 'No browser was found. Install Chromium, Google Chrome or Microsoft Edge.',
  );
}

function screenArguments(): readonly string[] {
  const testScreens = readTestScreens();
  if (testScreens || isWithoutMonitor()) {
    const screens = (testScreens ?? '1920x1080').split(',').map((size) => `{${size}}`);
    return [
      '--headless=new',
      `--screen-info=${screens.join('')}`,
      ...(testScreens ? ['--remote-debugging-port=0'] : []),
    ];
  }
  return [
    // No sign when a window enters fullscreen. "--kiosk" would do it too, but then the first window fills the monitor.
    '--force-app-mode',
    '--app-id=',
    '--ui-toolkit=gtk',
    // Wayland lets no program say on which monitor its window stands.
    ...(process.env.DISPLAY ? ['--ozone-platform=x11'] : []),
  ];
}

/** Of every browser that we start: nothing of its own asks, offers, or calls anybody. */
export const quietSwitches = (): readonly string[] => [
  '--remote-debugging-pipe',
  // No warning bar.
  '--test-type',
  '--disable-extensions',
  '--disable-component-extensions-with-background-pages',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-sync',
  '--disable-breakpad',
  '--disable-hang-monitor',
  '--disable-search-engine-choice-screen',
  '--hide-crash-restore-bubble',
  '--no-default-browser-check',
  '--no-first-run',
  '--no-service-autorun',
  '--password-store=basic',
  '--use-mock-keychain',
  // The browser of an administrator, or Edge in some terminals, would start itself anew, and the pipe end with the first one.
  ...(process.platform === 'win32' ? ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'] : []),
  // Root is a container or a test machine: no sandbox there, and little shared memory.
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--disable-dev-shm-usage'] : []),
];

function browserArguments({ browserFolder, server, startPage }: BrowserOptions): readonly string[] {
  return [
    `--user-data-dir=${browserFolder}`,
    `--app=${startPageAddress(startPage)}`,
    `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${server.port}, MAP * ~NOTFOUND`,
    ...quietSwitches(),
    '--autoplay-policy=no-user-gesture-required',
    // Hidden and covered windows go on at full speed.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    '--disable-ipc-flooding-protection',
    // One process a window, so that a crash takes only one; and no media keys that bypass the application.
    '--disable-features=ProcessPerSiteUpToMainFrameThreshold,HardwareMediaKeyHandling,Translate,MediaRouter',
    '--disable-popup-blocking',
    ...screenArguments(),
  ];
}

/** Of the windows as they open. A folder that can't be written is no reason not to start. */
function preparePlaceAndColour({ browserFolder, startPage }: BrowserOptions): Readonly<Record<string, string>> {
  try {
    writePreferences(browserFolder);
    return giveWindowsColour(browserFolder, startPage.background);
  } catch (error) {
    reportFault(error);
    return {};
  }
}

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const program = findBrowser();
  await waitForFreeProfile(options.browserFolder);
  const child = spawn(program, browserArguments(options), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // A process group of its own: Ctrl+C in a terminal is for the application, which then closes the browser.
    detached: process.platform !== 'win32',
    env: {
      ...process.env,
      ...preparePlaceAndColour(options),
      // Else they would lie among those of the user's own browser.
      BREAKPAD_DUMP_LOCATION: join(options.browserFolder, 'crashes'),
    },
  });
  options.comingUp();
  const ended = new Promise<boolean>((resolve) => {
    child.once('exit', (code) => resolve(code === 0));
    child.once('error', () => resolve(false));
  });
  const [, , , output, input] = child.stdio;
  const impatience = setTimeout(() => child.kill('SIGKILL'), LONGEST_START_MS);
  const devtools = connectDevtools(input as Readable, output as Writable, reportFault);

  try {
    const firstTarget = new Promise<string>((resolve) => {
      devtools.on('Target.targetCreated', ({ targetInfo }) => {
        if (targetInfo.type === 'page') resolve(targetInfo.targetId);
      });
    });
    const { name, value } = options.server.cookie;
    const cookie = { name, value, domain: PAGE_HOST, path: '/', httpOnly: true, sameSite: 'Strict' as const };
    const giveCookie = () => devtools.send('Storage.setCookies', { cookies: [cookie] });
    await Promise.all([
      devtools.send('Target.setDiscoverTargets', { discover: true }),
      giveCookie(),
      // Without the microphone's permission sound outputs have no names and no usable ids.
      devtools.send('Browser.grantPermissions', {
        origin: PAGE_ORIGIN,
        permissions: ['audioCapture', 'speakerSelection', 'wakeLockScreen'],
      }),
    ]);
    const targetId = await Promise.race([firstTarget, ended.then(() => Promise.reject(new Gone('It ended at once.')))]);
    return {
      devtools,
      firstTarget: targetId,
      firstPage: await devtools.attach(targetId),
      giveCookie,
      ended,
      async close() {
        devtools.send('Browser.close').catch(() => {});
        if ((await Promise.race([ended, wait(3_000, 'late', { ref: false })])) === 'late') child.kill('SIGKILL');
        await ended;
      },
    };
  } catch (error) {
    child.kill('SIGKILL');
    throw new Error(`The browser ${program} could not be started.`, { cause: error });
  } finally {
    clearTimeout(impatience);
  }
}
