/*
 * Runs imports of lyric pairs from start to end on a trial library, with real files and real
 * ffmpeg. Each test gets a fresh trial, register of running work and importer. Choosing a file
 * answers as soon as the import has started, so the tests wait until the register no longer has
 * 'import' and then compare the status with what lies in cdg-library. Imports of whole folders
 * take the importer's conversion instead and are waited for through their job.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { LyricPairImportProgress } from '../../../bridges/lyric-pairs.ts';
import { DEFAULT_SETTINGS } from '../../../domain/settings/default-settings.ts';
import { UnderWay } from '../../under-way.ts';
import { createLibraryImports } from '../import/library-imports.ts';
import { type LibraryTrial, libraryTrial } from '../library-running.fixture.ts';
import { makeVideo } from '../video.fixture.ts';
import { LyricPairImport } from './lyric-pair-import.ts';
import { cdgDisc, writeTone, zipOf } from './pairs.fixture.ts';

// A busy computer would hold up the tests for minutes.
vi.mock(import('../../../machine/process-groups.ts'), async (original) => ({
  ...(await original()),
  lowerPriority() {},
}));

/**
 * Real conversions take far longer than the one second vi.waitUntil waits by default.
 */
const PATIENCE = { timeout: 100_000, interval: 50 };

/**
 * A red screen with a white box. The two colour packets and the fill take packets 0 to 2; the box
 * starts at 0.2 × 300 = packet 60 and takes 10 × 2 = 20 packets, one for each tile.
 */
const WORDS = cdgDisc(1, [
  {
    at: 0,
    colours: [
      [15, 0, 0],
      [15, 15, 15],
    ],
  },
  { at: 0, fill: 0 },
  { at: 0.2, colour: 1, column: 20, row: 8, columns: 10, rows: 2 },
]);

let trial: LibraryTrial;
let underWay: UnderWay;
let imports: LyricPairImport;

beforeEach(() => {
  trial = libraryTrial();
  // Without a backdrop its path is null, so no video has to lie in the trial's folder.
  trial.settings = { ...DEFAULT_SETTINGS, lyricBackdrop: 'none' };
  underWay = new UnderWay();
  imports = new LyricPairImport(trial.running, underWay);
  mkdirSync(songs());
  mkdirSync(join(trial.folder, 'cdg-library'));
});
afterEach(async () => {
  // Aborts a running import and waits for its end, so that nothing still writes when the trial
  // closes.
  await imports.shutdown();
  trial.close();
});

const songs = (...names: readonly string[]) => join(trial.folder, 'Songs', ...names);
/**
 * Lists folders as well as files: one finished video counts as three entries, its folder,
 * sources.json and track.mp4.
 */
const tracks = () => readdirSync(join(trial.folder, 'cdg-library'), { recursive: true }).sort();

async function importFile(path: string): Promise<LyricPairImportProgress | null> {
  trial.choose = () => [path];
  await imports.choose();
  // The importer sets its final status before it gives 'import' back, so the status read after
  // this is the last one.
  await vi.waitUntil(() => !underWay.has('import'), PATIENCE);
  return imports.status();
}

test('a pair becomes a song once, named after its file, and its sources stay as they are', async () => {
  writeTone(songs('Ann - One.mp3'), 0.5);
  writeFileSync(songs('Ann - One.cdg'), WORDS);
  trial.choose = () => [songs('Ann - One.cdg')];
  const started = await imports.choose();
  expect(started).toMatchObject({ phase: 'preparing', name: 'Ann - One.cdg', seconds: 0, message: '' });
  // 'import' is taken before the file dialog opens and held until the job ends, so a second choice
  // is refused meanwhile.
  await expect(imports.choose()).rejects.toThrow('Finish the current import first.');
  await vi.waitUntil(() => !underWay.has('import'), PATIENCE);
  expect(imports.status()).toMatchObject({
    id: started?.id,
    phase: 'completed',
    outcome: 'imported',
    message: 'Imported into Song Library. Sources were left unchanged.',
  });
  trial.restart();
  const [song] = trial.state.versions;
  expect(song).toMatchObject({ title: 'One', artist: 'Ann' });
  const media = trial.running.store.media(song?.id ?? '');
  expect(tracks()).toEqual([
    expect.stringMatching(/^track-\w{6}$/),
    expect.stringMatching(/sources\.json$/),
    expect.stringMatching(/track\.mp4$/),
  ]);
  expect(existsSync(media?.path ?? '')).toBe(true);
  expect(trial.running.store.mediaSourcePath(song?.id ?? '')).toBe(songs('Ann - One.cdg'));

  // A ZIP with the same content, in a later run, on a computer without ffmpeg: there is nothing to convert.
  const content = (name: string) => ({ name, content: execFileSync('cat', [songs(name)]) });
  writeFileSync(songs('again.zip'), zipOf([content('Ann - One.mp3'), content('Ann - One.cdg')]));
  // Emptied only now, because content() still needs to find cat.
  vi.stubEnv('PATH', '');
  // A new importer has no videos in memory and must find the earlier one through its sources.json.
  imports = new LyricPairImport(trial.running, underWay);
  expect(await importFile(songs('again.zip'))).toMatchObject({
    outcome: 'duplicate',
    message: 'Already in the library.',
  });
  expect(tracks()).toHaveLength(3);
  // Another backdrop makes another video.
  trial.settings = DEFAULT_SETTINGS;
  mkdirSync(join(trial.folder, 'backdrops'));
  // One byte is enough, as the check only wants a file that opens and isn't empty. Its hash takes
  // the place of null in the key, so no earlier video matches and ffmpeg is needed.
  writeFileSync(join(trial.folder, 'backdrops/qmr-karaoke-v3.mp4'), 'x');
  expect(await importFile(songs('Ann - One.cdg'))).toMatchObject({
    phase: 'failed',
    message: expect.stringContaining('FFmpeg was not found.'),
  });
  vi.unstubAllEnvs();
  // The failed import has left no folder behind.
  expect(tracks()).toHaveLength(3);
});

// The two files mark two moments: the pair being copied, and its video being made.
test.each(['lyrics.lrc', 'converting.mp4'])(
  'cancelled as soon as there is a %s, nothing stays for a second',
  async (file) => {
    // Ten minutes of sound keep the conversion busy long enough to be cancelled halfway.
    writeTone(songs('long.mp3'), 600);
    writeFileSync(songs('long.lrc'), '[00:00]Hey');
    trial.choose = () => [songs('long.lrc')];
    const started = await imports.choose();
    await vi.waitUntil(() => tracks().some((name) => String(name).endsWith(file)), { ...PATIENCE, interval: 1 });
    expect(imports.cancel('another')).toBe(false);
    expect(imports.cancel(started?.id ?? '')).toBe(true);
    await vi.waitUntil(() => !underWay.has('import'), { timeout: 5000, interval: 10 });
    expect(imports.status()).toMatchObject({ phase: 'cancelled', message: 'Import cancelled.' });
    expect(tracks()).toEqual([]);
    // Once the import has ended there is nothing to abort, even under the right id.
    expect(imports.cancel(started?.id ?? '')).toBe(false);
  },
);

test('what a killed run has left goes at the next start, but no finished video', async () => {
  const library = join(trial.folder, 'cdg-library');
  // One folder of each kind: without a video it goes entirely, with one it loses only the copied
  // audio, and a name that doesn't fit the track pattern is left alone.
  for (const file of ['track-aaaaaa/audio.mp3', 'track-bbbbbb/audio.mp3', 'track-bbbbbb/track.mp4', 'mine/audio.mp3']) {
    mkdirSync(join(library, file, '..'), { recursive: true });
    writeFileSync(join(library, file), '');
  }
  imports.removeUnfinished();
  // The removal runs in the background. Of seven entries, track-aaaaaa and its file go, then the
  // audio in track-bbbbbb, which leaves four.
  await vi.waitUntil(() => tracks().length === 4, PATIENCE);
  expect(tracks()).toEqual(['mine', 'mine/audio.mp3', 'track-bbbbbb', 'track-bbbbbb/track.mp4']);
});

test('a folder of many kinds comes in together, and again only as duplicates', async () => {
  makeVideo(songs('Ann - Video.mp4'), 'red');
  writeTone(songs('Bob - Disc.mp3'), 0.3);
  writeFileSync(songs('Bob - Disc.cdg'), WORDS);
  // Another pitch makes other audio, so no song can pass for a duplicate of another.
  writeTone(songs('Cid - Lines.flac'), 0.3, 300);
  writeFileSync(songs('Cid - Lines.lrc'), '[00:00]Hey');
  writeTone(songs('loose.mp3'), 0.3, 200);
  writeFileSync(songs('broken.zip'), 'x');
  const { importFiles, job } = createLibraryImports(trial.running, underWay, imports.conversion);
  trial.choose = () => [songs()];
  const importFolder = async () => {
    await importFiles('folder');
    await job.wait();
    return job.snapshot();
  };
  // Seven files: the video, the CDG and the LRC become songs, the broken ZIP fails, and the three
  // audio files are skipped, two of them being used through their lyrics.
  expect(await importFolder()).toMatchObject({ phase: 'completed', imported: 3, failed: 1, skippedUnsupported: 3 });
  expect(trial.state.versions.map(({ artist }) => artist).sort()).toEqual(['Ann', 'Bob', 'Cid']);
  // A conversion for a folder reports nothing here; the job alone shows its progress.
  expect(imports.status()).toBeNull();

  // Without ffmpeg, pairs can only count as duplicates if their videos are found again and not
  // made anew.
  vi.stubEnv('PATH', '');
  expect(await importFolder()).toMatchObject({ duplicates: 3, imported: 0, failed: 1 });
  vi.unstubAllEnvs();

  // The video of a pair is gone with the old computer: the song plays the one that is made now.
  const library = join(trial.folder, 'cdg-library');
  for (const track of readdirSync(library)) rmSync(join(library, track), { recursive: true });
  imports = new LyricPairImport(trial.running, underWay);
  expect(await importFolder()).toMatchObject({ duplicates: 3, imported: 0, failed: 1 });
  const files = trial.state.versions.map(({ id }) => trial.running.store.media(id)?.path ?? '');
  // A song without media gives an empty path, which doesn't exist either and would be listed here.
  expect(files.filter((path) => !existsSync(path))).toEqual([]);

  // Otherwise its failure would add a message of its own to those about the backdrop.
  rmSync(songs('broken.zip'));
  trial.settings = { ...trial.settings, lyricBackdrop: 'custom', lyricBackdropFile: songs('gone.mp4') };
  await importFolder();
  const messages = job.page(job.snapshot()?.jobId ?? '', 0, 9).items.flatMap(({ message }) => message ?? []);
  // Two messages for two pairs: the plain video needs no backdrop.
  expect(messages).toEqual(Array(2).fill(expect.stringContaining('The lyric backdrop video cannot be read.')));
});

test('on another computer the video of a pair finds its song again, but is no song of its own', async () => {
  for (const [name, pitch] of [
    ['Ann - One', 300],
    ['Bob - Two', 400],
  ] as const) {
    writeTone(songs(`${name}.flac`), 0.3, pitch);
    writeFileSync(songs(`${name}.lrc`), '[00:00]Hey');
  }
  await importFile(songs('Ann - One.lrc'));
  // Taken between the two imports, so the other library will know Ann's song but not Bob's, while
  // the folder moved later holds both videos.
  const session = trial.state;
  const [known] = session.versions;
  const media = trial.running.store.media(known?.id ?? '');
  await importFile(songs('Bob - Two.lrc'));

  const other = libraryTrial();
  // afterEach closes only the first trial.
  onTestFinished(() => other.close());
  // The session was saved before the second song came.
  other.running.store.save(session, media ? [media] : []);
  other.restart();
  // Under another name the folder is no longer the library's own, so its videos are met like any
  // other files. The sources.json beside each one moves along.
  renameSync(join(trial.folder, 'cdg-library'), join(other.folder, 'Copied'));
  const { importFiles, job } = createLibraryImports(other.running, underWay, imports.conversion);
  other.choose = () => [join(other.folder, 'Copied')];
  await importFiles('folder');
  await job.wait();
  // Ann's video is the duplicate. Bob's matches no known song, and the note beside it tells that
  // it was made from a pair, so it fails instead of becoming a song.
  expect(job.snapshot()).toMatchObject({ duplicates: 1, failed: 1, imported: 0 });
  expect(job.page(job.snapshot()?.jobId ?? '', 0, 9).items).toContainEqual(
    expect.objectContaining({ message: expect.stringContaining('made from CD+G or LRC files') }),
  );
  expect(other.state.versions).toEqual([known]);
  // The known song now plays the video from where it was found.
  expect(other.running.store.media(known?.id ?? '')?.path).toContain(join(other.folder, 'Copied'));
});
