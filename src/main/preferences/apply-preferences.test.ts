/*
 * Saves preferences through the real application function in a running trial and checks what
 * follows: the order of steps around a change of sound output, what remains after a failure, and
 * who is told. The set-up replaces parts of the services with versions that write to a shared
 * list, `events`, so that a test can compare whole sequences. Tests that need a failure or an
 * interruption replace one more part before they call `apply`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { type ApplyPreferences, createPreferencesApplication } from './apply-preferences.ts';

let trial: RunningTrial;
let apply: ApplyPreferences;
let events: string[];

beforeEach(() => {
  trial = runningTrial();
  events = [];
  const { running, services } = trial;
  // Gives a function that records the event when it is called, not when the services are put
  // together.
  const log = (event: string) => () => void events.push(event);
  let available = true;
  services.showAutomation = {
    ...services.showAutomation,
    interruptAdvance: log('advance off'),
    cancelBumper: log('bumper off'),
  };
  services.bumperMusic = {
    ...services.bumperMusic,
    // A getter, so that the code under test sees the value as `setOutputAvailable` last left it.
    get outputAvailable() {
      return available;
    },
    async setOutputAvailable(on) {
      available = on;
      events.push(on ? 'output on' : 'output off');
    },
  };
  // Bound before the spy takes its place; the mock calls this one, so transitions are really under
  // way and `has` can find them.
  const begin = services.underWay.begin.bind(services.underWay);
  vi.spyOn(services.underWay, 'begin').mockImplementation((activity) => {
    events.push(`${activity} begins`);
    const end = begin(activity);
    return () => {
      events.push(`${activity} ends`);
      end();
    };
  });
  apply = createPreferencesApplication(running, services);
});
afterEach(() => trial.close());

test('another sound output is refused during a transition, and nothing was disarmed', async () => {
  const { running, services } = trial;
  services.underWay.begin('playbackTransition');
  // The line above goes through the spy too and has left 'playbackTransition begins'; emptied, the
  // list shows just what `apply` does.
  events = [];
  await expect(apply({ ...running.settings, audioOutputId: 'hdmi' }, null)).rejects.toThrow(
    'Wait for the current playback transition.',
  );
  expect(events).toEqual([]);
  expect(running.settings.audioOutputId).toBe('');
});

test('when another output cannot be saved, bumper music goes on with the old one', async () => {
  const { running, parts } = trial;
  const { preferences } = parts;
  // The output has been released by the time this write fails, so the old one has to be switched
  // on again.
  if (preferences)
    vi.spyOn(preferences, 'write').mockImplementation(() => {
      throw new Error('The disk is full.');
    });
  await expect(apply({ ...running.settings, audioOutputId: 'hdmi' }, null)).rejects.toThrow('The disk is full.');
  // The output comes back before the transition ends, so nothing else can begin a transition while
  // there is no output.
  expect(events).toEqual([
    'bumper off',
    'advance off',
    'playbackTransition begins',
    'output off',
    'output on',
    'playbackTransition ends',
  ]);
});

test('the volume is heard also when it cannot be saved, and the host window shows what is heard', async () => {
  const { running, parts, told } = trial;
  const heard: number[] = [];
  parts.publishDisplay = () => void heard.push(running.settings.masterVolume);
  if (parts.preferences)
    vi.spyOn(parts.preferences, 'write').mockImplementation(() => {
      // Runs inside the write: the volume of 0 has already reached the display before anything is
      // stored.
      expect(heard).toEqual([0]);
      throw new Error('The disk is full.');
    });
  await expect(apply({ ...running.settings, masterVolume: 0, hostZoom: 90 }, null)).rejects.toThrow();
  // The volume is already in force and stays at 0, while the zoom of 90 was never stored and is
  // shown as 100.
  expect(told.at(-1)).toMatchObject({ channel: 'host:settings', values: [{ masterVolume: 0, hostZoom: 100 }] });
});

test('who gives up while the output is released changes nothing', async () => {
  const { running, services } = trial;
  const giveUp = new AbortController();
  const { setOutputAvailable } = services.bumperMusic;
  services.bumperMusic = {
    ...services.bumperMusic,
    outputAvailable: true,
    async setOutputAvailable(on) {
      // Gives up before the release is done. `apply` looks at the signal once the release has
      // finished, so it goes on to 'output off' first, then restores the output and ends the
      // transition.
      giveUp.abort(new Error('Given up.'));
      await setOutputAvailable(on);
    },
  };
  await expect(apply({ ...running.settings, audioOutputId: 'hdmi' }, giveUp.signal)).rejects.toThrow('Given up.');
  expect(events.slice(-3)).toEqual(['output off', 'output on', 'playbackTransition ends']);
  expect(running.settings.audioOutputId).toBe('');
});

test('other sources raise the revision of the show, other preferences do not', async () => {
  const { running, told } = trial;
  // A volume concerns the show and is broadcast, yet leaves the revision at 0.
  await apply({ ...running.settings, masterVolume: 0.5 }, null);
  expect(running.state.revision).toBe(0);
  const { sourceVisibility } = running.settings;
  await apply(
    { ...running.settings, sourceVisibility: { ...sourceVisibility, youtube: !sourceVisibility.youtube } },
    null,
  );
  expect(running.store.load()?.revision).toBe(1);
  expect(told.map(({ channel }) => channel)).toEqual([
    'host:settings',
    'host:timeline',
    'host:state',
    'host:bumper-state',
    'host:settings',
    'host:timeline',
    'host:state',
  ]);
});

test('a local interface that cannot start fails the save, which stands all the same', async () => {
  const { running, services } = trial;
  // The rejection comes after the record is stored. It reaches the caller because this save
  // changes `localControlEnabled`; a save of something else would go through.
  services.localControl = { ...services.localControl, reconcile: () => Promise.reject(new Error('No port.')) };
  await expect(apply({ ...running.settings, localControlEnabled: true }, null)).rejects.toThrow('No port.');
  expect(running.settings.localControlEnabled).toBe(true);
});

test('a save that is overtaken by quitting starts nothing again', async () => {
  const { running, services, parts } = trial;
  // Switched on first, so that the second save counts as switching it off, which stops the music
  // that plays.
  await apply({ ...running.settings, autoBumper: true }, null);
  services.bumperMusic = {
    ...services.bumperMusic,
    playing: { builtIn: false },
    async stop() {
      // Quitting starts while the save waits for the music to stop. The save looks at this flag
      // after that wait and returns before it gets to `reconcile`.
      parts.shuttingDown = true;
    },
  };
  const reconcile = vi.fn(async () => {});
  services.localControl = { ...services.localControl, reconcile };
  await apply({ ...running.settings, autoBumper: false }, null);
  expect(running.settings.autoBumper).toBe(false);
  expect(reconcile).not.toHaveBeenCalled();
});

test('whoever changes a preference, the displays hear of it; of the host window’s own looks they don’t', async () => {
  const { running, parts } = trial;
  let published = 0;
  parts.publishDisplay = () => {
    published += 1;
  };
  // The zoom belongs to the host window's own looks, so the save doesn't count as concerning the
  // show and nothing is broadcast.
  await running.changeSettings(({ hostZoom }) => ({ hostZoom: hostZoom === 100 ? 110 : 100 }));
  expect([running.settings.hostZoom, published]).toEqual([110, 0]);
  await running.changeSettings(({ showNextSingers }) => ({ showNextSingers: !showNextSingers }));
  expect(published).toBe(1);
  // Null means there is nothing to change, so the count stays at 1.
  await running.changeSettings(() => null);
  expect(published).toBe(1);
});
