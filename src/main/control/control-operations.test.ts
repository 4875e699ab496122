/*
 * Sends playback operations through operate, with a fresh song trial for each test, and checks
 * that a pause wins over a play asked for before it. The order of calls carries the meaning, so
 * some plays are deliberately not awaited until the pause is through.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ControlOperation } from '../../control/operations.ts';
import { type SongTrial, songTrial } from '../playback/song.fixture.ts';
import { operate } from './control-operations.ts';

let trial: SongTrial;
beforeEach(() => {
  trial = songTrial();
});
afterEach(() => trial.close());

const ask = (operation: ControlOperation) => operate(trial.running, trial.services, operation);
const play = () => ask({ operation: 'playback.play' });
const pause = () => ask({ operation: 'playback.pause' });
const status = () => trial.running.state.playback?.status;

test('a pause that comes while a song is starting, or goes on, keeps the room silent', async () => {
  // Not awaited, so that the pause arrives while the start is under way.
  const started = play();
  expect(await pause()).toEqual({ ok: true });
  expect(await started).toEqual({ ok: false, error: 'Playback was cancelled.' });
  expect(status()).toBeUndefined();

  expect(await play()).toEqual({ ok: true });
  await pause();
  const resumed = play();
  await pause();
  await resumed;
  expect(status()).toBe('paused');
});

test('a song that is still on its way doesn’t begin after a pause either', async () => {
  const { services } = trial;
  // Holds the preparation open until the test calls arrive.
  const { promise: idle, resolve: arrive } = Promise.withResolvers<void>();
  let isHere = false;
  services.preparation = {
    ...services.preparation,
    isHere: () => isHere,
    prepare: () => 'It is coming.',
    idle: () => idle,
  };
  const started = ask({ operation: 'playback.play', versionId: 'v1' });
  await pause();
  // Set before the promise settles: the song is then ready, and only the pause can hold it back.
  isHere = true;
  arrive();
  expect(await started).toMatchObject({ ok: true, notice: expect.stringContaining('Choose Play Song Now again') });
  expect(status()).toBeUndefined();
});
