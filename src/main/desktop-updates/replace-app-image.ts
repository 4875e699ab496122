/*
 * Replaces the AppImage by way of a copy beside it, which is checked, made runnable and flushed
 * before it is renamed over the old file. Lying in the same folder, the copy is on the same file
 * system, so the rename needs no second copying. The old file and its folder are inspected before
 * and after the slow steps, and a separate call clears copies that were left behind.
 */
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, lstat, open, readdir, realpath, rename, rm } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import { identityOf, sameIdentity } from '../../machine/file-identity.ts';
import { runArtifactTask } from './artifact-thread.ts';
import { DesktopUpdateError, throwIfCancelled } from './desktop-update-error.ts';
import type { ReleaseArtifact } from './release.ts';

const UNFINISHED = /^\.qmr-appimage-[0-9a-f-]{36}\.part$/;
const DAY_MS = 24 * 60 * 60 * 1000;
const OTHERS_WRITE = 0o022n;
const OWNER_RUNS = 0o100n;

/** Puts a checked file in the place of the AppImage that runs, in one step. */
export async function replaceAppImage(
  appImage: string,
  downloaded: string,
  artifact: ReleaseArtifact,
  signal: AbortSignal,
): Promise<void> {
  if (!isAbsolute(appImage) || !/\.appimage$/i.test(appImage)) throw new DesktopUpdateError('installation');
  const before = await inspect(appImage);
  const copy = join(dirname(appImage), `.qmr-appimage-${randomUUID()}.part`);
  try {
    await copyFile(downloaded, copy, constants.COPYFILE_EXCL);
    // The copy is checked and not the download, because the copy is what will run.
    const isRight = await runArtifactTask({ type: 'check', path: copy, content: artifact }, signal);
    if (!isRight) throw new DesktopUpdateError('artifact');
    await makeRunnable(copy, before.mode);
    const now = await inspect(appImage);
    const isSame = sameIdentity(now.file, before.file) && now.folder.dev === before.folder.dev;
    // If the file or its folder was exchanged during the copying, the rename would overwrite
    // something that was never inspected.
    if (!isSame || now.folder.ino !== before.folder.ino) throw new DesktopUpdateError('installation');
    // The last point at which a cancel counts; the rename isn't undone.
    throwIfCancelled(signal);
    await rename(copy, appImage);
  } finally {
    // After the rename the copy is gone, which `force` accepts; after a failure this removes it.
    await rm(copy, { force: true }).catch(() => {});
  }
}

/** What was left when the computer was switched off meanwhile. Another process may be writing a newer one just now. */
export async function removeOldCopies(appImage: string): Promise<void> {
  const folder = dirname(appImage);
  for (const name of await readdir(folder)) {
    if (!UNFINISHED.test(name)) continue;
    const { mtimeMs } = await lstat(join(folder, name));
    if (Date.now() - mtimeMs > DAY_MS) await rm(join(folder, name));
  }
}

/** Fails when somebody else could have put this file there, or could change the new one. */
async function inspect(appImage: string) {
  const found = await lstat(appImage, { bigint: true });
  const folder = await lstat(dirname(appImage), { bigint: true });
  const file = identityOf(found);
  // Where `getuid` doesn't exist, -1 matches no owner and the inspection fails.
  const isOurs = file !== null && found.uid === BigInt(process.getuid?.() ?? -1) && (found.mode & OWNER_RUNS) !== 0n;
  // The real path equals the given one only if no part of it is a symbolic link.
  const isSafe = folder.isDirectory() && (folder.mode & OTHERS_WRITE) === 0n && (await realpath(appImage)) === appImage;
  if (!isOurs || !isSafe) throw new DesktopUpdateError('installation');
  // Write permission for group and others is dropped: 0o775 becomes 0o755.
  return { file, mode: Number(found.mode) & 0o755, folder };
}

async function makeRunnable(path: string, mode: number): Promise<void> {
  await using file = await open(path, 'r+');
  await file.chmod(mode);
  // Flushed before the rename, so that a power cut doesn't leave the name pointing at unwritten
  // content.
  await file.sync();
}
