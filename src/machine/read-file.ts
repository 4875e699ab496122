import { type BigIntStats, closeSync, constants, fstatSync, openSync, readFileSync, type Stats } from 'node:fs';
import { type FileHandle, lstat, open } from 'node:fs/promises';
import { Refusal } from '../shared/refusal.ts';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from './file-identity.ts';
import { isOwnAndPrivate } from './private-file.ts';

/** Opening a pipe would wait for somebody who writes into it. */
export const READ_WITHOUT_WAITING = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

const PART_BYTES = 256 * 1024;

export type UnfitReason = 'kind' | 'size' | 'shared' | 'changed';

const UNFIT: Readonly<Record<UnfitReason, string>> = {
  kind: 'This is no regular file.',
  size: 'The file is too large.',
  shared: 'The file must belong to you, and nobody else may have access to it.',
  changed: 'The file changed while it was read.',
};

/** The file is there, and isn't read for what it is. */
export class UnfitFile extends Refusal {
  readonly reason: UnfitReason;

  constructor(reason: UnfitReason) {
    super(UNFIT[reason]);
    this.reason = reason;
  }
}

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

/** The same for a file that must be no link, and stay the same file while it is read. `isRead`: called for each part of it. */
export function readUnchangedFile(path: string, largest: number, isRead?: () => void): Promise<Buffer> {
  return readWhileUnchanged(path, largest, () => {}, isRead);
}

/** And for one that holds a secret, or decides who may do something: it must belong to this user alone. */
export function readPrivateFile(path: string, largest: number): Promise<Buffer> {
  return readWhileUnchanged(path, largest, refuseSharedFile);
}

async function readWhileUnchanged(
  path: string,
  largest: number,
  check: (status: BigIntStats) => void,
  isRead?: () => void,
): Promise<Buffer> {
  const identityNow = async () => {
    const status = await lstat(path, { bigint: true });
    const identity = identityOf(status);
    if (identity) check(status);
    return identity;
  };
  const before = await identityNow();
  if (before === null) throw new UnfitFile('kind');
  await using file = await open(path, READ_WITHOUT_WAITING | READ_WITHOUT_LINKS);
  const bytes = await readWhole(file, largest, isRead);
  const opened = identityOf(await file.stat({ bigint: true }));
  if (!sameIdentity(opened, before) || !sameIdentity(await identityNow(), before)) throw new UnfitFile('changed');
  return bytes;
}

function refuseSharedFile(status: BigIntStats): void {
  if (!isOwnAndPrivate(status)) throw new UnfitFile('shared');
}

async function readWhole(file: FileHandle, largest: number, isRead?: () => void): Promise<Buffer> {
  const status = await file.stat();
  checkKindAndSize(status, largest);
  if (!isRead) return file.readFile();
  const { size } = status;
  const bytes = Buffer.allocUnsafeSlow(size);
  for (let read = 0; read < size; ) {
    const { bytesRead } = await file.read(bytes, read, Math.min(PART_BYTES, size - read));
    if (bytesRead === 0) throw new UnfitFile('changed');
    read += bytesRead;
    isRead();
  }
  return bytes;
}

function checkKindAndSize(status: Stats, largest: number): void {
  if (!status.isFile()) throw new UnfitFile('kind');
  if (status.size > largest) throw new UnfitFile('size');
}
