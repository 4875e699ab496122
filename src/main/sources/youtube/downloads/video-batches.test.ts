import { beforeEach, expect, test, vi } from 'vitest';
import type { SharedSong } from '../../../../catalog/community/shared-answers.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { type BatchOutcome, VideoBatches } from './video-batches.ts';

const SELECTION = { brands: ['SF'], artists: [] };

let outcomes: (BatchOutcome | Refusal)[];
let bring: () => Promise<BatchOutcome>;
let isHeld: boolean;
let batches: VideoBatches;

beforeEach(() => {
  outcomes = [];
  isHeld = false;
  // A listed `Refusal` is thrown, a plain outcome is returned.
  bring = async () => {
    const outcome = outcomes.shift();
    if (typeof outcome !== 'string') throw outcome;
    return outcome;
  };
  batches = new VideoBatches({
    plan: async () => ({ songs: outcomes.map(() => ({}) as SharedSong), unresolved: 1, unmatched: 0 }),
    // Looked up at each call, so a test can replace `bring` after the batches were made.
    bring: () => bring(),
    isHeld: () => isHeld,
    changed() {},
    reportFault(error) {
      throw error;
    },
  });
});

const ended = (phase: string) => vi.waitFor(() => expect(batches.status?.phase).toBe(phase));

test('a batch counts what became of its songs, and five failures in a row end it', async () => {
  const bad = 'failed';
  // The failures come as 2, 2 and 5, nine in all: a saved or skipped song starts the row anew. The
  // fifth in a row is the twelfth song, so the last one is never brought.
  outcomes = ['reused', bad, bad, 'saved', bad, bad, 'skipped', bad, bad, bad, bad, bad, 'saved'];
  batches.configure(SELECTION, []);
  await ended('failed');
  expect(batches.status).toMatchObject({ selected: 13, processed: 12, saved: 1, reused: 1, skipped: 1, failed: 9 });
  expect(batches.status?.message).toMatch(/^Five downloads failed in a row/);

  // A refusal ends the batch at once and isn't counted as processed, so the third song stays
  // untouched.
  outcomes = ['saved', new Refusal('The drive is full.'), 'saved'];
  expect(batches.start()).toBe(true);
  await ended('failed');
  expect(batches.status).toMatchObject({ id: 2, processed: 1, message: 'The drive is full.' });
});

test('other preferences end the batch that runs, and begin another one after it', async () => {
  // Held open so that the first batch is still busy while the preferences change.
  const first = Promise.withResolvers<BatchOutcome>();
  outcomes = ['saved'];
  bring = () => first.promise;
  batches.configure(SELECTION, ['folder']);
  await ended('caching');
  // A new list with the same folder in it is no change, so the batch goes on.
  batches.configure(SELECTION, ['folder']);
  expect([batches.status?.phase, batches.start()]).toEqual(['caching', false]);
  isHeld = true;
  expect(batches.status?.message).toMatch(/^Waiting for a connection/);

  // The old batch can't end before its song does; batch 2 begins only after that.
  batches.configure(SELECTION, ['another folder']);
  expect(batches.status).toMatchObject({ id: 1, phase: 'stopping' });
  first.resolve('saved');
  await ended('finished');
  expect(batches.status).toMatchObject({ id: 2, processed: 1 });

  // Without a selection there is nothing to start or stop.
  batches.configure(null, []);
  expect([batches.isAvailable, batches.start(), batches.stop()]).toEqual([false, false, false]);
});
