import { type BigIntStats, closeSync, constants, fstatSync, openSync, readFileSync, type Stats } from 'node:fs';
import { type FileHandle, lstat, open } from 'node:fs/promises';
import { Refusal } from '../shared/refusal.ts';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from './file-identity.ts';
import { isOwnAndPrivate } from './private-file.ts';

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

/** The same for a file that must be no link, and stay the same file while it is read. */
export function readUnchangedFile(path: string, largest: number): Promise<Buffer> {
  return readWhileUnchanged(path, largest, () => {});
}

/** And for one that holds a secret, or decides who may do something: it must belong to this user alone. */
export function readPrivateFile(path: string, largest: number): Promise<Buffer> {
  return readWhileUnchanged(path, largest, refuseSharedFile);
}

async function readWhileUnchanged(
  path: string,
  largest: number,
  check: (status: BigIntStats) => void,
): Promise<Buffer> {
  const identityNow = async () => {
    const status = await lstat(path, { bigint: true });
    check(status);
    return identityOf(status);
  };
  const before = await identityNow();
  if (before === null) throw notRegular();
  await using file = await open(path, READ_WITHOUT_WAITING | READ_WITHOUT_LINKS);
  const bytes = await readWhole(file, largest);
  const opened = identityOf(await file.stat({ bigint: true }));
  if (!sameIdentity(opened, before) || !sameIdentity(await identityNow(), before)) {
    throw new Refusal('The file changed while it was read.');
  }
  return bytes;
}

function refuseSharedFile(status: BigIntStats): void {
  if (!isOwnAndPrivate(status))
    throw new Refusal('The file must belong to you, and nobody else may have access to it.');
}

async function readWhole(file: FileHandle, largest: number): Promise<Buffer> {
  checkKindAndSize(await file.stat(), largest);
  return file.readFile();
}

function checkKindAndSize(status: Stats, largest: number): void {
  if (!status.isFile()) throw notRegular();
  if (status.size > largest) throw new Refusal('The file is too large.');
}

function notRegular(): Refusal {
  return new Refusal('This is no regular file.');
}
