/*
 * Checks which seeks a timeline refuses, where an accepted one ends, and what becomes of it when
 * the song changes. Each test gets a fresh timeline from `trial`, whose player answers only once
 * the test resolves `sought`, so a test can look at the state in the middle of a seek.
 */
import { expect, test } from 'vitest';
import { createSongTimeline } from './song-timeline.ts';

const PLAYING = { generation: 'g1', position: 3, duration: 60, seekable: true };

function trial() {
  const sought = Promise.withResolvers<number>();
  const seeks: number[] = [];
  const kept: number[] = [];
  const published: boolean[] = [];
  const timeline = createSongTimeline({
    seekMedia(_generation, position) {
      seeks.push(position);
      return sought.promise;
    },
    checkpoint: (_generation, position) => void kept.push(position),
    publish: () => void published.push(timeline.snapshot().seeking),
    reportFault() {},
  });
  // Until the first report the song has position 1, duration 0 and can't be sought.
  timeline.follow('g1', () => 1);
  return { timeline, sought, seeks, kept, published };
}

test.each([
  { position: 0.5, duration: 0, answer: 'Choose a position within this track.' },
  { position: 0, duration: 0, answer: 'Wait until the track is ready to seek.' },
  { position: 60.001, duration: 60, answer: 'Choose a position within this track.' },
  { position: Number.NaN, duration: 60, answer: 'Choose a position within this track.' },
])('a seek to $position of $duration s is refused', async ({ position, duration, answer }) => {
  const { timeline, seeks } = trial();
  // Without a report the duration stays 0: 0.5 lies beyond it, while 0 passes the range check and
  // is refused only because the track isn't seekable yet.
  if (duration > 0) timeline.report(PLAYING);
  expect(await timeline.seek({ generation: 'g1', position })).toEqual({ ok: false, error: answer });
  expect(seeks).toEqual([]);
});

test('a seek to the end stops short of it, and only the place where the player arrived counts', async () => {
  const { timeline, sought, seeks, kept, published } = trial();
  timeline.report(PLAYING);
  // Not awaited, since it settles only after `sought`. `seeking` is already true when the call
  // returns, so the next report is ignored.
  const answer = timeline.seek({ generation: 'g1', position: 60 });
  expect(timeline.report({ ...PLAYING, position: 4 })).toBe(false);
  expect(await timeline.seek({ generation: 'g1', position: 5 })).toMatchObject({ ok: false });
  sought.resolve(59.9);
  expect(await answer).toEqual({ ok: true });
  expect(timeline.snapshot()).toEqual({ ...PLAYING, position: 59.9, seeking: false });
  // 60 is cut to 60 − 0.05 = 59.95 for the player, but the 59.9 it answers is what is kept.
  expect({ seeks, kept, published }).toEqual({ seeks: [59.95], kept: [59.9], published: [true, false] });
});

test('another song during a seek: the seek is given up, and the new song starts its own timeline', async () => {
  const { timeline, sought, kept } = trial();
  timeline.report(PLAYING);
  const answer = timeline.seek({ generation: 'g1', position: 5 });
  // Raises the revision, so the player's late answer is neither kept nor written into the timeline
  // of g2.
  timeline.follow('g2', () => 0);
  sought.resolve(5);
  expect(await answer).toEqual({ ok: false, error: 'The playing track changed. Try again.' });
  expect(kept).toEqual([]);
  expect(timeline.snapshot()).toEqual({ generation: 'g2', position: 0, duration: 0, seekable: false, seeking: false });
});
