import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { absentServices, type Services } from '../services.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => {
  trial.close();
  vi.useRealTimers();
});

const title = 'A song with a name that never ends '.repeat(20);
const singSong: readonly ShowCommand[] = [
  { type: 'addVersion', version: { id: 'v1', title, artist: 'Somebody', rating: 'clean', isDuet: true } },
  { type: 'addSinger', singer: { id: 's1', name: 'Ana' } },
  { type: 'addSinger', singer: { id: 's2', name: 'Bo' } },
  { type: 'request', requestId: 'r1', singerId: 's1', coSingerId: 's2', versionId: 'v1' },
  { type: 'stage' },
  { type: 'start', generationId: 'g1' },
];

function performAll(commands: readonly ShowCommand[]): void {
  for (const command of commands) {
    expect(trial.running.perform(command, 'host'), command.type).toMatchObject({ ok: true });
  }
}

const shown = (): ShowState => trial.told.findLast(({ channel }) => channel === 'host:state')?.values[0] as ShowState;

test('a song from request to end: saved, shown without what only the rules need, and one row of history', () => {
  const followed: string[] = [];
  const { services, running } = trial;
  services.showAutomation = {
    ...services.showAutomation,
    songEnded: (song) => void followed.push(`next after ${song}`),
  };
  services.bumperMusic = { ...services.bumperMusic, karaokeEnded: () => void followed.push('bumper') };
  performAll(singSong);
  expect(running.perform({ type: 'complete', generationId: 'g1' }, 'engine').ok).toBe(true);

  expect(followed).toEqual(['bumper', 'next after g1']);
  expect(running.store.load()).toEqual(running.state);
  expect(shown()).toMatchObject({ revision: running.state.revision, receipts: [], usedGenerationIds: [] });
  expect(running.state.receipts.length).toBeGreaterThan(0);
  const { history } = running.store.collections.snapshot();
  expect(history).toMatchObject([{ generationId: 'g1', singer: 'Ana & Bo', outcome: 'completed' }]);
});

test('a refusal is kept and shown, but nothing follows from it', () => {
  const cancelPending = vi.fn();
  trial.services.playbackStart = { ...trial.services.playbackStart, cancelPending };
  expect(trial.running.perform({ type: 'pause' }, 'host')).toMatchObject({ ok: false });
  expect(cancelPending).not.toHaveBeenCalled();
  expect(trial.running.store.load()?.receipts).toHaveLength(1);
  expect(shown()).toBeDefined();
});

test('a show that cannot be saved stays as it was', () => {
  const before = trial.running.state;
  vi.spyOn(trial.running.store, 'save').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  expect(() => performAll(singSong)).toThrow('The disk is full.');
  expect(trial.running.state).toBe(before);
});

test('the room hears of a pause, a resume and a stop before they are saved, and also when they can’t be', async () => {
  const { running, parts, told } = trial;
  performAll(singSong);
  const shownToSingers: unknown[] = [];
  parts.publishDisplay = () => void shownToSingers.push(running.state.playback?.status);
  const faults = vi.spyOn(console, 'error').mockImplementation(() => {});
  const save = vi.spyOn(running.store, 'save').mockImplementation((state) => {
    expect(shownToSingers.at(-1)).toBe(state.playback?.status);
    throw Object.assign(new Error('database or disk is full'), { errcode: 13 });
  });
  performAll([{ type: 'pause' }, { type: 'resume' }, { type: 'pause' }]);
  expect(running.state.playback?.status).toBe('paused');
  const notice = 'The show could not be saved. The disk is full. Make room on it, then try again.';
  await expect
    .poll(() => told.filter(({ channel }) => channel === 'host:show-notice').map(({ values }) => values[0]))
    .toEqual([notice, notice, notice]);

  save.mockRestore();
  performAll([{ type: 'renameSinger', singerId: 's1', name: 'Anna' }]);
  expect(running.store.load()?.playback?.status).toBe('paused');
  performAll([{ type: 'stop' }]);
  expect(running.store.load()).toEqual(running.state);
  faults.mockRestore();
});

const broken = () => {
  throw new Error('broken');
};

test.each<[string, (absent: Services) => Partial<Services>]>([
  ['staging', ({ showAutomation }) => ({ showAutomation: { ...showAutomation, stageNext: broken } })],
  ['a follower', ({ videoDownloads }) => ({ videoDownloads: { ...videoDownloads, syncQueued: broken } })],
  ['a publication', ({ playbackTimeline }) => ({ playbackTimeline: { ...playbackTimeline, publish: broken } })],
])('%s that fails never hides a change that was saved', (_, fault) => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  Object.assign(trial.services, fault(absentServices()));
  performAll(singSong.slice(0, 4));
  expect(shown().requests).toHaveLength(1);
  expect(report).toHaveBeenCalled();
  report.mockRestore();
});

test('a singer who was away comes back by the clock', () => {
  vi.useFakeTimers();
  performAll(singSong.slice(0, 3));
  performAll([
    { type: 'setSingerAvailability', singerId: 's1', minutes: 2 },
    { type: 'setSingerAvailability', singerId: 's2', minutes: 1 },
    { type: 'holdSinger', singerId: 's1' },
  ]);
  const before = trial.told.length;
  vi.advanceTimersByTime(59_999);
  expect(trial.told).toHaveLength(before);
  vi.advanceTimersByTime(1);
  expect(trial.told.length).toBeGreaterThan(before);
  expect(vi.getTimerCount()).toBe(0);
});
