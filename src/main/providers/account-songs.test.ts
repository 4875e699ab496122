import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { Account } from './account.ts';
import { AccountSongs, type SongService } from './account-songs.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => trial.close());

test('only the service has to answer in time: a large recording on a slow disk may take longer', async () => {
  const { running, services } = trial;
  const ended = new AbortController().signal;
  const account = { signIn: { ended }, accountScope: 'scope' } as Partial<Account> as Account;
  type Service = SongService<'karafun', object>;
  const service = {
    sentences: { signIn: '' } as Service['sentences'],
    offerOf: async () => ({}),
    rightTo: ({ signal }) => wait(100, { ended }, { signal }),
  } as Partial<Service> as Service;
  const songs = new AccountSongs(running, services, account, service);
  const source = { provider: 'karafun', catalog: 'catalog', songId: '1' } as const;
  const version: LibraryVersion = { id: 'kit', title: 'Fog', artist: '', rating: 'clean', source };
  expect(await songs.authorise(version, AbortSignal.timeout(50))).toEqual({ ended });
  await expect(songs.authorise(version, AbortSignal.abort())).rejects.toThrow();
});
