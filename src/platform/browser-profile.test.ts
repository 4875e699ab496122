/*
 * Checks how a browser profile is freed from a lock that was left behind, and where that profile
 * is kept. The lock is a symbolic link whose target names a computer and a process, and the tests
 * make such links for holders that are foreign, gone or still running.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, lstatSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { canMountExfat, exfatDrive } from '../../test/fixtures/exfat-drive.ts';
import { browserFolderOf, waitForFreeProfile } from './browser-profile.ts';

/** A profile that this process seems to hold. */
function heldProfile(computer: string, holder: (folder: string) => number | undefined) {
  const folder = mkdtempSync(join(tmpdir(), 'browser-profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const lock = join(folder, 'SingletonLock');
  symlinkSync(`${computer}-${holder(folder)}`, lock);
  // The link points to nothing that exists, so the link itself has to be looked at: following it
  // would always say that there is no lock.
  return { folder, isLocked: () => existsSync(folder) && lstatSync(lock, { throwIfNoEntry: false }) !== undefined };
}

// Process ids on Linux stay below 2 ** 22, so nothing runs under the last one.
test.each([
  ['another computer name', 'other-computer', process.pid],
  ['a process that is no browser of ours', hostname(), process.pid],
  ['a process that is gone', hostname(), 2 ** 22],
])('a lock of %s is taken away', async (_what, computer, processId) => {
  const { folder, isLocked } = heldProfile(computer, () => processId);
  await waitForFreeProfile(folder);
  expect(isLocked()).toBe(false);
});

test('a browser that does not go is ended', async () => {
  let browser: ChildProcess | undefined;
  const { folder } = heldProfile(hostname(), (folder) => {
    // The folder on its command line makes this idle process pass for the browser of that profile.
    browser = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', '--', `--user-data-dir=${folder}`]);
    return browser.pid;
  });
  // Listens before the waiting begins, as the process may be gone by the time that returns.
  const ended = once(browser as ChildProcess, 'exit');
  await waitForFreeProfile(folder);
  expect(await ended).toEqual([null, 'SIGKILL']);
});

test.skipIf(!canMountExfat)(
  'on a memory stick the browser keeps its profile on the computer, one for each application profile',
  () => {
    using drive = exfatDrive();
    const profiles = ['one', 'two'].map((name) => join(drive.path, name));
    for (const profile of profiles) mkdirSync(profile);
    const folders = profiles.map((profile) => browserFolderOf(profile, '/cache'));
    // Both profiles share one cache folder, so their browser folders need different names.
    expect(new Set(folders).size).toBe(2);
    expect(folders.map(dirname)).toEqual(['/cache', '/cache']);
    // On an ordinary drive the browser's folder lies in the profile itself.
    expect(browserFolderOf(tmpdir(), '/cache')).toBe(join(tmpdir(), 'browser'));
  },
);
