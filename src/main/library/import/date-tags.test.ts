/*
 * Writes small videos with the real ffmpeg and checks that the quick look for a date tag agrees
 * with the release date read afterwards. Both must be installed: ffmpeg and ffprobe.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { mayHaveDateTag } from './date-tags.ts';
import { readImportedVideoReleaseDate } from './release-date.ts';

// A busy computer takes longer for ffprobe than an import waits.
vi.useFakeTimers({ toFake: ['setTimeout'] });

const folder = mkdtempSync(join(tmpdir(), 'date-tags-'));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['release_date', 'use_metadata_tags'],
  ['TDRL', 'use_metadata_tags+faststart'],
  ['date', 'faststart'],
  ['date', 'frag_keyframe+empty_moov'],
  ['title', 'use_metadata_tags'],
  ['title', 'faststart'],
  ['title', 'frag_keyframe+empty_moov'],
])('a video with the tag %s, written with %s', async (tag, flags) => {
  const path = join(folder, `${tag} ${flags}.mp4`);
  const picture = ['-f', 'lavfi', '-i', 'color=size=32x32:duration=2:rate=5'];
  // The title gets the same date as its value, so only the name of the tag can make the
  // difference.
  execFileSync('ffmpeg', ['-v', 'error', ...picture, '-metadata', `${tag}=2001-02-03`, '-movflags', flags, path]);
  const hasDate = tag !== 'title';
  expect(await mayHaveDateTag(path)).toBe(hasDate);
  expect(await readImportedVideoReleaseDate(path, new AbortController().signal)).toBe(hasDate ? '2001-02-03' : null);
});

// The first four bytes give length 1, which announces a 16-byte head. The file ends after 8, the
// long length reads as 0, and 0 < 16 yields true.
test('a file that is no video is left to ffprobe', async () => {
  const path = join(folder, 'text.mp4');
  writeFileSync(path, '\0\0\0\u0001text');
  expect(await mayHaveDateTag(path)).toBe(true);
});
