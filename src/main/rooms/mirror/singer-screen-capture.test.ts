/*
 * Tests the capture loop against a real hub, with fake timers and a camera whose pictures arrive
 * when the test says so. The setup starts the loop, and its first capture begins as soon as the
 * clock moves. Each test then delivers pictures, changes the demand or invalidates, and compares
 * what the hub has told its listener.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SingerScreenFrameHub, type SingerScreenPicture } from './frame-hub.ts';
import { SingerScreenCapture } from './singer-screen-capture.ts';

const picture = (mark: number): SingerScreenPicture => ({
  jpeg: Buffer.from([0xff, 0xd8, mark, 0xff, 0xd9]),
  width: 16,
  height: 10,
});

let hub: SingerScreenFrameHub;
let capture: SingerScreenCapture;
let isWatched: boolean;
let taken: PromiseWithResolvers<SingerScreenPicture | null>[];
let published: (number | undefined)[];
let isResting: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  hub = new SingerScreenFrameHub();
  isWatched = true;
  taken = [];
  published = [];
  // The third byte is the picture's mark; a clear is recorded as undefined.
  hub.subscribe((frame) => published.push(frame?.jpeg[2]));
  capture = new SingerScreenCapture(hub, {
    hasDemand: () => isWatched,
    async capture() {
      const one = Promise.withResolvers<SingerScreenPicture | null>();
      taken.push(one);
      const picture = await one.promise;
      // Set when the picture arrives, so that a late one must be followed by another rest for the
      // flag to be true again.
      isResting = false;
      return picture;
    },
    rest() {
      isResting = true;
    },
  });
  capture.start();
});
afterEach(() => {
  capture.stop();
  vi.useRealTimers();
});

/**
 * One capture interval passes, so a picture is in flight; advancing by 0 then lets the awaiting
 * code finish.
 */
async function give(mark: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(125);
  taken.at(-1)?.resolve(picture(mark));
  await vi.advanceTimersByTimeAsync(0);
}

test('one picture at a time is taken, and what stays the same is told once', async () => {
  // Eight intervals go by, but the first picture is still awaited.
  await vi.advanceTimersByTimeAsync(1000);
  expect(taken).toHaveLength(1);
  for (const mark of [1, 1, 2]) await give(mark);
  expect(published).toEqual([1, 2]);
});

test('when nobody watches any more, the picture goes and no other is taken', async () => {
  await give(1);
  await vi.advanceTimersByTimeAsync(125);
  isWatched = false;
  await give(2);
  const count = taken.length;
  await vi.advanceTimersByTimeAsync(1000);
  expect([published, taken.length, isResting]).toEqual([[1, undefined], count, true]);
});

test('a picture of a display that has closed meanwhile doesn’t count, and the next one is taken at once', async () => {
  await give(1);
  await vi.advanceTimersByTimeAsync(125);
  capture.invalidate();
  taken.at(-1)?.resolve(picture(2));
  await vi.advanceTimersByTimeAsync(1);
  taken.at(-1)?.resolve(picture(1));
  await vi.advanceTimersByTimeAsync(0);
  // Mark 1 comes twice, because invalidating also forgets the last digest.
  expect(published).toEqual([1, undefined, 1]);
});
