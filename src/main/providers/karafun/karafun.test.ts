import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, test as anyTest, beforeEach, expect, vi } from 'vitest';
import type { KaraFunStandIn } from '../../../../test/service/karafun.ts';
import { karaFunTrial, type SubscriptionTrial } from '../subscription-trial.fixture.ts';
import type { KaraFun } from './karafun.ts';

/** Recordings lie at the usual port, which only root may serve. */
const test = anyTest.runIf(process.getuid?.() === 0);

const never = new AbortController().signal;
let trial: SubscriptionTrial<KaraFun, KaraFunStandIn>;
beforeEach(async () => {
  trial = await karaFunTrial();
});
afterEach(() => trial.end());

test('a host who closes the window isn’t signed in; a saved session needs none, as long as KaraFun knows it', async () => {
  trial.service.trouble('/session/open', { answer: { status: 500, type: '', content: '' } });
  await trial.provider.signIn(null);
  const cancelled = { state: 'disconnected', message: 'KaraFun sign-in was cancelled.' };
  expect(trial.provider.account.status).toMatchObject(cancelled);
  trial.service.trouble('/session/open', null);
  await trial.provider.signInWithFile();
  await trial.restart().restore();
  expect(trial.provider.account.signIn).toMatchObject({ clientId: '12' });
  expect(trial.asked('/session/open')).toBe(2);

  trial.standIn.forgetSessions();
  await trial.restart().restore();
  expect(trial.provider.account.status).toMatchObject({
    state: 'expired',
    message: 'Your KaraFun session needs attention. Sign in again in Sources.',
  });
  await expect.poll(() => existsSync(join(trial.running.profileFolder, 'karafun-session.bin'))).toBe(false);
});

test('a duet that only the public list of songs knows comes into the library as one', async () => {
  await trial.provider.signInWithFile();
  expect(await trial.queue('18')).toMatchObject({ isDuet: true });
  expect(await trial.queue('17')).not.toHaveProperty('isDuet');
});

test('a song plays with its words and stems, as KaraFun has them by then', async () => {
  await trial.provider.signInWithFile();
  const { songs } = await trial.provider.search.search('seventeen');
  expect(songs).toMatchObject([{ songId: '17', artist: 'The Unhurried Postmen', explicit: false }]);
  const song = await trial.queue('17');
  const isRead = vi.fn();
  const recording = async () => (await trial.provider.songs.authorise(song, never, isRead))?.recording;
  expect(await recording()).toMatchObject({ lyrics: { durationSeconds: 17 }, stems: [{ id: 2, role: 'other' }] });
  // KaraFun has answered, something of the file has come, and all of it.
  expect(isRead.mock.calls).toEqual([[], [false], [true]]);
  trial.replaceRecording();
  await expect(recording()).rejects.toThrow('The KaraFun recording changed');
  await trial.provider.songs.idle();
  expect(await recording()).toMatchObject({ lyrics: { durationSeconds: 19 } });
});

test('a song that is refused ends no sign-in; a session that is over does', async () => {
  await trial.provider.signInWithFile();
  trial.service.trouble('/song/request', { answer: { status: 401, type: '', content: '' } });
  const { id } = await trial.queue('18');
  expect(trial.provider.songs.progress(id)?.failure).toMatch(/^KaraFun could not be reached/);
  expect(trial.provider.account.status.state).toBe('connected');
  trial.service.trouble('/song/request', null);
  trial.standIn.forgetSessions();
  expect(await trial.provider.search.search('umbrella')).toMatchObject({ status: 'disconnected' });
  expect(trial.provider.account.status.state).toBe('expired');
});
