/*
 * Checks how actions end as notices, how long the window counts as busy and when notices go.
 * `startHost` gives the real state, runner and notices without a page, and the clock is a fake one
 * that the tests move by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ActionRunner } from './action-runner.ts';
import { startHost } from './host.fixture.ts';
import { isBusy } from './host-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each<[string, Parameters<ActionRunner['runAction']>[0], string | null, unknown]>([
  ['success', async () => ({ ok: true }), 'Saved.', { message: 'Saved.', tone: 'success' }],
  ['nothing to say', async () => {}, null, null],
  ['its own notice', async () => ({ ok: true, notice: 'Restarting…' }), null, { message: 'Restarting…', tone: 'info' }],
  ['cancelled', async () => ({ ok: true, cancelled: true }), 'Saved.', { message: 'Before', tone: 'error' }],
  ['refused', async () => ({ ok: false, error: 'No.' }), 'Saved.', { message: 'No.', tone: 'error' }],
  ['preparing', async () => ({ ok: false, error: 'Soon.', preparing: true }), null, { message: 'Soon.', tone: 'info' }],
  [
    'refused without a word',
    async () => ({ ok: false }),
    null,
    { message: 'The action could not be completed.', tone: 'error' },
  ],
  ['failed', () => Promise.reject(new Error('Closing.')), 'Saved.', { message: 'Closing.', tone: 'error' }],
])('the end of an action becomes one notice: %s', async (_, operation, successText, notice) => {
  const { state, notices, runAction } = startHost();
  // An older notice tells two silent ends apart: a cancelled action leaves `Before` standing,
  // while one that worked with nothing to say clears it.
  notices.show('Before', 'error');
  await runAction(operation, successText);
  expect(state.current.notice).toEqual(notice);
  // Holds for the rejected operation as well, since the count is lowered in a `finally`.
  expect(isBusy(state.current)).toBe(false);
});

test('the window is busy until the last of several actions has ended', async () => {
  const { state, runAction } = startHost();
  const long = Promise.withResolvers<void>();
  const running = runAction(() => long.promise, null);
  // Starts second and ends first: the count goes from 1 to 2 and back to 1, so the window is still
  // busy.
  await runAction(async () => {}, null);
  expect(isBusy(state.current)).toBe(true);
  long.resolve();
  await running;
  expect(isBusy(state.current)).toBe(false);
});

test('a notice goes by itself after eight seconds, each after its own; an error stays, or names its end', () => {
  const { state, notices } = startHost();
  const message = () => state.current.notice?.message;
  notices.show('First', 'success');
  vi.advanceTimersByTime(7000);
  notices.show('Second', 'info');
  // The clock now stands at 14,999 ms, long past 8,000, when the first notice was due to go.
  // `Second` came at 7,000 and lasts until 15,000.
  vi.advanceTimersByTime(7999);
  expect(message()).toBe('Second');
  vi.advanceTimersByTime(1);
  expect(message()).toBe(undefined);
  notices.show('Broken', 'error');
  vi.advanceTimersByTime(60_000);
  expect(message()).toBe('Broken');
  // The end is a point in time, not a duration; `Date.now()` follows the fake clock too.
  notices.show('Wait 5 seconds.', 'error', Date.now() + 5000);
  vi.advanceTimersByTime(4999);
  expect(message()).toBe('Wait 5 seconds.');
  vi.advanceTimersByTime(1);
  expect(message()).toBe(undefined);
});
