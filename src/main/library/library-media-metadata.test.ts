/*
 * Tests the reading of file details, release dates and catalog evidence on a real video in a
 * temporary folder. The tests share that video and depend on their order: two of them change its
 * modification time, which makes earlier details and evidence outdated. Where the number of probes
 * matters, a counting or made-up probe is passed in.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { type ProbeContainer, probeContainerFile } from '../programs/container-probe.ts';
import { CatalogEvidence } from './catalog-evidence.ts';
import { readImportedVideoReleaseDate } from './import/release-date.ts';
import { LibraryMediaMetadata } from './library-media-metadata.ts';
import { makeVideo } from './video.fixture.ts';

// A busy computer takes longer for ffprobe than the library waits.
vi.useFakeTimers({ toFake: ['setTimeout'] });

const folder = mkdtempSync(join(tmpdir(), 'metadata-'));
afterAll(() => rmSync(folder, { recursive: true }));

const path = join(folder, 'SC1234 - Artist - Title.mp4');
makeVideo(path, 'red', { release_date: '2001-02-03', bpm: '99', CATALOGNUMBER: 'SC 1' });
/**
 * The SHA-256 of the finished video, so it has to be taken after makeVideo. The last test sets it
 * against a fingerprint of 64 f's.
 */
const song = { id: 'song', path, fingerprint: createHash('sha256').update(readFileSync(path)).digest('hex') };
const today = new Date(statSync(path).birthtimeMs).toISOString().slice(0, 10);
const never = new AbortController().signal;

/**
 * Passes each request on to the real probe. count is a function, because a plain property would
 * keep the 0 from when the object was made.
 */
function countingProbe(): { readonly probe: ProbeContainer; readonly count: () => number } {
  let count = 0;
  return {
    count: () => count,
    probe(...request) {
      count += 1;
      return probeContainerFile(...request);
    },
  };
}

test('a video’s details are read once, and again when the file changed', async () => {
  const { probe, count } = countingProbe();
  const metadata = new LibraryMediaMetadata(probe);
  const load = (dateOnly: boolean) =>
    metadata.load([song], ['{djCode} - {artist} - {title}'], 'artist-title', dateOnly);
  // The date alone needs no look into the container, hence the count of 0 below.
  expect(await load(true)).toEqual({ song: { dateAdded: today } });
  expect(count()).toBe(0);
  // The tag and the file name give separate catalog values, 'SC 1' and 'SC1234', and the bpm tag
  // '99' arrives as a number.
  const details = {
    dateAdded: today,
    durationSeconds: 2,
    bpm: 99,
    djCatalogNumber: 'SC 1',
    releaseDate: '2001-02-03',
    filenameDjCode: 'SC1234',
  };
  expect(await load(false)).toEqual({ song: details });
  expect(await load(false)).toEqual({ song: details });
  expect(count()).toBe(1);
  // Only the times change, not the contents or the fingerprint, and that is enough for the next
  // load to probe again.
  utimesSync(path, 1, 1);
  await load(false);
  expect(count()).toBe(2);
});

test('a file that can not be probed is not tried again; without ffprobe every file is', async () => {
  const broken = join(folder, 'broken.mp4');
  writeFileSync(broken, 'no video');
  const item = { id: 'broken', path: broken, fingerprint: '' };
  const failing = countingProbe();
  const metadata = new LibraryMediaMetadata(failing.probe);
  for (let time = 0; time < 2; time += 1) {
    // The day comes from the file system, so it is there even though the probe fails. The failure
    // is remembered as empty details, which keeps the count at 1 after two rounds.
    expect(await metadata.load([item], [], 'filename', false)).toEqual({ broken: { dateAdded: today } });
  }
  expect(failing.count()).toBe(1);

  let asked = 0;
  // A probe answers null when there is no ffprobe, whereas a broken file makes it throw. Null is
  // not remembered, so both rounds ask.
  const withoutProgram = new LibraryMediaMetadata(async () => {
    asked += 1;
    return null;
  });
  for (let time = 0; time < 2; time += 1) await withoutProgram.load([item], [], 'filename', false);
  expect(asked).toBe(2);
});

test('two loads at a time, and no more', async () => {
  const metadata = new LibraryMediaMetadata();
  // Each call takes its place before its first wait, so the third finds two running and gets null.
  // Once those have ended, another load is let in.
  const loads = [1, 2, 3].map(() => metadata.load([song], [], 'filename', true));
  expect((await Promise.all(loads)).map((answer) => answer === null)).toEqual([false, false, true]);
  expect(await metadata.load([song], [], 'filename', true)).not.toBeNull();
});

test('an import learns the release date, and does without when ffprobe is missing', async () => {
  expect(await readImportedVideoReleaseDate(path, new AbortController().signal)).toBe('2001-02-03');
  const { PATH } = process.env;
  // The environment belongs to the whole process, so PATH is put back even when the expectation
  // fails.
  process.env.PATH = '/nowhere';
  try {
    expect(await readImportedVideoReleaseDate(path, new AbortController().signal)).toBeNull();
  } finally {
    process.env.PATH = PATH;
  }
});

test('evidence of a catalog number holds for the file that was checked', async () => {
  const evidence = new CatalogEvidence(fingerprintMedia);
  const tag = async (item: typeof song) => evidence.catalogTagFor(item, await lstat(path, { bigint: true }));
  const other = { ...song, id: 'other', fingerprint: 'f'.repeat(64) };
  // Both items name the same file, but only the first carries its real fingerprint, so the other
  // gets no tag.
  await evidence.check([song, other], never);
  expect(await tag(song)).toEqual({ catalogTag: 'SC 1' });
  expect(await tag(other)).toBeNull();
  utimesSync(path, 2, 2);
  expect(await tag(song)).toBeNull();
});
