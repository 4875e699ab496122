import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readFileSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { cachePlace } from '../machine/cache-place.ts';

const LONGEST_FAREWELL_MS = 5_000;

/**
 * The browser locks its profile with links. Where the drive has none, as on a memory stick, that profile lies on the
 * computer's own drive, apart from those of other application profiles.
 */
export function browserFolderOf(profileFolder: string, cacheFolder: string): string {
  if (process.platform === 'win32' || hasLinks(profileFolder)) return join(profileFolder, 'browser');
  return cachePlace(cacheFolder, 'browser', profileFolder);
}

function hasLinks(folder: string): boolean {
  const link = join(folder, `link-${randomUUID()}`);
  try {
    symlinkSync('nowhere', link);
  } catch {
    return false;
  }
  rmSync(link);
  return true;
}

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
    // Else it cuts the line off after 79 characters.
    return execFileSync('ps', ['-ww', '-o', 'args=', '-p', String(processId)], { encoding: 'utf8' });
  } catch {
    return '';
  }
}
