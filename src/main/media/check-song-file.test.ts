/*
 * Compares the check in a thread with fingerprintMedia called directly, for a song, an empty file,
 * a folder, a link and a missing name, while also reading a file too large to finish soon.
 */
import { mkdirSync, mkdtempDisposableSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { errorCode } from '../../shared/failure.ts';
import { createSongFileCheck } from './check-song-file.ts';
import { fingerprintMedia } from './fingerprint-media.ts';

test('the thread finds the same as the main loop, and a file that takes its time says so and keeps no other waiting', async () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-check-'));
  const at = (name: string) => join(folder.path, name);
  writeFileSync(at('song'), 'a song');
  writeFileSync(at('empty'), '');
  writeFileSync(at('large'), '');
  // 8 GiB of zeros that needn't be written first.
  truncateSync(at('large'), 2 ** 33);
  mkdirSync(at('folder'));
  symlinkSync(at('song'), at('link'));
  const { check } = createSongFileCheck();

  const stop = new AbortController();
  const isRead = Promise.withResolvers<void>();
  const large = check(at('large'), stop.signal, isRead.resolve);
  // If the large file held up the song, it would win or the race would hang.
  const first = await Promise.race([large, check(at('song'), null)]);
  expect(first).toEqual(await fingerprintMedia(at('song'), null));
  // Waits for a sign of reading, so that the abort comes in the middle of it.
  await isRead.promise;
  stop.abort();
  await expect(large).rejects.toThrow('aborted');
  for (const name of ['empty', 'folder', 'link', 'nothing']) {
    // Success becomes a word, so both outcomes can be compared as codes.
    const codeOf = (checked: Promise<unknown>) => checked.then(() => 'fine', errorCode);
    expect(await codeOf(check(at(name), null)), name).toBe(await codeOf(fingerprintMedia(at(name), null)));
  }
});
