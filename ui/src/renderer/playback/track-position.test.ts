/*
 * Checks how a followed track handles pushes, late answers and seeks, and how clock texts are
 * formatted. The tests run against a fake host whose answers they set themselves; promises
 * resolved by hand fix the order in which push and answer arrive. State is read through current(),
 * which fetches the record's present value at each call.
 */
import { expect, test, vi } from 'vitest';
import { playback, type TimelineSnapshot } from '../../../../src/bridges/playback.ts';
import { startHost } from '../host/host.fixture.ts';
import { formatClock } from './clock-text.ts';
import { canMove, createFollowedTrack } from './track-position.ts';

const at = (position: number, generation = 'song'): TimelineSnapshot => ({
  generation,
  position,
  duration: 240,
  seekable: true,
  seeking: false,
});
/**
 * A timer runs after the promise callbacks already queued, so an answer given before it has been
 * dealt with by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

function followSong(answer: () => Promise<TimelineSnapshot>) {
  const host = startHost();
  host.answer(playback.getTimeline, answer);
  const track = createFollowedTrack(host.bridge, 'song');
  track.follow();
  return { host, track, current: () => track.position.current };
}

test('a late answer never replaces a newer push, and another song’s place is none', async () => {
  const answer = Promise.withResolvers<TimelineSnapshot>();
  const { host, current } = followSong(() => answer.promise);
  // The push at 30 overtakes the answer of 10, which was asked for first but resolves later.
  host.push(playback.onTimeline, at(30));
  answer.resolve(at(10));
  await settled();
  expect(current().timeline?.position).toBe(30);
  host.push(playback.onTimeline, at(31, 'next song'));
  expect(current().timeline).toBe(null);
  expect(canMove(current())).toBe(false);
});

test('the slider stays where the song is sent to, and a failure stays to be read', async () => {
  const { host, track, current } = followSong(async () => at(10));
  await settled();
  const reply = Promise.withResolvers<{ ok: true }>();
  const seek = vi.fn(() => reply.promise);
  host.answer(playback.seek, seek);
  track.hold(200);
  // Not awaited yet: seek clamps 300 to the duration of 240, clears held and sets seekingTo before
  // it waits for the host, so the state in between can be read.
  const sent = track.seek(300);
  expect(current()).toMatchObject({ held: null, seekingTo: 240 });
  expect(canMove(current())).toBe(false);
  reply.resolve({ ok: true });
  await sent;
  expect(seek).toHaveBeenCalledWith({ generation: 'song', position: 240 });
  expect(canMove(current())).toBe(true);

  host.answer(playback.seek, async () => ({ ok: false, error: 'The player is not ready to seek.' }));
  await track.seek(5);
  expect(current()).toMatchObject({ seekingTo: null, error: 'The player is not ready to seek.' });
  // A refusal shows the host's own text, while a rejected call shows a fixed one, so 'gone' never
  // reaches the singer's host.
  host.answer(playback.seek, () => Promise.reject(new Error('gone')));
  await track.seek(5);
  expect(current().error).toBe('Could not seek this track. Check the player and try again.');
});

test('clocks', () => {
  // Fractions are cut off, not rounded: 75.9 gives 1:15. 3725 seconds are 1 hour, 2 minutes and 5
  // seconds; negative and NaN input count as zero.
  expect([0, 75.9, 3725, -3, Number.NaN].map(formatClock)).toEqual(['0:00', '1:15', '1:02:05', '0:00', '0:00']);
});
