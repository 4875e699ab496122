/*
 * Checks the hashing of song files and of saved videos against real files in a temporary folder
 * that is removed at the end. The function of the main loop and the one of the thread go through
 * the same test, so both must report a changed file by the same code and reach the same digest.
 * The song and the large file are made once, when the module loads, and later tests use them as
 * the earlier ones left them.
 */
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  mkdtempSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { inspectCachedVideo } from './cached-video.ts';
import { type CheckSongFile, createSongFileCheck } from './check-song-file.ts';
import { fingerprintMedia, fingerprintPlaybackMedia } from './fingerprint-media.ts';
import { mediaIdentityMatches, openVerifiedMediaFile, VerifiedMediaFileError } from './verified-media-file.ts';

const folder = mkdtempSync(join(tmpdir(), 'fingerprint-'));
afterAll(() => rmSync(folder, { recursive: true }));

const song = join(folder, 'song.mp4');
writeFileSync(song, 'a song');
/**
 * Grown from empty to 64 MiB without writing a byte. The main loop needs 256 reads of 256 KiB for
 * it, which gives `touchDuring` time to change it between the first look and the last.
 */
const large = join(folder, 'large.mp4');
writeFileSync(large, '');
truncateSync(large, 64 * 1024 * 1024);

/** As a sync client does: the same bytes, written again and again until the work is done. */
async function touchDuring<Result>(path: string, work: Promise<Result>): Promise<Result> {
  let isDone = false;
  const finish = () => {
    isDone = true;
  };
  // Success and failure both end the loop. The failure still reaches the caller, through the
  // `work` that is returned.
  work.then(finish, finish);
  for (let second = 1; !isDone; second += 1) {
    // A new time in each round, while size and content stay the same: only the times can give the
    // change away.
    utimesSync(path, second, second);
    await nextTurn();
  }
  return work;
}

test('a fingerprint is the digest of the content and stands for this very file', async () => {
  const { fingerprint, identity } = await fingerprintMedia(song, null);
  expect(fingerprint).toBe(createHash('sha256').update('a song').digest('hex'));
  expect(await mediaIdentityMatches(song, identity)).toBe(true);
  const opened = await openVerifiedMediaFile(song, identity);
  expect(await opened.readFile('utf8')).toBe('a song');
  await opened.close();

  // The copy has the same bytes and so the same digest, but it is another file. Renamed over the
  // song, it must no longer pass for the one that was verified.
  copyFileSync(song, join(folder, 'copy.mp4'));
  renameSync(join(folder, 'copy.mp4'), song);
  expect(await mediaIdentityMatches(song, identity)).toBe(false);
  await expect(openVerifiedMediaFile(song, identity)).rejects.toThrow(VerifiedMediaFileError);
});

test('what is no song file is refused', async () => {
  writeFileSync(join(folder, 'empty.mp4'), '');
  symlinkSync(song, join(folder, 'link.mp4'));
  // The empty file fails for its size; the link and the folder fail because neither is a regular
  // file.
  for (const name of ['empty.mp4', 'link.mp4', '.']) {
    await expect(fingerprintMedia(join(folder, name), null)).rejects.toThrow('The video file is unavailable.');
  }
  await expect(fingerprintMedia(join(folder, 'nowhere.mp4'), null)).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(fingerprintMedia(song, AbortSignal.abort())).rejects.toThrow('Media verification was cancelled.');
});

test.each<[string, CheckSongFile]>([
  ['the main loop', fingerprintMedia],
  ['a thread', createSongFileCheck().check],
])('a file that is written to while %s reads it has no fingerprint; one that settles gets it', async (_, check) => {
  await expect(touchDuring(large, check(large, null))).rejects.toMatchObject({
    code: 'ERR_MEDIA_CHANGED_DURING_READ',
  });
  // Only the first read is disturbed. Its failure counts as a passing one, so
  // `fingerprintPlaybackMedia` waits 200 ms and reads once more, which makes two.
  let reads = 0;
  const settling: CheckSongFile = (path, signal) => {
    reads += 1;
    const read = check(path, signal);
    return reads === 1 ? touchDuring(path, read) : read;
  };
  const { fingerprint } = await fingerprintPlaybackMedia(large, new AbortController().signal, settling);
  expect(fingerprint).toBe((await fingerprintMedia(large, null)).fingerprint);
  expect(reads).toBe(2);
});

test('a saved video is valid while it has the content that was saved', async () => {
  const path = join(folder, 'saved.mp4');
  writeFileSync(path, 'a video');
  const { fingerprint } = await fingerprintMedia(path, null);
  const media = { id: 'video', path, fingerprint };
  const { signal } = new AbortController();
  expect(await inspectCachedVideo(media, fingerprintMedia, signal)).toMatchObject({ valid: true });
  // Other content is an answer, `valid: false`; a file that is gone is a failure instead.
  writeFileSync(path, 'another video');
  expect(await inspectCachedVideo(media, fingerprintMedia, signal)).toMatchObject({ valid: false });
  rmSync(path);
  await expect(inspectCachedVideo(media, fingerprintMedia, signal)).rejects.toThrow(
    'The saved video could not be checked.',
  );
  // The file is still missing here, yet the cancellation decides the message.
  await expect(inspectCachedVideo(media, fingerprintMedia, AbortSignal.abort())).rejects.toThrow(
    'Video verification was cancelled.',
  );
});
