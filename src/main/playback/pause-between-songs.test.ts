/*
 * Checks on fake timers that the pause between songs neither grows nor comes back when the system
 * clock jumps. Each test begins after a skipped song, with a pause of 20 seconds running.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { remainingPauseSeconds } from '../../domain/show/playback-commands.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

const HOURS = 3 * 60 * 60 * 1000;

let trial: SongTrial;
beforeEach(() => {
  vi.useFakeTimers();
  trial = songTrial();
  const { running } = trial;
  running.writeSettings({ ...running.settings, pauseIntervalSeconds: 20 });
  trial.perform({ type: 'start', generationId: 'g1' }, { type: 'skip', generationId: 'g1', confirmed: true });
});
afterEach(() => {
  trial.close();
  vi.useRealTimers();
});

const left = () => remainingPauseSeconds(trial.running.state, Date.now());
const correctClock = (by: number) => void vi.setSystemTime(Date.now() + by);

test('a clock that is put back doesn’t make the pause longer, whenever that happens', () => {
  vi.advanceTimersByTime(5000);
  expect(left()).toBe(15);
  correctClock(-HOURS);
  // Gives the look that comes every 250 ms time to notice the jump. The second itself still
  // counts, so 15 becomes 14.
  vi.advanceTimersByTime(1000);
  expect(left()).toBe(14);
  vi.advanceTimersByTime(14_000);
  expect(left()).toBe(0);
  vi.advanceTimersByTime(60_000);
  // The pause is over, but its stored end would now lie about three hours ahead again.
  correctClock(-HOURS);
  vi.advanceTimersByTime(1000);
  expect(left()).toBe(0);
});

test('the pause of a show from a computer whose clock was ahead takes no longer than the host has set', () => {
  const { running } = trial;
  running.installShowState({ ...running.state, nextStartAtMs: Date.now() + HOURS });
  running.broadcast();
  expect(left()).toBe(20);
});

test('while a song plays the clock doesn’t matter, and once it is stopped the next can start', () => {
  trial.perform({ type: 'addVersion', version: { id: 'v2', title: 'Song', artist: '', rating: 'clean' } });
  vi.advanceTimersByTime(30_000);
  trial.perform({ type: 'playNow', versionId: 'v2', requestId: 'r2', generationId: 'g2' });
  // No look runs during playback, so the jump stays unnoticed until the show changes again, here
  // by the stop.
  correctClock(-HOURS);
  vi.advanceTimersByTime(1000);
  trial.perform({ type: 'stop' });
  expect(left()).toBe(0);
});
