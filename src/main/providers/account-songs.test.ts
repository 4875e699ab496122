/*
 * Checks how the songs of one account are asked for, fetched, refused and started, by driving a
 * real AccountSongs against a service whose answers each test writes itself. songsOf builds it
 * alone. preparedBy also puts a real song preparation around it, and then queue adds songs and
 * requests to the show and has the queue followed. Downloads run in the background, so the tests
 * wait for idle() before they look at the outcome. The running trial is shared by the helpers and
 * made anew for each test.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { ServiceError } from '../../machine/ask-service.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { MediaFolders } from '../preparation/media-folders.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { Account } from './account.ts';
import { AccountSongs, type Bringing, type SongService } from './account-songs.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => trial.close());

const source = { provider: 'karafun', catalog: 'catalog', songId: '1' } as const;
const version: LibraryVersion = { id: 'kit', title: 'Fog', artist: '', rating: 'clean', source };
type Service = SongService<'karafun', object>;

/**
 * As it is remembered, #makeFolder asks mediaFolders.subscription for the root, and the scope
 * becomes the name of the folder below it.
 */
const signIn = { ended: new AbortController().signal, mayPlay: true, isRemembered: true, accountScope: 'scope' };
const ACCOUNT: Partial<Account> = { signIn, settled: async () => {}, accountScope: 'scope' };

/**
 * What a test gives in answers replaces the defaults. There is no default for bring or rightTo, so
 * a test that gets that far has to give them.
 */
function songsOf(answers: Partial<Service>, account = ACCOUNT): AccountSongs<'karafun', object> {
  const { running, services } = trial;
  const sentences = { signIn: '', failed: 'Check storage space and retry.' } as Service['sentences'];
  const service = {
    provider: 'karafun',
    isKnown: () => true,
    sentences,
    offerOf: async () => ({}),
    ...answers,
  } as Partial<Service> as Service;
  return new AccountSongs(running, services, account as Account, service);
}

test('only the service has to answer in time: a large recording on a slow disk may take longer', async () => {
  const ended = new AbortController().signal;
  // The right takes 100 ms and the caller's signal times out after 50. authorise passes other
  // aborts on to the reading, but no timeout, so the wait runs to its end.
  const songs = songsOf({ rightTo: ({ signal }) => wait(100, { ended }, { signal }) });
  expect(await songs.authorise(version, AbortSignal.timeout(50))).toEqual({ ended });
  await expect(songs.authorise(version, AbortSignal.abort())).rejects.toThrow();
});

test('a song starts, too, when its session is renewed just then', async () => {
  // A copy, because offerOf changes it below and ACCOUNT is shared by the tests.
  const account = { ...ACCOUNT, isConnecting: false };
  const renewed = async () => void Object.assign(account, { isConnecting: false, signIn, settled: async () => {} });
  const songs = songsOf(
    {
      async offerOf() {
        // The session goes while the service is being asked. #ask waits for settled() once more
        // after the offer, and that puts the sign-in back; without this second wait, authorise
        // would find null and refuse.
        Object.assign(account, { isConnecting: true, signIn: null, settled: renewed });
        return {};
      },
      rightTo: async () => signIn,
    },
    account,
  );
  expect(await songs.authorise(version, new AbortController().signal)).toBe(signIn);
});

test('a song that comes while the disk is full comes again by itself', async () => {
  const full = Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
  // The error is no Refusal but trouble of the system, so #bring turns it into a PassingTrouble,
  // with the service's sentence for a failure.
  trial.services.mediaFolders = { subscription: () => Promise.reject(full) } as Partial<MediaFolders> as MediaFolders;
  trial.running.perform({ type: 'addVersion', version }, 'host');
  const songs = songsOf({});
  songs.prepare(version);
  await songs.idle();
  expect(songs.progress('kit')).toMatchObject({ failure: 'Check storage space and retry.', comesAgain: true });
});

const song = (songId: string): LibraryVersion => ({ ...version, id: songId, source: { ...source, songId } });

function queue(...songIds: readonly string[]): void {
  for (const songId of songIds) {
    trial.running.perform({ type: 'addVersion', version: song(songId) }, 'host');
    trial.running.perform({ type: 'request', requestId: songId, singerId: null, versionId: songId }, 'host');
  }
  trial.services.preparation.followQueue();
}

/**
 * The preparation needs the songs and the songs need the preparation. It can be put in afterwards
 * because AccountSongs keeps the services object and looks up its preparation at each use.
 */
function preparedBy(songs: AccountSongs<'karafun', object>): AccountSongs<'karafun', object> {
  const { running, services } = trial;
  services.preparation = createSongPreparation(running, services, { ...UNCONNECTED, karafun: songs });
  return songs;
}

test('once the service gives a song that it had denied, the others are tried again, and only once', async () => {
  const DENIED = 'Not with this account.';
  // The digits of the songs that are denied: '3' denies song 3 alone.
  let denied = '';
  const right = { ended: new AbortController().signal };
  const songs = preparedBy(
    songsOf({
      async offerOf({ songId }) {
        if (denied.includes(songId)) throw new Refusal(DENIED);
        return {};
      },
      async bring({ source: { songId }, folder }) {
        // Directly in the folder: the account of a recording is read from the name of the folder
        // that its file lies in.
        const path = join(folder, songId);
        writeFileSync(path, songId);
        return { path, fingerprint: songId };
      },
      rightTo: async () => right,
    }),
  );
  const { preparation } = trial.services;
  // Like a press of Play: a refusal is handed to the preparation, where hindrance finds it.
  const start = (songId: string) =>
    preparation
      .authorise(song(songId), new AbortController().signal)
      .catch((error: unknown) => preparation.startRefused(songId, error));
  const hindrances = () => ['1', '2', '3', '4'].map(preparation.hindrance);
  queue('1', '2', '3');
  await songs.idle();

  denied = '1234';
  queue('4');
  await songs.idle();
  // These three have already come, so it takes a start to have them denied. Song 4 is denied while
  // it is fetched.
  for (const songId of ['1', '2', '3']) await start(songId);
  expect(hindrances()).toEqual([DENIED, DENIED, DENIED, DENIED]);

  // The subscription is renewed, and no longer has song 3.
  denied = '3';
  preparation.prepare(song('1'));
  await songs.idle();
  expect(hindrances()).toEqual([null, null, null, null]);
  // Song 3 is refused first. The starts after it must not free it again: their songs no longer
  // count as denied, so #given returns at once.
  for (const songId of ['3', '1', '2', '4', '1']) await start(songId);
  expect(hindrances()).toEqual([null, null, DENIED, null]);
});

test('a song that has failed for one singer is asked for anew with the next, but not while the first one waits', async () => {
  let asked = 0;
  const songs = preparedBy(
    songsOf({
      async offerOf() {
        asked += 1;
        throw new Refusal('Not with this account.');
      },
    }),
  );
  queue('1');
  await songs.idle();
  queue('2');
  await songs.idle();
  expect(asked).toBe(2);
  trial.running.perform({ type: 'removeRequest', requestId: '1' }, 'host');
  // Followed between removal and new request, so that song 1 is seen to leave the queue before it
  // comes back.
  trial.services.preparation.followQueue();
  trial.running.perform({ type: 'request', requestId: 'later', singerId: null, versionId: '1' }, 'host');
  trial.services.preparation.followQueue();
  await songs.idle();
  expect(asked).toBe(3);
});

test('while a service is silent, nobody is named as the next whose song is one of its own', async () => {
  // The cause makes the difference: with 'unreachable' it counts as a lost line, without it the
  // song would count as denied.
  const lost = new Refusal('No answer.', { cause: new ServiceError('unreachable') });
  let answers = true;
  const songs = preparedBy(
    songsOf({
      offerOf: () => (answers ? Promise.resolve({}) : Promise.reject(lost)),
      async bring({ source: { songId }, folder }) {
        const path = join(folder, songId);
        writeFileSync(path, songId);
        return { path, fingerprint: songId };
      },
    }),
  );
  const { preparation } = trial.services;
  queue('1', '2');
  await songs.idle();
  expect(preparation.missingSongs).toEqual(new Set());

  answers = false;
  await expect(preparation.authorise(song('1'), new AbortController().signal)).rejects.toThrow();
  // Only song 1 was asked for, but silence holds for the whole service, so song 2 is missing too,
  // although its file has come.
  expect(preparation.missingSongs).toEqual(new Set(['1', '2']));
});

test('who waits for a song of which nothing comes any more reads why, until it comes after all', async () => {
  // Before the queue starts, so that the timer of watchSilence is a fake one as well.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const begun = Promise.withResolvers<Bringing<'karafun', object>>();
  const songs = preparedBy(
    songsOf({
      bring(bringing) {
        begun.resolve(bringing);
        // Never settles, so song 1 stays under way and song 2 waits behind it.
        return new Promise(() => {});
      },
    }),
  );
  queue('1', '2');
  const { report } = await begun.promise;
  const areStuck = () => ['1', '2'].map((id) => songs.progress(id).isStuck === true);
  vi.advanceTimersByTime(6_000);
  expect(areStuck()).toEqual([false, false]);
  // 6,000 and 1,000 ms make the 7,000 after which silence is reported.
  vi.advanceTimersByTime(1_000);
  expect(areStuck()).toEqual([true, true]);
  // Reports 1 and 2 start the 7,000 ms anew, so 6,000 more are not enough. With 3 of 3 the timer
  // is cleared, and even the minute below changes nothing.
  for (const received of [1, 2, 3]) {
    report({ phase: 'downloading', received, total: 3 });
    vi.advanceTimersByTime(6_000);
    expect(areStuck()).toEqual([false, false]);
  }
  // All of it is here, and is being proved.
  vi.advanceTimersByTime(60_000);
  expect(areStuck()).toEqual([false, false]);
});
