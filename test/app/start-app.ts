import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, readlinkSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';

export interface AppOptions {
  /** The folder of the application's profile, which stays afterwards. */
  readonly profile: string;
  readonly screens: readonly { readonly width: number; readonly height: number }[];
  /** Besides this process's own. */
  readonly environment?: Readonly<Record<string, string>>;
}

export interface StartedApp {
  readonly host: Page;
  /** The singer display, once its page stands. */
  display(): Promise<Page>;
  windows(): Promise<readonly Page[]>;
  /** Quits in order, as Ctrl+C does, and gives the exit status. */
  quit(): Promise<number | null>;
  /** Waits until it was quit from its window, and gives the exit status. */
  ended(): Promise<number | null>;
  /** Ends the process at once, as a crash would. */
  kill(): Promise<void>;
}

const root = resolve(import.meta.dirname, '../..');
const LONGEST_WAIT_MS = 60_000;

/** Starts the whole application as a process of its own, unseen, with the given monitors. */
export async function startApp({ profile, screens, environment }: AppOptions): Promise<StartedApp> {
  const addressFile = join(profile, 'browser/DevToolsActivePort');
  await rm(addressFile, { force: true });
  const child = spawn(process.execPath, ['src/main/start.ts', `--user-data-dir=${profile}`], {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...process.env,
      MELVANE_TEST_SCREENS: screens.map(({ width, height }) => `${width}x${height}`).join(','),
      // What a killed application leaves behind goes with its profile.
      TMPDIR: profile,
      ...environment,
    },
  });
  const exit = once(child, 'exit');
  let browser: Browser | null = null;
  let browserProcess: number | null = null;

  const end = async (signal: NodeJS.Signals | null): Promise<number | null> => {
    if (signal) child.kill(signal);
    await exit;
    // A browser whose application was killed notices it by itself, and writes into its profile until it is gone.
    while (browserProcess !== null && isRunning(browserProcess)) await wait(20);
    await browser?.disconnect();
    return child.exitCode;
  };
  const becomes = async <T>(what: string, look: () => T | null | Promise<T | null>): Promise<T> => {
    const deadline = performance.now() + LONGEST_WAIT_MS;
    while (performance.now() < deadline && child.exitCode === null && child.signalCode === null) {
      const found = await look();
      if (found !== null) return found;
      await wait(20);
    }
    throw new Error(`The application has no ${what}.`);
  };

  try {
    const address = await becomes('browser', () => readAddress(addressFile));
    browserProcess = Number(readlinkSync(join(profile, 'browser/SingletonLock')).split('-').at(-1));
    const connected = await puppeteer.connect({ browserWSEndpoint: address, defaultViewport: null });
    browser = connected;
    const pageAt = (name: string) =>
      becomes(`page "${name}"`, async () => {
        // Of a page that is just opening only the target has an address.
        const target = connected.targets().find((one) => URL.parse(one.url())?.pathname === `/${name}/index.html`);
        return target?.page() ?? null;
      });
    const host = await pageAt('renderer');
    await host.waitForFunction(() => document.readyState === 'complete');
    return {
      host,
      display: () => pageAt('display'),
      windows: () => connected.pages(),
      quit: () => end('SIGINT'),
      ended: () => end(null),
      async kill() {
        await end('SIGKILL');
      },
    };
  } catch (error) {
    await end('SIGKILL');
    throw error;
  }
}

/** The browser writes its port and path into a file of its profile. */
function readAddress(file: string): string | null {
  try {
    const [port, path] = readFileSync(file, 'utf8').split('\n');
    return port && path ? `ws://127.0.0.1:${port}${path}` : null;
  } catch {
    return null;
  }
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}
