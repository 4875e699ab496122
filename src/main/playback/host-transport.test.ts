/*
 * Checks that the transport runs one action at a time and is free again after a success and after
 * a failure. The tests look at the answers and at whether `underWay` still has `transportAction`.
 */
import { beforeEach, expect, test } from 'vitest';
import type { HostActionResult } from '../../bridges/show.ts';
import { UnderWay } from '../under-way.ts';
import { createHostTransport } from './host-transport.ts';

let underWay: UnderWay;

beforeEach(() => {
  underWay = new UnderWay();
});

test('one action at a time: the same one joins, another is refused, and it ends for both', async () => {
  const transport = createHostTransport(
    underWay,
    () => {},
    () => {},
  );
  const { promise, resolve } = Promise.withResolvers<HostActionResult>();
  let runs = 0;
  const playPause = () =>
    transport.run('playPause', () => {
      runs += 1;
      return promise;
    });
  const first = playPause();
  // Marked at once, though the operation itself starts only in a later microtask.
  expect(underWay.has('transportAction')).toBe(true);
  const second = playPause();
  expect(await transport.run('restart', async () => ({ ok: true }))).toEqual({
    ok: false,
    error: 'Wait for the current playback action to finish.',
  });
  resolve({ ok: true, notice: 'the same answer' });
  // Both get the very same object, as the second call was given the pending answer.
  expect(await first).toBe(await second);
  expect({ runs, busy: underWay.has('transportAction') }).toEqual({ runs: 1, busy: false });
});

test('what was cancelled before it began never runs, and a failure frees the transport', async () => {
  const transport = createHostTransport(
    underWay,
    () => {},
    () => {},
  );
  const cancelled = transport.run('playNow', async () => expect.unreachable());
  // Comes in the same turn as `run`, so the revision has gone from 0 to 1 before the operation
  // would begin.
  transport.cancel();
  expect(await cancelled).toEqual({ ok: false, error: 'Playback was cancelled.' });
  const failed = transport.run('playNow', async () => {
    throw new Error('The drive is gone.');
  });
  expect(await failed).toEqual({ ok: false, error: 'Playback action failed.' });
  expect(underWay.has('transportAction')).toBe(false);
});
