/*
 * Runs whole imports on real files against a trial library and checks counts, rows, messages and
 * what the library holds afterwards. Before each test a new trial is made and `published` and
 * `whenPublished` are reset; `importJob` builds a job whose progress goes to both. A test that
 * must act in the middle of an import can do so from `whenPublished`, which runs while the import
 * publishes, or from a conversion of its own. `resultsOf` then turns the rows into a record by
 * file name that is easy to compare.
 */
import {
  appendFileSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ImportJobProgress, ImportResultRow } from '../../../bridges/library.ts';
import { DEFAULT_SETTINGS } from '../../../domain/settings/default-settings.ts';
import { STAGING } from '../../sources/youtube/downloads/staging-folder.ts';
import { type LibraryTrial, libraryTrial } from '../library-running.fixture.ts';
import { makeVideo } from '../video.fixture.ts';
import { importLibrary } from './commit-imported.ts';
import type { ImportConversion, ImportSettings } from './import-batch.ts';
import { ImportJob } from './import-job.ts';

/**
 * Shared by the tests: one of them checks that a conversion gets this very object.
 */
const SETTINGS: ImportSettings = { ...DEFAULT_SETTINGS, metadataTemplates: [], metadataFormat: 'artist-title' };

let trial: LibraryTrial;
let published: ImportJobProgress[];
let whenPublished: (progress: ImportJobProgress) => void;

beforeEach(() => {
  trial = libraryTrial();
  published = [];
  whenPublished = () => {};
});
afterEach(() => trial.close());

function importJob(conversion: ImportConversion | null = null): ImportJob {
  return new ImportJob({
    ...importLibrary(trial.running),
    publish(progress) {
      published.push(progress);
      // Looked up at each call, so a test may set it after its job was made.
      whenPublished(progress);
    },
    conversion,
  });
}

function inFolder(...names: readonly string[]): string {
  return join(trial.folder, ...names);
}

function resultsOf(job: ImportJob): Readonly<Record<string, Partial<ImportResultRow>>> {
  // A job gives at most 100 rows at a time. Two rows of the same name would leave just the later
  // one in the record.
  const { items } = job.page(job.snapshot()?.jobId ?? '', 0, 100);
  return Object.fromEntries(
    items.map(({ name, outcome, message }) => [name, { outcome, ...(message && { message }) }]),
  );
}

function sparseFile(path: string, bytes: number): string {
  writeFileSync(path, '');
  truncateSync(path, bytes);
  return path;
}

/** A busy computer takes longer for ffprobe than an import waits. */
function stopTimers(): void {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

test('a folder with all that lies below it comes into the library and is there after a restart', async () => {
  stopTimers();
  mkdirSync(inFolder('Songs', 'deep', 'deeper'), { recursive: true });
  makeVideo(inFolder('Songs', 'Ann - One.mp4'), 'red', { date: '2001-02-03' });
  makeVideo(inFolder('Songs', 'deep', 'Bob - Two.MP4'), 'green');
  makeVideo(inFolder('Songs', 'deep', 'deeper', 'Cid - Three.mp4'), 'blue');
  // The same content under another name, which makes for the one duplicate.
  copyFileSync(inFolder('Songs', 'Ann - One.mp4'), inFolder('Songs', 'deep', 'Ann - One again.mp4'));
  writeFileSync(inFolder('Songs', 'Empty.mp4'), '');
  writeFileSync(inFolder('Songs', 'notes.txt'), 'text');
  writeFileSync(inFolder('Songs', '._Ann - One.mp4'), 'what a Mac notes of it');
  // Followed, this link would lead round in a circle. It is neither followed nor counted as
  // unsupported.
  symlinkSync(inFolder('Songs'), inFolder('Songs', 'deep', 'loop'));
  // A folder where a download is still being put together: its video must not come in.
  const arriving = mkdtempSync(inFolder('Songs', 'deep', STAGING));
  makeVideo(join(arriving, 'video.f137.mp4'), 'yellow');

  const job = importJob();
  expect(job.start('folder', [inFolder('Songs')], SETTINGS)).toMatchObject({ phase: 'scanning', discovered: 0 });
  // The first import hasn't been awaited, so it is still active and the second is refused.
  expect(() => job.start('folder', [inFolder('Songs')], SETTINGS)).toThrow('An import is already in progress.');
  await job.wait();
  // Five discovered: One, its copy, Two, Three and Empty. Three folders: Songs, deep and deeper.
  // Two skipped: notes.txt and the Mac note; the link and the staging folder appear in no count.
  expect(job.snapshot()).toMatchObject({
    phase: 'completed',
    discovered: 5,
    processed: 5,
    imported: 3,
    duplicates: 1,
    failed: 1,
    directoriesScanned: 3,
    skippedUnsupported: 2,
    current: null,
  });
  expect(resultsOf(job)).toMatchObject({
    [join('Songs', 'Empty.mp4')]: { outcome: 'failed', message: 'The file is empty and cannot be imported.' },
    [join('Songs', 'deep', 'deeper', 'Cid - Three.mp4')]: { outcome: 'imported' },
  });

  // What is there after this was stored and not just held in memory.
  trial.restart();
  const songs = trial.state.versions.map(({ artist, title, releaseDate }) => [artist, title, releaseDate]);
  expect(songs.toSorted()).toEqual([
    ['Ann', expect.stringMatching(/^One/), '2001-02-03'],
    ['Bob', 'Two', undefined],
    ['Cid', 'Three', undefined],
  ]);
  const { imported } = trial.running.store.collections.snapshot();
  const ofFolder = imported.playlists.find(({ name }) => name === 'Songs');
  expect(imported.items.filter(({ playlistId }) => playlistId === ofFolder?.id)).toHaveLength(3);
  expect(trial.faults).toEqual([]);
});

test('a folder that was moved gives known songs their new places, and nothing else changes', async () => {
  mkdirSync(inFolder('Songs'));
  // Plain text will do: a song is known by the hash of its content, which here is its own name.
  for (const name of ['Ann - One', 'Bob - Two']) writeFileSync(inFolder('Songs', `${name}.mp4`), name);
  const job = importJob();
  const importFolder = async (name: string) => {
    job.start('folder', [inFolder(name)], SETTINGS);
    await job.wait();
    return job.snapshot();
  };
  const pathsNow = () => trial.state.versions.map(({ id }) => trial.running.store.media(id)?.path).toSorted();
  await importFolder('Songs');
  const before = trial.state;

  renameSync(inFolder('Songs'), inFolder('Moved'));
  // The content is known and its old file is gone, so both songs take the new path, yet count as
  // duplicates.
  expect(await importFolder('Moved')).toMatchObject({ imported: 0, duplicates: 2 });
  const moved = ['Ann - One.mp4', 'Bob - Two.mp4'].map((name) => inFolder('Moved', name));
  expect(pathsNow()).toEqual(moved);
  // A copy takes no song away from its file.
  cpSync(inFolder('Moved'), inFolder('Copies'), { recursive: true });
  expect(await importFolder('Copies')).toMatchObject({ imported: 0, duplicates: 2 });
  expect(pathsNow()).toEqual(moved);
  // The very same object: neither import made a new state.
  expect(trial.state).toBe(before);
});

test('cancelling in the middle of a very large file keeps the songs before it', async () => {
  makeVideo(inFolder('Ann - One.mp4'), 'red');
  const huge = sparseFile(inFolder('Huge.mp4'), 500 * 1024 ** 3);
  const job = importJob();
  const reading = Promise.withResolvers<void>();
  whenPublished = ({ current }) => {
    // With bytes read, the cancellation surely falls into the hashing of this file.
    if (current?.name === 'Huge.mp4' && current.bytesRead > 0) reading.resolve();
  };
  const { jobId } = job.start('files', [inFolder('Ann - One.mp4'), huge, inFolder('Never.mp4')], SETTINGS);
  await reading.promise;
  const cancelledAt = performance.now();
  expect(job.cancel('another')).toBe(false);
  expect(job.cancel(jobId)).toBe(true);
  expect(job.snapshot()?.phase).toBe('cancelling');
  await job.wait();
  expect(performance.now() - cancelledAt).toBeLessThan(10_000);
  // Never.mp4 isn't among the discovered: a candidate is looked for only when the one before is
  // done.
  expect(job.snapshot()).toMatchObject({ phase: 'cancelled', imported: 1, cancelled: 1, discovered: 2 });
  expect(job.cancel(jobId)).toBe(false);
  expect(resultsOf(job)['Huge.mp4']?.message).toBe('Import was cancelled before this file was committed.');
  trial.restart();
  expect(trial.state.versions.map(({ title }) => title)).toEqual(['One']);
});

test('cancelling does not wait for an ffprobe that hangs', async () => {
  stopTimers();
  const asked = inFolder('asked');
  // Whatever becomes of the test, it ends with the folder.
  const hang = `echo > '${asked}'; while [ -e '${asked}' ]; do sleep 0.1; done`;
  // An ffprobe that hangs: it shows by a file that it was called, then runs on for as long as that
  // file exists.
  writeFileSync(inFolder('ffprobe'), `#!/bin/sh\n${hang}\n`, { mode: 0o755 });
  // The folder comes first, so its ffprobe is found before an installed one.
  vi.stubEnv('PATH', `${trial.folder}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  makeVideo(inFolder('Ann - One.mp4'), 'red', { date: '2001-02-03' });
  const huge = sparseFile(inFolder('Huge.mp4'), 500 * 1024 ** 3);
  const job = importJob();
  const { jobId } = job.start('files', [inFolder('Ann - One.mp4'), huge], SETTINGS);
  // Else a poll moves the stopped timers on, and ffprobe is given up by itself.
  const unmoved = { interval: 0 };
  await expect.poll(() => existsSync(asked), unmoved).toBe(true);
  job.cancel(jobId);
  // The stopped clock moves on by hand here, and the import must give up on ffprobe within these
  // two seconds.
  vi.advanceTimersByTime(2000);
  await expect.poll(() => job.snapshot(), unmoved).toMatchObject({ phase: 'cancelled', imported: 1, cancelled: 1 });
});

test.runIf(process.platform === 'linux')('a name that is no Unicode is told as the reason', async () => {
  // Latin-1 writes ü as the one byte FC, which is no valid UTF-8, so Node reads the name back with
  // U+FFFD in its place.
  const latin = (name: string) => Buffer.concat([Buffer.from(`${trial.folder}/Songs/`), Buffer.from(name, 'latin1')]);
  mkdirSync(latin('Müller'), { recursive: true });
  writeFileSync(latin('Café.mp4'), 'one');
  // This name really contains the sign, so its path leads to a file and it is imported.
  writeFileSync(inFolder('Songs', 'Two \uFFFD.mp4'), 'two');
  const job = importJob();
  job.start('folder', [inFolder('Songs')], SETTINGS);
  await job.wait();
  const message = 'The name contains characters that cannot be read. Rename it and try again.';
  expect(resultsOf(job)).toEqual({
    'Songs/M\uFFFDller': { outcome: 'failed', message },
    'Songs/Caf\uFFFD.mp4': { outcome: 'failed', message },
    'Songs/Two \uFFFD.mp4': { outcome: 'imported' },
  });
});

test('a file that keeps growing is tried three times; one that settles is imported', async () => {
  // Large enough that there is time to write to them meanwhile.
  const growing = sparseFile(inFolder('Growing.mp4'), 96 * 1024 ** 2);
  const settling = sparseFile(inFolder('Settling.mp4'), 90 * 1024 ** 2);
  whenPublished = ({ current }) => {
    // Without a total this is no report from the hashing, so nothing is written yet.
    if (!current?.bytesTotal) return;
    // Grows at each report and so in each try; the other file grows only while `retry` is unset,
    // which is the first try.
    if (current.name === 'Growing.mp4') appendFileSync(growing, 'more');
    else if (current.retry === undefined) appendFileSync(settling, 'the end');
  };
  const job = importJob();
  job.start('files', [growing, settling], SETTINGS);
  await job.wait();
  expect(resultsOf(job)).toEqual({
    'Growing.mp4': {
      outcome: 'failed',
      message: 'The file changed while being imported. Wait for sync to finish and retry.',
    },
    'Settling.mp4': { outcome: 'imported' },
  });
  // A new try is announced with a total of 0, and later reports of that try have a total, so each
  // counts once: 1 and 2 for Growing, 1 for Settling.
  const retries = published.map(({ current }) => current && current.bytesTotal === 0 && current.retry);
  expect(retries.filter(Boolean)).toEqual([1, 2, 1]);
});

test('a song that can not be saved fails alone; a full disk fails those that were to be saved', async () => {
  writeFileSync(inFolder(' .mp4'), 'without a title');
  writeFileSync(inFolder('One.mp4'), 'one');
  const job = importJob();
  job.start('files', [inFolder(' .mp4'), inFolder('One.mp4')], SETTINGS);
  await job.wait();
  const message = 'The song could not be saved. Check available space and try again.';
  expect(resultsOf(job)).toEqual({ ' .mp4': { outcome: 'failed', message }, 'One.mp4': { outcome: 'imported' } });

  writeFileSync(inFolder('Two.mp4'), 'two');
  const { revision } = trial.state;
  // From here on each save fails as with a full disk, and the library must stay at its revision.
  trial.running.store.saveImportedMedia = () => {
    throw new Error('database or disk is full');
  };
  job.start('files', [inFolder('Two.mp4')], SETTINGS);
  await job.wait();
  expect(resultsOf(job)).toEqual({ 'Two.mp4': { outcome: 'failed', message } });
  expect(trial.state.revision).toBe(revision);
  expect(trial.faults).toHaveLength(1);
});

test('a pair of lyrics and audio is converted once, and only where conversion exists', async () => {
  const names = ['A.cdg', 'a.mp3', 'B.mp3', 'C.zip', 'd.txt', 'A.cdg'];
  const converted: string[] = [];
  const conversion: ImportConversion = {
    selectedExtensions: ['cdg', 'lrc', 'zip', 'mp3'],
    async convert({ path }) {
      converted.push(basename(path));
      return { outcome: 'imported', needsReview: false };
    },
  };
  const paths = names.map((name) => inFolder(name));
  const job = importJob(conversion);
  job.start('files', paths, SETTINGS);
  await job.wait();
  // A.cdg was chosen twice and counts once; a.mp3 has its lyrics beside it, as case doesn't matter
  // in the names, and is left to them. B.mp3 has none and goes in by itself.
  expect(converted).toEqual(['A.cdg', 'B.mp3', 'C.zip']);
  expect(resultsOf(job)['d.txt']?.message).toBe('Choose a supported video or karaoke lyric file.');

  const plain = importJob();
  plain.start('files', paths.slice(0, 1), SETTINGS);
  await plain.wait();
  expect(resultsOf(plain)).toEqual({ 'A.cdg': { outcome: 'failed', message: 'Choose an MP4 video file.' } });
});

test('videos before a pair are in the library before its conversion begins', async () => {
  makeVideo(inFolder('a.mp4'), 'red');
  const conversion: ImportConversion = {
    selectedExtensions: ['cdg'],
    async convert({ settings }) {
      // A check that fails in here becomes a failed row and not a failed test; the counts at the
      // end would show it.
      expect(trial.state.versions).toMatchObject([{ title: 'a' }]);
      expect(settings).toBe(SETTINGS);
      return { outcome: 'duplicate', needsReview: false };
    },
  };
  const job = importJob(conversion);
  job.start('files', [inFolder('a.mp4'), inFolder('b.cdg')], SETTINGS);
  await job.wait();
  expect(job.snapshot()).toMatchObject({ imported: 1, duplicates: 1 });
});

test.each(['folder', 'files'] as const)('no video waits for a conversion: %s', async (kind) => {
  const pairs = ['a.cdg', 'b.cdg', 'c.cdg'].map((name) => inFolder('Songs', name));
  // Lies deeper than the pairs or is chosen after them, so it is found last and must still come in
  // first.
  const video = inFolder('Songs', 'deep', 'Video.mp4');
  mkdirSync(inFolder('Songs', 'deep'), { recursive: true });
  for (const path of [...pairs, video]) writeFileSync(path, path);
  const songs: (readonly string[])[] = [];
  const conversion: ImportConversion = {
    selectedExtensions: ['cdg'],
    async convert(_, signal) {
      songs.push(trial.state.versions.map(({ title }) => title));
      // Cancels inside the second conversion, with the third not begun.
      if (songs.length === 2) job.cancel(job.snapshot()?.jobId ?? '');
      signal.throwIfAborted();
      return { outcome: 'imported', needsReview: false };
    },
  };
  const job = importJob(conversion);
  job.start(kind, kind === 'folder' ? [inFolder('Songs')] : [...pairs, video], SETTINGS);
  await job.wait();
  expect(songs).toEqual([['Video'], ['Video']]);
  // Imported are the video and the first pair; cancelled are the second, which was under way, and
  // the third, which never began.
  expect(job.snapshot()).toMatchObject({ phase: 'cancelled', discovered: 4, processed: 4, imported: 2, cancelled: 2 });
});

test('results are read page by page', async () => {
  const job = importJob();
  // None of these files exists: their extension is refused before anything is read.
  const names = Array.from({ length: 30 }, (_, index) => `${index}.txt`);
  const { jobId } = job.start(
    'files',
    names.map((name) => inFolder(name)),
    SETTINGS,
  );
  await job.wait();
  expect(job.page(jobId, 25, 25)).toMatchObject({ items: { length: 5 }, offset: 25, nextOffset: null, total: 30 });
  expect(job.page(jobId, 0, 25)).toMatchObject({ items: { length: 25 }, nextOffset: 25 });
  expect(job.page(jobId, 40, 25)).toEqual({ items: [], offset: 40, nextOffset: null, total: 30 });
  // In turn: another job, an offset below 0, a limit of 0, a limit above 100, and an offset that
  // is no whole number.
  const invalid: readonly (readonly [string, number, number])[] = [
    ['other', 0, 25],
    [jobId, -1, 25],
    [jobId, 0, 0],
    [jobId, 0, 101],
    [jobId, 0.5, 25],
  ];
  for (const request of invalid) expect(() => job.page(...request)).toThrow('Invalid import results request.');
});
