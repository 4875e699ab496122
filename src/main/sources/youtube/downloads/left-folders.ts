import { randomUUID } from 'node:crypto';
import { lstat, mkdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type OwnFolder, ownFolderAt } from '../../../../machine/own-folder.ts';
import { readUnchangedFile } from '../../../../machine/read-file.ts';
import { replaceFile } from '../../../../machine/replace-file.ts';
import { errorCode } from '../../../../shared/failure.ts';
import { readFields } from '../../../../shared/read-fields.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { type LeftBecause, removeStaging, STAGING } from './staging-folder.ts';

/** A temporary folder that the host should look at. */
interface LeftFolder {
  readonly id: string;
  readonly folder: string;
  readonly parent: string;
  readonly parentDev: number;
  readonly parentIno: number;
  readonly dev: number;
  readonly ino: number;
  readonly reason: LeftBecause;
}

const MESSAGES: Readonly<Record<LeftBecause, string>> = {
  worker:
    'The downloader exited without confirming that all helpers stopped. Melvane kept this download’s temporary folder. Retry this song or view the folder.',
  busy: 'A file lock or active write prevented cleanup. Melvane kept this download’s temporary folder. Retry this song or view the folder.',
  changed:
    'This download’s temporary folder changed or contained an unexpected file. Melvane left it alone. Retry this song or review the folder.',
};

const MOST_BYTES = 16 * 1024;
const LOOK_MS = 3000;

/**
 * The temporary folders of downloads: those in use are noted, so that the next start removes what a killed run has left,
 * and of the last one that can't be removed the host is told until it is gone. Other profiles may keep their videos in the
 * same place: only what was noted here is touched.
 */
export class LeftFolders {
  readonly #reviewFile: string;
  readonly #notesFile: string;
  readonly #changed: () => void;
  #noted: readonly string[] = [];
  #review: LeftFolder | null = null;

  constructor(profileFolder: string, changed: () => void) {
    this.#reviewFile = join(profileFolder, 'video-download-cleanup.json');
    this.#notesFile = join(profileFolder, 'video-downloads-unfinished.json');
    this.#changed = changed;
  }

  /** Call it once, at the start. */
  async open(): Promise<void> {
    this.#show(readLeftFolder(await readJson(this.#reviewFile)));
    const noted = await readJson(this.#notesFile);
    this.#noted = Array.isArray(noted) ? noted.filter(isStagingFolder) : [];
    for (const folder of this.#noted) {
      const staging = await ownFolderAt(folder).catch(() => null);
      // Its drive may be connected the next time.
      if (staging || (await lstat(dirname(folder)).catch(() => null))) {
        await this.ended(folder, staging && (await removeStaging(staging)));
      }
    }
  }

  /** A new one in `parent`. It is noted before it is there: then no kill in between leaves it for ever. */
  async begin(parent: string): Promise<OwnFolder> {
    const folder = join(parent, `${STAGING}${randomUUID().slice(0, 6)}`);
    await this.#note([...this.#noted, folder]);
    try {
      await mkdir(folder, { mode: 0o700 });
      return await ownFolderAt(folder);
    } catch (error) {
      await this.ended(folder, null);
      throw error;
    }
  }

  /** `reason`: why it is still there; null: it is gone. */
  async ended(folder: string, reason: LeftBecause | null): Promise<void> {
    await this.#note(this.#noted.filter((noted) => noted !== folder));
    if (reason === null) return;
    const parent = dirname(folder);
    const [own, above] = await Promise.all([folder, parent].map((path) => lstat(path).catch(() => null)));
    if (!own || !above) return;
    const places = { parentDev: above.dev, parentIno: above.ino, dev: own.dev, ino: own.ino };
    this.#show({ id: randomUUID(), folder, parent, ...places, reason });
    await replaceFile(this.#reviewFile, JSON.stringify(this.#review));
  }

  get notice(): { readonly id: string; readonly message: string } | null {
    return this.#review && { id: this.#review.id, message: MESSAGES[this.#review.reason] };
  }

  async view(id: unknown, openFolder: (path: string) => Promise<void>): Promise<void> {
    const review = this.#review;
    if (review === null || review.id !== id) throw new Refusal('This download notice is no longer current.');
    if (!(await isFolder(review.parent, review.parentDev, review.parentIno))) {
      throw new Refusal('The download folder moved or is unavailable. Open the saved cache folder in Preferences.');
    }
    const isThere = await isFolder(review.folder, review.dev, review.ino);
    await openFolder(isThere ? review.folder : review.parent).catch((cause: unknown) => {
      throw new Refusal('The file manager could not open the download folder.', { cause });
    });
  }

  async #note(folders: readonly string[]): Promise<void> {
    this.#noted = folders;
    if (folders.length > 0) await replaceFile(this.#notesFile, JSON.stringify(folders));
    else await rm(this.#notesFile, { force: true });
  }

  #show(review: LeftFolder | null): void {
    this.#review = review;
    if (review) void this.#dropOnceGone(review);
    this.#changed();
  }

  /** One look after the other: each one at a drive that hangs keeps a thread until it answers. */
  async #dropOnceGone(review: LeftFolder): Promise<void> {
    const isGone = async () => {
      const code = await lstat(review.folder).then(() => '', errorCode);
      return code === 'ENOENT' && isFolder(review.parent, review.parentDev, review.parentIno);
    };
    do await wait(LOOK_MS, null, { ref: false });
    while (this.#review === review && !(await isGone()));
    if (this.#review !== review) return;
    this.#show(null);
    // It would only be looked at once more at the next start.
    await rm(this.#reviewFile, { force: true }).catch(() => {});
  }
}

/** Null: it can't be read, which is as good as none. */
async function readJson(path: string): Promise<unknown> {
  try {
    return JSON.parse((await readUnchangedFile(path, MOST_BYTES)).toString());
  } catch {
    return null;
  }
}

const STAGING_NAME = new RegExp(`^${RegExp.escape(STAGING)}[\\da-zA-Z]{6}$`);

function isStagingFolder(value: unknown): value is string {
  return typeof value === 'string' && isAbsolute(value) && STAGING_NAME.test(basename(value));
}

function readLeftFolder(value: unknown): LeftFolder | null {
  const text = (given: unknown) => (typeof given === 'string' ? given : undefined);
  const number = (given: unknown) => (Number.isFinite(given) ? Number(given) : undefined);
  const left = readFields<LeftFolder>(value, {
    id: (id) => (typeof id === 'string' && /^[\da-f-]{36}$/i.test(id) ? id : undefined),
    folder: (folder) => (isStagingFolder(folder) ? folder : undefined),
    parent: text,
    parentDev: number,
    parentIno: number,
    dev: number,
    ino: number,
    reason: (reason) => (reason === 'worker' || reason === 'busy' || reason === 'changed' ? reason : undefined),
  });
  return left && dirname(left.folder) === left.parent ? left : null;
}

/** The very folder, with no link on its way. */
async function isFolder(path: string, dev: number, ino: number): Promise<boolean> {
  try {
    const status = await lstat(path);
    return status.isDirectory() && status.dev === dev && status.ino === ino && (await realpath(path)) === path;
  } catch {
    return false;
  }
}
