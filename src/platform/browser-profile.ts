import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const LONGEST_FAREWELL_MS = 5_000;

/**
 * The browser's profile is ours alone, but the browser of an application that was killed needs a moment to notice, and
 * one that hangs never does: it is ended. A lock of a process that is no such browser, or of a name that this computer
 * no longer has, would keep the browser from starting for ever.
 */
export async function waitForFreeProfile(browserFolder: string): Promise<void> {
  const lock = join(browserFolder, 'SingletonLock');
  const deadline = performance.now() + LONGEST_FAREWELL_MS;
  for (let holder = readHolder(lock); holder !== null; holder = readHolder(lock)) {
    if (holder.computer !== hostname() || !readCommand(holder.processId).includes(browserFolder)) {
      return rmSync(lock, { force: true });
    }
    if (performance.now() > deadline) process.kill(holder.processId, 'SIGKILL');
    await wait(50);
  }
}

/** What the browser has no switch for. Once it has run it keeps these preferences by itself. */
export function writeFirstPreferences(browserFolder: string): void {
  const file = join(browserFolder, 'Default/Preferences');
  if (existsSync(file)) return;
  const preferences = {
    // On Linux the browser's own colours then come from the theme too, instead of its usual white.
    extensions: { theme: { system_theme: 1 } },
  };
  mkdirSync(join(browserFolder, 'Default'), { recursive: true });
  writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 });
}

/** The lock is a link to "COMPUTER-PROCESS". Windows has none: there the system itself frees the profile. */
function readHolder(lock: string): { readonly computer: string; readonly processId: number } | null {
  try {
    const [, computer = '', processId] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? [];
    return { computer, processId: Number(processId) };
  } catch {
    return null;
  }
}

/** Empty when there is no such process. */
function readCommand(processId: number): string {
  try {
    if (process.platform === 'linux') return readFileSync(`/proc/${processId}/cmdline`, 'utf8');
    return execFileSync('ps', ['-o', 'args=', '-p', String(processId)], { encoding: 'utf8' });
  } catch {
    return '';
  }
}
