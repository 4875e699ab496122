/*
 * Runs BumperController against a pretended page that notes each start and stop in the order they
 * arrive. A test can queue what the page does next: confirm, fail or never answer. The tests then
 * compare the outcome of each call, the controller's state and the notes, which shows both what
 * was sent and what was spared.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { BumperController } from './bumper-controller.ts';

const track = (id: string) => ({ id, name: id, path: `/${id}.mp3` });

let tracks = [track('a'), track('b')];
let sent: string[] = [];
/** What the page does with its next commands; when there is none left it confirms. */
let answers: (() => Promise<void>)[] = [];
let controller: BumperController;

const answer = async (command: string) => {
  sent.push(command);
  await answers.shift()?.();
};
const unconfirmed = async () => {
  throw new Error('Nobody answers.');
};

beforeEach(async () => {
  tracks = [track('a'), track('b')];
  sent = [];
  answers = [];
  controller = new BumperController({
    output: { start: () => answer('start'), stop: () => answer('stop') },
    tracks: () => tracks,
    publish() {},
  });
  // The output counts as unavailable at first, and each start would return false without this.
  await controller.setOutputAvailable(true);
});

const finish = () => controller.ended(controller.state.generation ?? '');

test('the tracks follow each other for ever, and one that was taken away is left out', async () => {
  expect(await controller.start('b', false)).toBe(true);
  // An end that names another generation changes nothing.
  await controller.ended('an older one');
  expect(controller.state.trackId).toBe('b');
  // From b at index 1 the next is (1 + 1) % 2 = 0, which is a.
  await finish();
  expect(controller.state).toMatchObject({ status: 'playing', trackId: 'a' });
  await controller.removeTrack('a', async () => {
    tracks = [track('b')];
  });
  expect(controller.state.status).toBe('stopped');
  expect(await controller.start('a', true)).toBe(false);
  // The second start has no stop before it, since a track that ended is silent already. The one
  // stop belongs to the removal.
  expect(sent).toEqual(['start', 'start', 'stop']);
});

test('a stop overtakes a start that waits for its turn or for its first sound', async () => {
  // This start is never confirmed, so nothing but the stop can end its wait.
  answers = [() => new Promise(() => {})];
  const first = controller.start('a', false);
  const second = controller.start('b', true);
  await vi.waitFor(() => expect(sent).toEqual(['start']));
  const stopped = controller.karaokeStarting();
  expect(await Promise.all([first, second, stopped])).toEqual([false, false, undefined]);
  // The second start sent nothing, because it was no longer wanted when its turn came. One stop is
  // enough: the first start silences itself, and the queued stop then finds the state stopped.
  expect(sent).toEqual(['start', 'stop']);
  expect(await controller.start('a', false)).toBe(false);
  controller.karaokeEnded();
  expect(await controller.start('a', false)).toBe(true);
});

test('when neither a start nor the stop after it was confirmed, the next start begins with silence', async () => {
  answers = [unconfirmed, unconfirmed];
  await expect(controller.start('a', false)).rejects.toThrow();
  // Still starting, not stopped: nobody confirmed the silence, so the controller doesn't claim it.
  expect(controller.state.status).toBe('starting');
  expect(await controller.start('a', false)).toBe(true);
  // The first pair failed. The second stop is the next start making sure of silence before it
  // sends its own.
  expect(sent).toEqual(['start', 'stop', 'stop', 'start']);
});

test('the host gets the track that he asks for, and the automation is content with any', async () => {
  await controller.start('a', false);
  expect(await controller.start('b', false)).toBe(true);
  expect(await controller.start('a', true)).toBe(true);
  // Neither later call sent anything: without replace the playing track will do, and with replace
  // a was playing already.
  expect(sent).toEqual(['start']);
  await controller.start('b', true);
  expect(controller.state.trackId).toBe('b');
});
