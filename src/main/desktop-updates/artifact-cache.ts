/*
 * Keeps release files in a private folder, under names that contain part of their digest.
 * `download` writes to an unfinished name and renames the file once it has passed its check, to
 * the place where `find` looks. Both open the folder first and confirm afterwards that it is still
 * the same one.
 */
import { randomUUID } from 'node:crypto';
import { lstat, mkdir, readdir, realpath, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isOwnAndPrivate } from '../../machine/private-file.ts';
import { rename } from '../../machine/rename.ts';
import { runArtifactTask } from './artifact-thread.ts';
import { DesktopUpdateError, throwIfCancelled } from './desktop-update-error.ts';
import type { ReleaseArtifact } from './release.ts';

const UNFINISHED = /^\.qmr-download-[0-9a-f-]{36}\.part$/;

/** Checked files in a folder that only its owner can reach. They stay there, so nothing is downloaded twice. */
export class ArtifactCache {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** What a download that was killed has left. Only for before the first one. */
  async removeUnfinished(): Promise<void> {
    // A folder that can't be read counts as empty. The pattern also fits a download in progress,
    // whose file would be lost if this ran later.
    const names = await readdir(this.#folder).catch(() => []);
    await Promise.all(names.filter((name) => UNFINISHED.test(name)).map((name) => rm(join(this.#folder, name))));
  }

  /** The path of the checked file; null: it isn't there, or isn't what it should be. */
  async find(artifact: ReleaseArtifact, signal: AbortSignal): Promise<string | null> {
    const folder = await this.#open();
    const path = join(folder.path, nameOf(artifact));
    // The content is checked at each call; a fitting name alone isn't enough.
    const isRight = await runArtifactTask({ type: 'check', path, content: artifact }, signal);
    await folder.confirm();
    throwIfCancelled(signal);
    return isRight ? path : null;
  }

  async download(artifact: ReleaseArtifact, address: string, signal: AbortSignal): Promise<void> {
    const folder = await this.#open();
    const unfinished = join(folder.path, `.qmr-download-${randomUUID()}.part`);
    try {
      const isRight = await runArtifactTask({ type: 'download', path: unfinished, content: artifact, address }, signal);
      if (!isRight) throw new DesktopUpdateError('artifact');
      await folder.confirm();
      throwIfCancelled(signal);
      // Comes last, so a failed or cancelled download never appears under the final name.
      await rename(unfinished, join(folder.path, nameOf(artifact)));
    } finally {
      // After a successful rename nothing is left here, which `force` accepts.
      await rm(unfinished, { force: true }).catch(() => {});
    }
  }

  async #open() {
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    const path = await realpath(this.#folder);
    // `lstat` doesn't follow links, so a link in the folder's own place is refused. The `confirm`
    // below then proves that the resolved path leads to the same directory.
    const opened = await requirePrivateFolder(this.#folder);
    const confirm = async () => {
      const found = await requirePrivateFolder(path);
      if (found.dev !== opened.dev || found.ino !== opened.ino) throw new DesktopUpdateError('cache');
    };
    await confirm();
    return { path, confirm };
  }
}

async function requirePrivateFolder(path: string) {
  // As bigint, because large inode numbers would be rounded as ordinary numbers and two folders
  // could look equal.
  const found = await lstat(path, { bigint: true });
  if (!found.isDirectory() || !isOwnAndPrivate(found)) throw new DesktopUpdateError('cache');
  return found;
}

const nameOf = ({ sha256, file }: ReleaseArtifact) => `${sha256.slice(0, 24)}-${file}`;
