/*
 * Hashes a song file with blocking reads, away from the main loop, and hands `check` to
 * `answerOrders` as the work of this thread. The file's identity is taken before opening, on the
 * open file, and again after the last byte, so a digest is returned only when all of them agree.
 */
import { createHash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, openSync, readSync } from 'node:fs';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from '../../machine/file-identity.ts';
import { answerOrders } from '../../machine/ready-thread.ts';
import { MediaChangedError, type MediaFingerprint } from './fingerprint-media.ts';

/**
 * News goes out after a block has been read, so a read that hangs sends none.
 */
const TELL_EVERY_MS = 1000;
/**
 * Shared by all checks: `check` never awaits, so no two can fill it at once.
 */
const block = Buffer.allocUnsafeSlow(1024 * 1024);

function check(path: string, tellRead: (news: null) => void): MediaFingerprint {
  const identityAt = () => identityOf(lstatSync(path, { bigint: true }));
  const before = identityAt();
  if (before === null || before.size < 1) throw new Error('The video file is unavailable.');
  const file = openSync(path, READ_WITHOUT_LINKS);
  try {
    const identityOfOpen = () => identityOf(fstatSync(file, { bigint: true }));
    if (!sameIdentity(identityOfOpen(), before)) throw new MediaChangedError();
    const hash = createHash('sha256');
    let toldAt = performance.now();
    for (let length = readSync(file, block); length > 0; length = readSync(file, block)) {
      hash.update(block.subarray(0, length));
      if (performance.now() - toldAt < TELL_EVERY_MS) continue;
      toldAt = performance.now();
      tellRead(null);
    }
    // The path is looked at too: a file renamed into its place leaves the open one as it was.
    if (!sameIdentity(identityOfOpen(), before) || !sameIdentity(identityAt(), before)) throw new MediaChangedError();
    return { fingerprint: hash.digest('hex'), identity: before };
  } finally {
    closeSync(file);
  }
}

// The first digest of a thread takes much longer than the next ones, and the first song shouldn't.
createHash('sha256').update(block).digest();
answerOrders(check);
