import { open, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { type FileIdentity, identityOf, lstatOrNull, sameIdentity } from '../../../machine/file-identity.ts';
import { isOwn } from '../../../machine/private-file.ts';
import { readUnchangedFile } from '../../../machine/read-file.ts';
import { Refusal } from '../../../shared/refusal.ts';

const MOST_BYTES = 2 * 1024 * 1024;

/** A file that the user has in his home folder, and may be editing just now. */
export interface HomeFile {
  readonly bytes: Buffer;
  readonly mode: number;
  readonly identity: FileIdentity;
}

export interface HomeFileEdit {
  readonly path: string;
  /** As it was when the edit was planned. Null: it wasn't there. */
  readonly previous: HomeFile | null;
  readonly content: Buffer;
  readonly mode: number;
}

/** Null: it isn't there. */
export async function readHomeFile(path: string): Promise<HomeFile | null> {
  const status = await lstatOrNull(path);
  if (!status) return null;
  const identity = identityOf(status);
  if (!identity || !isOwn(status) || identity.size > MOST_BYTES) throw new Refusal(`Refusing unsafe file: ${path}`);
  return { bytes: await readUnchangedFile(path, MOST_BYTES), mode: Number(status.mode & 0o7777n), identity };
}

/** All of them, or none: what was written is taken back when a later one fails. */
export async function editHomeFiles(edits: readonly HomeFileEdit[]): Promise<void> {
  const done: HomeFileEdit[] = [];
  try {
    for (const edit of edits) {
      await write(edit);
      done.push(edit);
    }
  } catch (error) {
    for (const edit of done.toReversed()) await takeBack(edit);
    throw error;
  }
}

async function write({ path, previous, content, mode }: HomeFileEdit): Promise<void> {
  const draft = join(dirname(path), `.qmr-cli-${basename(path)}.tmp`);
  // One that was killed may have left it.
  await rm(draft, { force: true });
  try {
    {
      await using file = await open(draft, 'wx', mode);
      await file.writeFile(content);
      // The mode at the opening is only a wish.
      await file.chmod(mode);
      await file.sync();
    }
    const found = await readHomeFile(path);
    const isUnchanged = found && previous ? sameIdentity(found.identity, previous.identity) : found === previous;
    if (!isUnchanged) throw new Refusal(`The file changed during installation: ${path}`);
    await rename(draft, path);
  } finally {
    await rm(draft, { force: true }).catch(() => {});
  }
}

async function takeBack({ path, previous, content }: HomeFileEdit): Promise<void> {
  const found = await readHomeFile(path);
  // Somebody else has changed it since: then it is his.
  if (!found?.bytes.equals(content)) return;
  if (previous) await write({ path, previous: found, content: previous.bytes, mode: previous.mode });
  else await rm(path);
}
