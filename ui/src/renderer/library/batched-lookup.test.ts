import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readInBatches } from './batched-lookup.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ids = Array.from({ length: 70 }, (_, place) => `song ${place}`);

test('details are read in batches, a busy reader is asked again, and an id may have none', async () => {
  const asked: number[] = [];
  let busy = 2;
  const known = new Map<string, { readonly bpm?: number }>();
  const reading = readInBatches(
    ids,
    async (batch) => {
      asked.push(batch.length);
      // The first batch is answered, the next two calls get null, so the second batch is asked for
      // three times.
      if (asked.length > 1 && busy-- > 0) return null;
      return { [batch[0] ?? '']: { bpm: 120 } };
    },
    known,
    new AbortController().signal,
  );
  await vi.runAllTimersAsync();
  await reading;
  expect(asked).toEqual([32, 32, 32, 32, 6]);
  expect(known.size).toBe(70);
  // The reader answers only for the first id of a batch; `song 33` gets an empty record.
  expect([known.get('song 32'), known.get('song 33')]).toEqual([{ bpm: 120 }, {}]);
});

test('a failure and a change of mind end it with what was read so far', async () => {
  const known = new Map<string, object>();
  const failing = vi.fn().mockResolvedValueOnce({}).mockRejectedValue(new Error('gone'));
  await readInBatches(ids, failing, known, new AbortController().signal);
  expect([known.size, failing.mock.calls.length]).toEqual([32, 2]);

  const stopped = new AbortController();
  const busy = vi.fn().mockResolvedValue(null);
  const reading = readInBatches(ids, busy, known, stopped.signal);
  // One millisecond before the busy reader would be asked again.
  await vi.advanceTimersByTimeAsync(299);
  stopped.abort();
  await reading;
  expect(busy).toHaveBeenCalledOnce();
});
