/*
 * Presses the buttons of a remote controller on a running show and looks at what
 * `createControlledShow` answers and shows. Before each test the show gets two singers, three
 * songs and three requests that wait for approval. `press` takes show, epoch and revision from a
 * snapshot of that moment, so it acts like a controller that is up to date, and a refusal has
 * another cause than an old view.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ControllerCommand } from '../../../remote/host-controller.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';
import { createControlledShow } from './controlled-show.ts';
import type { ControllerAuthority } from './controller-sessions.ts';

let trial: RunningTrial;
let show: ControllerAuthority;

beforeEach(() => {
  trial = runningTrial();
  show = createControlledShow(trial.running, trial.services);
  const { running } = trial;
  const version = (id: string) => ({ id, title: `Song ${id}`, artist: 'The Lanterns', rating: 'clean' }) as const;
  // Name and id are the same, which is why the singers appear as "mo" and "ana" in the expected
  // lists below.
  for (const id of ['ana', 'mo']) running.perform({ type: 'addSinger', singer: { id, name: id } }, 'host');
  for (const id of ['v1', 'v2', 'v3']) running.perform({ type: 'addVersion', version: version(id) }, 'host');
  // Without this the requests might not wait, and there would be nothing to approve or decline.
  running.writeSettings({ ...running.settings, autoApprove: false });
  for (const [requestId, singerId, versionId] of [
    ['r1', 'ana', 'v1'],
    ['r2', 'mo', 'v2'],
    ['r3', 'ana', 'v3'],
  ] as const) {
    running.perform({ type: 'request', requestId, singerId, versionId }, 'host');
  }
  // Vitest runs the function returned here after each test.
  return () => trial.close();
});

type Press =
  { readonly action: 'stop' | 'skip' } | { readonly action: 'approve' | 'decline'; readonly requestId: string };

/**
 * The snapshot has to be taken anew for each press, since a command with an older revision is
 * refused.
 */
function press(action: Press, isAuthorized = () => true) {
  const { showId, epoch, revision } = show.snapshot();
  return show.apply({ ...action, showId, epoch, revision } as ControllerCommand, isAuthorized);
}
const ids = (items: readonly { readonly id: string }[]) => items.map(({ id }) => id);

test('requests are approved and declined, and the host sees in which order they come up', async () => {
  expect(ids(show.snapshot().pending)).toEqual(['r1', 'r2', 'r3']);
  expect(await press({ action: 'approve', requestId: 'r3' })).toBe('applied');
  expect(await press({ action: 'approve', requestId: 'r2' })).toBe('applied');
  expect(await press({ action: 'decline', requestId: 'r1' })).toBe('applied');
  // It was declined just now, and only a pending request can be decided.
  expect(await press({ action: 'approve', requestId: 'r1' })).toBe('unavailable');
  // r3 was approved first, but staging r2 puts it in front.
  trial.running.perform({ type: 'stage', requestId: 'r2' }, 'host');
  const { pending, upcoming, playback } = show.snapshot();
  expect({ pending, playback }).toEqual({ pending: [], playback: null });
  expect(upcoming).toEqual([
    { id: 'r2', title: 'Song v2', artist: 'The Lanterns', singer: 'mo' },
    { id: 'r3', title: 'Song v3', artist: 'The Lanterns', singer: 'ana' },
  ]);
  // With its song missing, r2 drops behind r3 although it is staged.
  trial.services.mediaReview = { ...trial.services.mediaReview, missingSongs: new Set(['v2']) };
  expect(ids(show.snapshot().upcoming)).toEqual(['r3', 'r2']);
});

test('a song is skipped and stopped, but only by who still may, and not while something else starts', async () => {
  const { running, services } = trial;
  // Nothing is playing yet, so there is nothing to skip.
  expect(await press({ action: 'skip' })).toBe('unavailable');
  // Takes a request all the way from pending to playing, as the host would.
  const start = (requestId: string) => {
    running.perform({ type: 'accept', requestId }, 'host');
    running.perform({ type: 'stage', requestId }, 'host');
    running.perform({ type: 'start', generationId: `g-${requestId}` }, 'host');
  };
  start('r1');
  expect(show.snapshot().playback).toMatchObject({ id: 'r1', status: 'playing' });
  // The song is playing now, so the refusal can only come from the missing permission.
  expect(await press({ action: 'skip' }, () => false)).toBe('unavailable');
  // Two different checks are covered: "restart" and "sessionChoice" mean that the show can't be
  // controlled at all, the other two that it is busy for the moment.
  for (const activity of ['playbackTransition', 'transportAction', 'restart', 'sessionChoice'] as const) {
    const end = services.underWay.begin(activity);
    expect(await press({ action: 'skip' })).toBe('unavailable');
    end();
  }
  // The refused presses have left the song playing; only the next one ends it.
  expect(running.state.playback?.requestId).toBe('r1');
  expect(await press({ action: 'skip' })).toBe('applied');
  running.writeSettings({ ...running.settings, pauseIntervalSeconds: 0 });
  start('r2');
  expect(await press({ action: 'stop' })).toBe('applied');
  expect(show.snapshot().playback).toBeNull();
});
