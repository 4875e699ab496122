/*
 * Plays the singer player's part against the tempo adjustments of a song trial. Songs are put on
 * stage with show commands, and publishing the display is wired to followSong, so a new generation
 * brings a new command. The tests read that command, answer it or leave it unanswered, and look at
 * the snapshot that the host would get.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

let trial: SongTrial;
beforeEach(() => {
  // Just the timeouts are faked, so that the three seconds of waiting for the player can be
  // skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  trial = songTrial();
  trial.parts.publishDisplay = () => trial.services.trackAdjustments.followSong();
  // Without a connected output, acknowledge returns at once and no confirmation timer starts.
  trial.services.trackAdjustments.outputReady();
});
afterEach(() => {
  vi.useRealTimers();
  trial.close();
});

const tempo = () => trial.services.trackAdjustments.snapshot().tempo;
const command = () => trial.services.trackAdjustments.command;
/**
 * Copies generation, revision and tempo of the current command, so the answer matches it exactly.
 */
const answer = (type: 'tempoApplied' | 'tempoUnavailable') =>
  trial.services.trackAdjustments.acknowledge({ type, ...command() });
/**
 * The changes come last, so a test can replace the generation too, as with the outdated g0.
 */
const ask = (changes: object) => ({ generation: 'g1', kind: 'tempo', ...changes });
const sing = (generationId: string, ...before: readonly ShowCommand[]) =>
  trial.perform(...before, { type: 'start', generationId });
/**
 * Ends the song with the given generation and stages v1 for the singer; the start itself comes
 * from sing.
 */
const after = (generationId: string, singerId: string, requestId: string): readonly ShowCommand[] => [
  { type: 'skip', generationId, confirmed: true },
  { type: 'request', requestId, singerId, versionId: 'v1' },
  { type: 'stage' },
];

test('a tempo counts when the player confirms it, and is kept for the singer or for everybody', () => {
  const { trackAdjustments } = trial.services;
  sing('g1');
  expect(tempo()).toMatchObject({ state: 'checking', target: 100 });
  expect(() => trackAdjustments.apply(ask({ value: 90 }))).toThrow('Tempo is not ready to change.');
  answer('tempoApplied');
  // 92 lies within the range, but not on a step of 5.
  expect(() => trackAdjustments.apply(ask({ value: 92 }))).toThrow('Choose a tempo from 75% to 125%');
  expect(() => trackAdjustments.apply(ask({ value: 90, generation: 'g0' }))).toThrow('The song changed.');
  trackAdjustments.apply(ask({ value: 90 }));
  expect(tempo()).toMatchObject({ state: 'applying', value: 100, target: 90 });
  expect(() => trackAdjustments.save(ask({ scope: 'singer' }))).toThrow('Wait for the player to confirm');
  answer('tempoApplied');
  trackAdjustments.save(ask({ scope: 'singer' }));

  trial.perform({ type: 'addSinger', singer: { id: 's2', name: 'Bo' } });
  sing('g2', ...after('g1', 's2', 'r2'));
  // Bo has no saved tempo, so the 90 saved for s1 must not reach him.
  expect(command()?.tempo).toBe(100);
  sing('g3', ...after('g2', 's1', 'r3'));
  expect(command()?.tempo).toBe(90);
});

test('a player that says nothing is asked again; one that can’t keeps the tempo that it has', () => {
  const { trackAdjustments } = trial.services;
  sing('g1');
  answer('tempoApplied');
  trackAdjustments.apply(ask({ value: 125 }));
  vi.advanceTimersByTime(3_000);
  expect(tempo()).toMatchObject({ state: 'unconfirmed', value: 100, target: 125 });
  // Kept from before the check, which sends the same tempo under a new revision. The late answer
  // to the old one must leave the state at applying.
  const unanswered = command();
  trackAdjustments.check(ask({}));
  trackAdjustments.acknowledge({ type: 'tempoApplied', ...unanswered });
  expect(tempo().state).toBe('applying');
  answer('tempoUnavailable');
  expect(tempo()).toMatchObject({ state: 'unavailable', value: 100, target: null });
  // The command goes back from 125 to the 100 that was last confirmed.
  expect(command()?.tempo).toBe(100);

  trackAdjustments.outputLost();
  expect(tempo().reason).toBe('Waiting for the singer player to reconnect.');
  trackAdjustments.outputReady();
  answer('tempoApplied');
  expect(tempo()).toMatchObject({ state: 'ready', value: 100 });
});

test('a damaged file of saved tempos is never overwritten', () => {
  const file = join(trial.running.profileFolder, 'track-adjustment-defaults.json');
  // Has to be written before the first song, because the defaults are opened when a song first
  // needs them and then kept.
  writeFileSync(file, '{"version": 2}');
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
  sing('g1');
  answer('tempoApplied');
  const save = () => trial.services.trackAdjustments.save(ask({ scope: 'track' }));
  expect(save).toThrow('The saved Key & Tempo defaults file could not be read.');
  expect(readFileSync(file, 'utf8')).toBe('{"version": 2}');
  reported.mockRestore();
});
