/*
 * Reviews song requests against a fixture host whose answers the test chooses, where two changes
 * overlap. `startReviewing` sets both answers and starts following at once, so a first load has
 * been asked for before the test goes on. What counts in the end is the live state, which loads,
 * pushes and changes of status all write to.
 */
import { expect, test } from 'vitest';
import { collections } from '../../../../src/bridges/collections.ts';
import type { MissingSongReview } from '../../../../src/domain/songs/missing-song-review.ts';
import { startHost } from '../host/host.fixture.ts';
import { reviewMissingSongs } from './review-missing-songs.ts';

const REVIEW: MissingSongReview = {
  id: 'one',
  singer: 'Mo',
  title: 'Harbour Lights at Noon',
  artist: '',
  createdAt: '2026-01-01T20:00:00.000Z',
  status: 'pending',
  updatedAt: null,
};
const DECLINED: MissingSongReview = { ...REVIEW, status: 'declined' };

/**
 * `list` is asked anew for each load, so a test can hold an answer back or change it between two
 * loads. `set: false` stands for a change that the host didn't make.
 */
function startReviewing(answers: {
  readonly list: () => Promise<readonly MissingSongReview[]>;
  readonly set: boolean;
}) {
  const { bridge, answer, push } = startHost();
  answer(collections.getMissingSongReviews, answers.list);
  answer(collections.setMissingSongStatus, () => answers.set);
  const reviews = reviewMissingSongs(bridge);
  reviews.follow();
  return { reviews, push: (items: readonly MissingSongReview[]) => push(collections.onMissingSongReviews, items) };
}

test('an answer that a push overtook is dropped', async () => {
  const { promise, resolve } = Promise.withResolvers<readonly MissingSongReview[]>();
  const { reviews, push } = startReviewing({ list: () => promise, set: true });
  // The push comes while the first load still waits. The count of pushes is then 1 and no longer
  // the 0 that the load noted, so its answer isn't shown.
  push([DECLINED]);
  resolve([REVIEW]);
  await promise;
  expect(reviews.state.current.items).toEqual([DECLINED]);
});

test('a change that lost a race says so and shows the status that counts', async () => {
  let items = [REVIEW];
  const { reviews } = startReviewing({ list: async () => items, set: false });
  // `setStatus` loads again after the refusal, and this is what that second load finds.
  items = [DECLINED];
  await reviews.setStatus(REVIEW, 'fulfilled');
  expect(reviews.state.current).toEqual({
    items: [DECLINED],
    error: 'This request changed. Review its current status and try again.',
    updatingId: null,
  });
});
