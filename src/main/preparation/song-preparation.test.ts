/*
 * Runs the real song preparation inside a trial show, with two fake suppliers in place of the
 * services that bring songs. The fakes read the variables below at each call, so a test steers
 * them by assigning `progress`, `authorise`, `idle` or `signOut` halfway through. A changed
 * variable tells nobody by itself: something must publish, be it a change of the show, `arrived`,
 * `progressed` or a direct `publish`, before `coming` and `missingSongs` follow. `beforeEach`
 * builds everything anew, so no state passes from one test to the next.
 */
import { createHash } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { canMakeDriveHang, hangingDrive } from '../../../test/fixtures/hanging-drive.ts';
import type { SongProgress } from '../../bridges/preparation.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import { Refusal } from '../../shared/refusal.ts';
import { SONG_CONTENT, type SongTrial, songTrial } from '../playback/song.fixture.ts';
import { createSongPreparation } from './song-preparation.ts';
import type { PlayingRight, SongSupplier } from './song-supplier.ts';
import { UNCONNECTED } from './unconnected-songs.fixture.ts';

/**
 * Its supplier needs no right, so the song may play with a null one. That of `KIT` needs one, and
 * the song may play only while the right's signal isn't aborted.
 */
const VIDEO: StreamingSource = { provider: 'youtube', videoId: 'umbrellas17' };
const KIT: StreamingSource = { provider: 'karafun', catalog: 'catalog', songId: '1' };
const SENTENCE = 'Preparing the video. Press Play when it’s ready.';

let trial: SongTrial;
/** What the supplier was asked to bring. */
let wished: string[];
let followed: readonly string[];
/**
 * Its signal is the `ended` of each right that the default `authorise` hands out: aborting it ends
 * the right, and a new controller makes the next right a good one.
 */
let signOut: AbortController;
/**
 * What both suppliers say of whichever song is asked for. Its `failure` doubles as their obstacle,
 * so setting one also blocks songs whose file is here.
 */
let progress: SongProgress;
let authorise: () => Promise<PlayingRight | null>;
/**
 * Holds back whoever waits for a supplier to be idle. Once resolved it stays so, and a test that
 * needs another wait must assign a new one.
 */
let idle: PromiseWithResolvers<void>;

beforeEach(() => {
  trial = songTrial();
  wished = [];
  followed = [];
  signOut = new AbortController();
  progress = { phase: 'waiting', received: 0, total: null, failure: null };
  authorise = async () => ({ ended: signOut.signal });
  idle = Promise.withResolvers();
  const supplier = (needsRight: boolean): SongSupplier => ({
    needsRight,
    obstacle: () => progress.failure,
    delay: () => null,
    prepare({ id }) {
      wished.push(id);
      return SENTENCE;
    },
    idle: () => idle.promise,
    authorise: () => (needsRight ? authorise() : Promise.resolve(null)),
    progress: () => progress,
    follow(versionIds) {
      // `followQueue` calls each supplier with its own songs only. Without this check the list of
      // the other supplier, mostly empty, could replace the one that the tests look at.
      if (!needsRight) followed = versionIds;
    },
  });
  const { running, services } = trial;
  services.preparation = createSongPreparation(running, services, {
    ...UNCONNECTED,
    youtube: supplier(false),
    karafun: supplier(true),
  });
});
afterEach(() => trial.close());

const addSong = (id: string, source: StreamingSource) =>
  trial.perform({ type: 'addVersion', version: { id, title: id, artist: '', rating: 'clean', source } });

const songOf = (id: string) => {
  const song = byId.find(trial.running.state.versions, id);
  if (!song) throw new Error('There is no such song.');
  return song;
};

/** As a supplier does it: the file first, then its row. */
const bring = (id: string) => {
  // The content is the id itself, so the saved fingerprint is the hash of the id. The row must be
  // saved before `arrived`, which publishes at once and finds the song by its row.
  const path = join(trial.running.profileFolder, `${id}.mp4`);
  writeFileSync(path, id);
  const fingerprint = createHash('sha256').update(id).digest('hex');
  trial.running.store.save(trial.running.state, [{ id, path, fingerprint }], null);
  trial.services.preparation.arrived(id);
  return path;
};

/**
 * The request gets the id of its song, so tests can name either by the same word.
 */
const stage = (versionId: string) =>
  trial.perform(
    { type: 'release' },
    { type: 'request', requestId: versionId, singerId: 's1', versionId },
    { type: 'stage', requestId: versionId },
  );

test('Play brings a song that isn’t here, and plays it once it is', async () => {
  const { services } = trial;
  addSong('video', VIDEO);
  stage('video');
  expect(followed).toEqual(['video']);
  expect(services.preparation.coming).toEqual({ video: progress });
  expect(await services.playbackStart.start()).toEqual({ ok: false, error: SENTENCE, preparing: true });
  expect(wished).toEqual(['video']);

  const path = bring('video');
  expect(services.preparation.coming).toEqual({});
  // File and row both stay where they are. The path alone is marked as leaving, which is enough
  // for the song to count as away until `back` is called.
  const back = services.preparation.leaves(path);
  expect(services.preparation.isHere('video')).toBe(false);
  back();
  expect(await services.playbackStart.start()).toEqual({ ok: true });
});

test.each<[string, () => unknown]>([
  ['its file is another one', () => bring('kit')],
  ['its service or account is another one', () => trial.services.preparation.forgive('karafun')],
  ['the host tries again', () => trial.services.preparation.prepare(songOf('kit'))],
  ['ten minutes have passed', () => vi.advanceTimersByTime(60_000)],
])('a song whose start was refused is passed over on all screens, until %s', (_, happens) => {
  // Only these two are faked, so the clock behind `performance.now` runs on as usual. The
  // refusal's end hangs on a `setTimeout`, which the test can therefore move by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { preparation } = trial.services;
  addSong('kit', KIT);
  addSong('other', KIT);
  bring('kit');
  stage('kit');
  // A refusal is kept only for a song with a row and a file, so `kit` had to be brought first. The
  // arrival of `other` then shows that another song's file doesn't lift it.
  preparation.startRefused('kit', new Refusal('Not this one.'));
  bring('other');
  // The refusal lasts 600,000 ms. These 540,000 leave it standing, and the 60,000 of the last case
  // complete it.
  vi.advanceTimersByTime(9 * 60_000);
  expect([preparation.hindrance('kit'), preparation.missingSongs]).toEqual(['Not this one.', new Set(['kit'])]);
  happens();
  expect([preparation.hindrance('kit'), preparation.missingSongs]).toEqual([null, new Set()]);
});

test('a refused file that is put right in place may start at once', async () => {
  const { preparation } = trial.services;
  writeFileSync(trial.file, 'a tune');
  expect(await trial.services.playbackStart.start()).toMatchObject({ ok: false });
  expect(preparation.missingSongs).toEqual(new Set(['v1']));
  writeFileSync(trial.file, SONG_CONTENT);
  // The watch on the refused file notices the new content in its own time, so this has to poll.
  await expect.poll(() => preparation.missingSongs).toEqual(new Set());
  expect(preparation.hindrance('v1')).toBeNull();
});

test('a refused song that the host plays by hand can be sung by others who wait for it, too', async () => {
  const { preparation, transportActions } = trial.services;
  preparation.startRefused('v1', new Refusal('Not this one.'));
  expect(preparation.missingSongs).toEqual(new Set(['v1']));
  // The song's request becomes the active one, and `findComing` forgives the active song before it
  // looks at the requests that wait. In the other order they would still be passed over once more.
  expect(await transportActions.playSongNow('v1')).toEqual({ ok: true });
  expect(preparation.missingSongs).toEqual(new Set());
});

test('a file that was away when its song was to start can be played as soon as it is back', () => {
  const { preparation } = trial.services;
  rmSync(trial.file);
  // The file is away at this moment, so `startRefused` returns without keeping anything. Otherwise
  // the song would stay blocked after its file is back.
  preparation.startRefused('v1', new Refusal('The source file is unavailable.'));
  writeFileSync(trial.file, SONG_CONTENT);
  expect(preparation.hindrance('v1')).toBeNull();
});

test('a song of an account falls silent when its right ends, and waits for the next one', async () => {
  const { running, services } = trial;
  addSong('kit', KIT);
  bring('kit');
  stage('kit');
  expect(await services.playbackStart.start()).toEqual({ ok: true });
  const song = running.state.versions.at(-1);
  if (!song) throw new Error('There is no song.');
  expect(services.songOnDisplay.isAllowed(song)).toBe(true);

  // The reason of the abort is the sentence that the host reads, now and when he tries to resume.
  // Until `signOut` is replaced, `authorise` goes on handing out the ended right.
  signOut.abort(new Refusal('The KaraFun account changed. Sign in and press Play again.'));
  expect(running.state.playback?.status).toBe('paused');
  expect(trial.told.at(-1)?.values[0]).toBe('The KaraFun account changed. Sign in and press Play again.');
  expect(services.songOnDisplay.isAllowed(song)).toBe(false);
  expect(await services.playbackStart.resume()).toEqual({
    ok: false,
    error: 'The KaraFun account changed. Sign in and press Play again.',
  });
  signOut = new AbortController();
  expect(await services.playbackStart.resume()).toEqual({ ok: true });
  expect(services.songOnDisplay.isAllowed(song)).toBe(true);
});

test('Stop ends a start that waits for its service', async () => {
  addSong('kit', KIT);
  bring('kit');
  stage('kit');
  // Never settles, so only `cancelPending` can bring the start to its end.
  authorise = () => new Promise(() => {});
  const started = trial.services.playbackStart.start();
  trial.services.playbackStart.cancelPending();
  expect(await started).toEqual({ ok: false, error: 'Playback was cancelled.' });
});

test('a song that is nearly here is waited for by "Play Song Now", unless the show goes on meanwhile', async () => {
  const { services } = trial;
  const { transportActions } = services;
  addSong('video', VIDEO);
  // Not awaited: the singer must be held while this still waits for `idle`.
  const overtaken = transportActions.playSongNow('video');
  trial.perform({ type: 'holdSinger', singerId: 's1' });
  idle.resolve();
  expect(await overtaken).toMatchObject({ ok: true, notice: expect.stringMatching(/^Song saved to the library\./) });

  // `idle` is already resolved here and no file has come, so the wait ends at once and the song
  // counts as failed.
  const failed = await transportActions.playSongNow('video');
  expect(failed).toMatchObject({ ok: false, error: expect.stringMatching(/^This song could not be prepared\./) });

  idle = Promise.withResolvers();
  const played = transportActions.playSongNow('video');
  // Before `idle` resolves, as the file is looked for once the wait is over.
  bring('video');
  idle.resolve();
  expect(await played).toEqual({ ok: true });
});

test('a song that is prepared without a request is told ready once it is, until somebody sings it', () => {
  const { preparation } = trial.services;
  addSong('video', VIDEO);
  const song = trial.running.state.versions.at(-1);
  if (!song) throw new Error('There is no song.');
  expect(preparation.prepare(song)).toBe(SENTENCE);
  // `prepare` notes the song but publishes only when it lifts a refusal, so `coming` would still
  // be empty here.
  preparation.publish();
  expect(preparation.coming).toEqual({ video: progress });
  bring('video');
  expect(preparation.coming).toMatchObject({ video: { phase: 'ready' } });
  // A song with an active request leaves the set of those prepared without one. As its file is
  // here and nothing is in its way, no entry remains.
  stage('video');
  expect(preparation.coming).toEqual({});
});

test('whole queues are told ready or not without a look at the disk', () => {
  const { services } = trial;
  addSong('video', VIDEO);
  const path = bring('video');
  // Nobody is told of this. `isReady` goes by the saved row and by `goneFiles`, so the answer
  // changes only when the latter does.
  rmSync(path);
  expect(services.preparation.isReady('video')).toBe(true);
  services.mediaReview = { ...services.mediaReview, goneFiles: new Set(['video']) };
  expect(services.preparation.isReady('video')).toBe(false);
});

test('a queued song that is here waits for the host when he has left its account', () => {
  const { preparation } = trial.services;
  addSong('kit', KIT);
  bring('kit');
  stage('kit');
  expect(preparation.coming).toEqual({});
  // The failure is an obstacle that the host has to remove, so the saved song is listed after all,
  // and marked as stuck although the supplier didn't say so.
  progress = { phase: 'failed', received: 0, total: null, failure: 'Sign in to KaraFun.' };
  preparation.publish();
  expect(preparation.coming).toEqual({ kit: { ...progress, isStuck: true } });
});

test('who waits for a song that doesn’t come is passed over, and the displays hear of it at once', async () => {
  const { parts, services } = trial;
  addSong('video', VIDEO);
  addSong('saved', { provider: 'youtube', videoId: 'harbour0017' });
  bring('saved');
  for (const id of ['video', 'saved']) trial.perform({ type: 'request', requestId: id, singerId: 's1', versionId: id });
  let shown: ReadonlySet<string> | null = null;
  // Reads the songs at the very moment the displays are told, so it would catch a `publish` that
  // tells them before it has stored the new state.
  parts.publishDisplay = () => {
    shown = services.preparation.missingSongs;
  };
  progress = { phase: 'failed', received: 0, total: null, failure: 'The video is gone.' };
  // Publishes only after 250 ms, so the results of this and the next call are polled for.
  services.preparation.progressed();
  // Also what is here, when it can't start.
  await expect.poll(() => shown).toEqual(new Set(['video', 'saved']));
  progress = { phase: 'downloading', received: 1, total: null, failure: null };
  services.preparation.progressed();
  await expect.poll(() => shown).toEqual(new Set());

  addSong('gone', { provider: 'youtube', videoId: 'harbour0018' });
  progress = { phase: 'failed', received: 0, total: null, failure: 'The video is gone.', isStuck: true };
  trial.perform(
    { type: 'removeRequest', requestId: 'saved' },
    { type: 'request', requestId: 'gone', singerId: 's1', versionId: 'gone' },
  );
  // No polling here: a change of the show must have reached the displays by the time `perform`
  // returns.
  expect(shown).toContain('gone');
});

test.skipIf(!canMakeDriveHang)('a song on a drive that hangs counts as it was, and holds up nobody', async () => {
  using drive = await hangingDrive();
  const { running, services } = trial;
  const { preparation } = services;
  addSong('other', VIDEO);
  const other = bring('other');
  running.store.save(
    running.state,
    [{ id: 'v1', path: join(drive.path, 'song.mp4'), fingerprint: 'f'.repeat(64) }],
    null,
  );
  // The disk gives no answer, so the song counts as it did at the last look: it has a row and
  // isn't among `goneFiles`.
  expect(preparation.isHere('v1')).toBe(true);
  rmSync(other);
  // Its file is really gone, but while the drive hangs this one, too, is judged by the last look.
  // Once the drive has failed, the disk is asked again and both are away.
  expect(preparation.isHere('other')).toBe(true);

  drive.fail();
  await expect.poll(() => preparation.isHere('v1')).toBe(false);
  expect(preparation.isHere('other')).toBe(false);
});

test('a song that comes while all files are looked at is here, though the scan has not seen it', async () => {
  const { mediaReview } = trial.services;
  addSong('video', VIDEO);
  const looked = mediaReview.missing();
  // Comes while the scan is still under way, whose older finding must not outweigh it.
  mediaReview.fileCame('video');
  expect(await looked).toEqual([]);
  expect(mediaReview.goneFiles).toEqual(new Set());
});

test('the suppliers hear of whatever decides on the songs to come', async () => {
  const { running } = trial;
  trial.perform(
    { type: 'addVersion', version: { id: 'video', title: 'Fog', artist: 'Ida', rating: 'clean', source: VIDEO } },
    { type: 'request', requestId: 'r', singerId: 's1', versionId: 'video' },
  );
  expect(followed).toEqual(['video']);
  // The request stays in the show, but its song is no longer allowed and drops out of what the
  // supplier follows. Lifting the ban brings it back without a new request.
  await running.changeSettings(() => ({ artistBlacklist: ['Ida'] }));
  expect(followed).toEqual([]);
  await running.changeSettings(() => ({ artistBlacklist: [] }));
  expect(followed).toEqual(['video']);
});
