import { closeSync, constants, fstatSync, openSync, readFileSync, type Stats } from 'node:fs';
import { type FileHandle, lstat, open } from 'node:fs/promises';
import { Refusal } from '../shared/refusal.ts';
import { identityOf, sameIdentity } from './file-identity.ts';

/** Opening a pipe would wait for somebody who writes into it. */
const READ_WITHOUT_WAITING = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

/** The content of a file of at most so many bytes. Folders, pipes and devices are refused: some never end. */
export async function readSmallFile(path: string, largest: number): Promise<Buffer> {
  await using file = await open(path, READ_WITHOUT_WAITING);
  return await readWhole(file, largest);
}

/** The same for a caller that can't wait. */
export function readSmallFileNow(path: string, largest: number): Buffer {
  const file = openSync(path, READ_WITHOUT_WAITING);
  try {
    checkKindAndSize(fstatSync(file), largest);
    return readFileSync(file);
  } finally {
    closeSync(file);
  }
}

/**
 * The content of a file that holds a secret, or decides who may do something. It must belong to this user alone, be no
 * link, and stay the same file while it is read. Windows keeps others out of the user's folders by itself.
 */
export async function readPrivateFile(path: string, largest: number): Promise<Buffer> {
  const before = await privateIdentity(path);
  await using file = await open(path, READ_WITHOUT_WAITING | (constants.O_NOFOLLOW ?? 0));
  const bytes = await readWhole(file, largest);
  const opened = identityOf(await file.stat({ bigint: true }));
  if (!sameIdentity(opened, before) || !sameIdentity(await privateIdentity(path), before)) {
    throw new Refusal('The file changed while it was read.');
  }
  return bytes;
}

async function privateIdentity(path: string) {
  const status = await lstat(path, { bigint: true });
  const user = process.getuid?.();
  if (user !== undefined && (status.uid !== BigInt(user) || (status.mode & 0o077n) !== 0n)) {
    throw new Refusal('The file must belong to you, and nobody else may have access to it.');
  }
  return identityOf(status);
}

async function readWhole(file: FileHandle, largest: number): Promise<Buffer> {
  checkKindAndSize(await file.stat(), largest);
  return file.readFile();
}

function checkKindAndSize(status: Stats, largest: number): void {
  if (!status.isFile()) throw new Refusal('This is no regular file.');
  if (status.size > largest) throw new Refusal('The file is too large.');
}
