/*
 * Checks the estimated seconds until each queued request starts, and their rounding to minutes.
 * One complete input gives known waits; each variant of it spoils one condition and must leave
 * every wait null.
 */
import { expect, test } from 'vitest';
import { estimateStartTimes, formatApproxWait, type StartTimesInput } from './wait-estimate.ts';

const SONG: StartTimesInput = {
  generation: 'song',
  playing: true,
  autoAdvance: true,
  timeline: { generation: 'song', position: 60, duration: 240, seekable: true, seeking: false },
  tempo: 90,
  intervalSeconds: 30,
  items: [
    { id: 'first', ready: true },
    { id: 'second', ready: true },
    { id: 'away', ready: false },
    { id: 'after', ready: true },
  ],
};

test('each waits for the rest of this song, the pauses and four minutes a song; nobody knows beyond one who is away', () => {
  const waits = [...estimateStartTimes(SONG).values()];
  // The rest of the song is (240 − 60) × 100 / 90 = 200 s, and the pause makes it 230. The second
  // adds 240 + 30 and gets 500. From "away" on it stays null, even for a later one who is ready.
  expect(waits).toEqual([230, 500, null, null]);
  // Rounded up: 230 / 60 is 3.83 and gives 4, 500 / 60 is 8.33 and gives 9. Zero still reads as
  // one minute.
  expect(waits.slice(0, 2).map((wait) => formatApproxWait(wait ?? 0))).toEqual(['~4 min', '~9 min']);
  expect(formatApproxWait(0)).toBe('~1 min');
});

test.each<[string, Partial<StartTimesInput>]>([
  ['paused', { playing: false }],
  ['the host starts each song', { autoAdvance: false }],
  ['the timeline is of the song before', { generation: 'next' }],
  ['the tempo is being changed', { tempo: null }],
  ['the place is being changed', { timeline: { ...timelineOfSong(), seeking: true } }],
  ['the length is not known yet', { timeline: { ...timelineOfSong(), position: 0, duration: 0 } }],
])('nobody can say: %s', (_, change) => {
  expect([...estimateStartTimes({ ...SONG, ...change }).values()]).toEqual([null, null, null, null]);
});

/**
 * A function declaration, because the table above calls it while the module loads, before this
 * line is reached.
 */
function timelineOfSong() {
  return { generation: 'song', position: 60, duration: 240, seekable: true, seeking: false };
}
