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
  /** What else stands on the command line. */
  readonly arguments?: readonly string[];
}

export interface StartedApp {
  readonly processId: number;
  readonly host: Page;
  /** The singer display, once its page stands. */
  display(): Promise<Page>;
  /** The queue display, once its page stands. */
  queueDisplay(): Promise<Page>;
  windows(): Promise<readonly Page[]>;
  /** Quits in order, as Ctrl+C does, and gives the exit status. */
  quit(): Promise<number | null>;
  /** Waits until it was quit from its window, and gives the exit status. */
  ended(): Promise<number | null>;
  /** Waits until it has quit by itself and started anew. */
  restarted(): Promise<StartedApp>;
  /** Ends the process at once, as a crash would. */
  kill(): Promise<void>;
}

interface RunningProcess {
  readonly id: number;
  readonly hasEnded: boolean;
  kill(signal: NodeJS.Signals): void;
  /** The exit status, as far as anybody knows it. */
  end(): Promise<number | null>;
}

const root = resolve(import.meta.dirname, '../..');
const LONGEST_WAIT_MS = 60_000;
/** What the start leaves to do is done so long after it. */
export const SETTLED_AFTER_MS = 5_000;

/** Starts the whole application as a process of its own, unseen, with the given monitors. */
export async function startApp({
  profile,
  screens,
  environment,
  arguments: others = [],
}: AppOptions): Promise<StartedApp> {
  await rm(addressFileOf(profile), { force: true });
  const child = spawn(process.execPath, ['src/main/start.ts', `--user-data-dir=${profile}`, ...others], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      MELVANE_TEST_SCREENS: screens.map(({ width, height }) => `${width}x${height}`).join(','),
      // What a killed application leaves behind goes with its profile.
      TMPDIR: profile,
      ...environment,
    },
  });
  // Through the console, which shows what a test has printed only when it fails.
  for (const output of [child.stdout, child.stderr]) {
    output.setEncoding('utf8').on('data', (text: string) => console.error(text.trimEnd()));
  }
  const exit = once(child, 'exit');
  return follow(profile, {
    id: Number(child.pid),
    get hasEnded() {
      return child.exitCode !== null || child.signalCode !== null;
    },
    kill: (signal) => void child.kill(signal),
    async end() {
      await exit;
      return child.exitCode;
    },
  });
}

const addressFileOf = (profile: string) => join(profile, 'browser/DevToolsActivePort');
const browserProcessOf = (profile: string) =>
  Number(readlinkSync(join(profile, 'browser/SingletonLock')).split('-').at(-1));

async function follow(profile: string, application: RunningProcess): Promise<StartedApp> {
  const addressFile = addressFileOf(profile);
  let browser: Browser | null = null;
  let browserProcess: number | null = null;

  const end = async (signal: NodeJS.Signals | null): Promise<number | null> => {
    if (signal) application.kill(signal);
    const status = await application.end();
    // A browser whose application was killed notices it by itself, and writes into its profile until it is gone.
    while (browserProcess !== null && isRunning(browserProcess)) await wait(20);
    await browser?.disconnect();
    return status;
  };
  const becomes = async <T>(what: string, look: () => T | null | Promise<T | null>): Promise<T> => {
    const deadline = performance.now() + LONGEST_WAIT_MS;
    while (performance.now() < deadline && !application.hasEnded) {
      const found = await look();
      if (found !== null) return found;
      await wait(20);
    }
    throw new Error(`The application has no ${what}.`);
  };

  try {
    const address = await becomes('browser', () => readAddress(addressFile));
    browserProcess = browserProcessOf(profile);
    const connected = await puppeteer.connect({
      browserWSEndpoint: address,
      defaultViewport: null,
      networkEnabled: false,
    });
    browser = connected;
    const pageAt = (name: string) =>
      becomes(`page "${name}"`, async () => {
        // Of a page that is just opening only the target has an address.
        const target = connected.targets().find((one) => URL.parse(one.url())?.pathname === `/${name}/index.html`);
        return target?.page() ?? null;
      });
    const host = await pageAt('renderer');
    // The browser drops clicks and keys while a page loads. The window stays minimised until its page can be used.
    const window = await host.createCDPSession();
    await becomes('host window in sight', async () => {
      const { bounds } = await window.send('Browser.getWindowForTarget');
      return bounds.windowState === 'minimized' ? null : true;
    });
    await window.detach();
    return {
      processId: application.id,
      host,
      display: () => pageAt('display'),
      queueDisplay: () => pageAt('queue-display'),
      windows: () => connected.pages(),
      quit: () => end('SIGINT'),
      ended: () => end(null),
      async restarted() {
        await application.end();
        await rm(addressFile, { force: true });
        await end(null);
        return follow(profile, await nextProcess(profile));
      },
      async kill() {
        await end('SIGKILL');
      },
    };
  } catch (error) {
    await end('SIGKILL');
    throw error;
  }
}

/** It is nobody's child any more. Its browser knows it. */
async function nextProcess(profile: string): Promise<RunningProcess> {
  const deadline = performance.now() + LONGEST_WAIT_MS;
  while (readAddress(addressFileOf(profile)) === null) {
    if (performance.now() > deadline) throw new Error('The application has not started again.');
    await wait(20);
  }
  const status = readFileSync(`/proc/${browserProcessOf(profile)}/status`, 'utf8');
  const id = Number(/^PPid:\s*(\d+)/m.exec(status)?.[1]);
  return {
    id,
    get hasEnded() {
      return !isRunning(id);
    },
    kill: (signal) => void (isRunning(id) && process.kill(id, signal)),
    async end() {
      while (isRunning(id)) await wait(20);
      return null;
    },
  };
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
