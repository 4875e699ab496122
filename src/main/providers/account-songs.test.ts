import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { MediaFolders } from '../preparation/media-folders.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { Account } from './account.ts';
import { AccountSongs, type SongService } from './account-songs.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => trial.close());

const source = { provider: 'karafun', catalog: 'catalog', songId: '1' } as const;
const version: LibraryVersion = { id: 'kit', title: 'Fog', artist: '', rating: 'clean', source };
type Service = SongService<'karafun', object>;

function songsOf(answers: Partial<Service>): AccountSongs<'karafun', object> {
  const { running, services } = trial;
  const signIn = { ended: new AbortController().signal, mayPlay: true, isRemembered: true, accountScope: 'scope' };
  const account = { signIn, settled: async () => {}, accountScope: 'scope' } as Partial<Account> as Account;
  const sentences = { signIn: '', failed: 'Check storage space and retry.' } as Service['sentences'];
  const service = {
    provider: 'karafun',
    isKnown: () => true,
    sentences,
    offerOf: async () => ({}),
    ...answers,
  } as Partial<Service> as Service;
  return new AccountSongs(running, services, account, service);
}

test('only the service has to answer in time: a large recording on a slow disk may take longer', async () => {
  const ended = new AbortController().signal;
  const songs = songsOf({ rightTo: ({ signal }) => wait(100, { ended }, { signal }) });
  expect(await songs.authorise(version, AbortSignal.timeout(50))).toEqual({ ended });
  await expect(songs.authorise(version, AbortSignal.abort())).rejects.toThrow();
});

test('a song that comes while the disk is full comes again by itself', async () => {
  const full = Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
  trial.services.mediaFolders = { subscription: () => Promise.reject(full) } as Partial<MediaFolders> as MediaFolders;
  trial.running.perform({ type: 'addVersion', version }, 'host');
  const songs = songsOf({});
  songs.prepare(version);
  await songs.idle();
  expect(songs.progress('kit')).toMatchObject({ failure: 'Check storage space and retry.', comesAgain: true });
});
