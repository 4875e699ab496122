/*
 * Feeds reports of the singer display's page into the real event handler and checks what becomes
 * of the song, its kept position and the host's warnings. Each test begins with song g1 started in
 * a fresh trial, so reports need that generation to count. A full disk is played by making the
 * store's save throw, and the later attempts are driven by fake timers. Warnings arrive
 * asynchronously and are therefore polled for.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { type ActiveSong, noActiveSong } from './active-song.ts';
import { createDisplayEvents } from './display-events.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

let trial: SongTrial;
let song: ActiveSong;
let report: (event: unknown) => void;

beforeEach(() => {
  trial = songTrial();
  song = noActiveSong();
  report = createDisplayEvents(trial.running, trial.services, song);
  trial.perform({ type: 'start', generationId: 'g1' });
});
afterEach(() => {
  trial.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const position = () => trial.running.store.position('g1');
const statusOf = () => trial.running.state.requests[0]?.status;

// A report for g0 changes nothing. An end during a pause keeps position 60 but doesn't complete
// the request, which stays playing. After the second real end no playback is left to match, so the
// history holds one entry.
test('the song ends once, and only where it plays', () => {
  report({ type: 'ended', generation: 'g0', position: 60 });
  trial.perform({ type: 'pause' });
  report({ type: 'ended', generation: 'g1', position: 60 });
  expect({ status: statusOf(), position: position() }).toEqual({ status: 'playing', position: 60 });
  trial.perform({ type: 'resume' });
  report({ type: 'ended', generation: 'g1', position: 60 });
  report({ type: 'ended', generation: 'g1', position: 60 });
  expect(statusOf()).toBe('completed');
  expect(trial.running.store.collections.snapshot().history).toHaveLength(1);
});

// An error's position counts only when it is above zero and finite, so neither 0 nor NaN replaces
// 12.5. The second error has the same generation and gives no second warning.
test('a failed video pauses the song, tells once, and keeps the place where it was', async () => {
  report({ type: 'checkpoint', generation: 'g1', position: 12.5 });
  report({ type: 'error', generation: 'g1', position: 0, code: 'MEDIA_ERR_DECODE' });
  report({ type: 'error', generation: 'g1', position: Number.NaN, code: 'MEDIA_ERR_DECODE' });
  expect({ status: trial.running.state.playback?.status, position: position() }).toEqual({
    status: 'paused',
    position: 12.5,
  });
  await expect.poll(() => trial.warnings).toEqual(['Song playback paused']);
});

// Revision -1 is not a positive integer, so recovery stays at 2, yet its failure is warned of like
// the others: three warnings in all.
test('each failure of the sound output is told, and the last one has to be resumed from', async () => {
  for (const revision of [1, 2, -1])
    report({ type: 'output-error', generation: 'g1', revision, position: 3, message: '' });
  expect(song.recovery).toEqual({ generation: 'g1', revision: 2 });
  expect(trial.running.state.playback?.status).toBe('paused');
  await expect.poll(() => trial.warnings).toHaveLength(3);
});

test('a full disk: the song goes on with one notice, and at its end the host is warned', async () => {
  const faults = vi.spyOn(console, 'error').mockImplementation(() => {});
  const full = () => {
    throw new Error('database or disk is full');
  };
  vi.spyOn(trial.running.store, 'checkpoint').mockImplementation(full);
  vi.spyOn(trial.running.store, 'save').mockImplementation(full);
  for (const position of [5, 10, 15]) report({ type: 'checkpoint', generation: 'g1', position });
  expect(trial.told.filter(({ channel }) => channel === 'host:show-notice')).toHaveLength(1);
  expect(trial.running.state.playback?.status).toBe('playing');
  report({ type: 'ended', generation: 'g1', position: 60 });
  await expect.poll(() => trial.warnings).toEqual(['The song is over, but the show could not be saved']);
  // One fault stands for the three lost checkpoints together, the other for the first failed
  // completion.
  expect(faults).toHaveBeenCalledTimes(2);
});

// Pause and Stop replace the playback record that the waiting completion remembers, and even Play
// after Pause doesn't bring the old one back. Only an untouched song is therefore completed later.
test.each<[string, readonly ShowCommand[], string]>([
  ['nothing', [], 'completed'],
  ['Pause', [{ type: 'pause' }], 'playing'],
  ['Pause and Play', [{ type: 'pause' }, { type: 'resume' }], 'playing'],
  ['Stop', [{ type: 'stop' }], 'accepted'],
])(
  'the disk is full at the song’s end, and has room after a while; the host pressed %s',
  async (_, pressed, status) => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const save = vi.spyOn(trial.running.store, 'save').mockImplementation(() => {
      throw new Error('database or disk is full');
    });
    const songEnded = vi.spyOn(trial.services.showAutomation, 'songEnded');
    report({ type: 'ended', generation: 'g1', position: 60 });
    // Attempts come every 3 seconds, so those at 3, 6 and 9 seconds fail here. With room on the
    // disk, the one at 12 seconds falls within the next 10 and succeeds.
    vi.advanceTimersByTime(10_000);
    expect(statusOf()).toBe('playing');
    save.mockRestore();
    trial.perform(...pressed);
    vi.advanceTimersByTime(10_000);
    expect(statusOf()).toBe(status);
    expect(songEnded).toHaveBeenCalledTimes(status === 'completed' ? 1 : 0);
    // Only the first failure warns; the repeated attempts stay silent.
    await expect.poll(() => trial.warnings).toHaveLength(1);
  },
);

test('the host takes a song back whose end can’t be saved: it is over when it ends again, and not before', () => {
  // Clearing is faked too, because a successful seek has to cancel a timer that was made by the
  // fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { running, services } = trial;
  const endOnFullDisk = () => {
    const save = vi.spyOn(running.store, 'save').mockImplementation(() => {
      throw new Error('database or disk is full');
    });
    report({ type: 'ended', generation: 'g1', position: 60 });
    // Room returns at once, so from here on only the waiting attempt decides whether the song is
    // completed.
    save.mockRestore();
  };
  /** Until the player has arrived, nobody knows whether the song is over. */
  const seek = (ok: boolean) => {
    const endSeek = services.underWay.begin('seek');
    // The attempt at 3 seconds finds the seek under way and puts itself off to 6 seconds, so at 4
    // seconds one is still waiting.
    vi.advanceTimersByTime(4000);
    report({ type: 'seek-result', id: 'one', generation: 'g1', position: 0, ok });
    endSeek();
    expect(statusOf()).toBe('playing');
    // After a successful seek that attempt is gone, and nothing happens. After a failed one it
    // runs 2 seconds into this stretch and completes the song.
    vi.advanceTimersByTime(10_000);
  };
  endOnFullDisk();
  seek(true);
  expect(statusOf()).toBe('playing');
  endOnFullDisk();
  seek(false);
  expect(statusOf()).toBe('completed');
});
