/*
 * Runs the watcher against a list of devices held in `list` and a fake clock, and checks which
 * output ids it reports. Every case lets the watcher learn the same first list, then swaps `list`
 * and moves the clock on. The stubbed `navigator` asks `list` anew at each look, so that replacing
 * it is enough to plug a device in or out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchOutputs } from './watch-outputs.ts';

type Device = readonly [deviceId: string, label: string, kind?: MediaDeviceKind];

const SYSTEMS_OWN: Device = ['default', 'Default - Speakers'];
const SPEAKERS: Device = ['speakers', 'Speakers'];
const PROJECTOR: Device = ['projector', 'Projector'];
const AT_FIRST = [SYSTEMS_OWN, SPEAKERS, PROJECTOR];
const EVERYWHERE = ['', 'default', 'speakers', 'projector'];

let list: () => Promise<readonly Device[]>;

beforeEach(() => {
  vi.useFakeTimers();
  const enumerateDevices = async () =>
    (await list()).map(([deviceId, label, kind = 'audiooutput']) => ({ deviceId, label, kind }));
  vi.stubGlobal('navigator', { mediaDevices: Object.assign(new EventTarget(), { enumerateDevices }) });
});
afterEach(() => {
  // The watcher never clears its interval, which lives on the fake clock and ends with it.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each<[what: string, then: readonly Device[] | null, affected: readonly string[]]>([
  ['nothing', AT_FIRST, []],
  ['a microphone comes', [...AT_FIRST, ['microphone', 'Microphone', 'audioinput']], []],
  ['the projector goes', [SYSTEMS_OWN, SPEAKERS], ['', 'default', 'projector']],
  ['headphones come', [...AT_FIRST, ['headphones', 'Headphones']], ['', 'default']],
  ['the system chooses another one', [['default', 'Default - Projector'], SPEAKERS, PROJECTOR], ['', 'default']],
  [
    'headphones take the place of the speakers',
    [SYSTEMS_OWN, ['speakers', 'Headphones'], PROJECTOR],
    ['', 'default', 'speakers'],
  ],
  ['none is left', [], EVERYWHERE],
  ['the list can’t be had', null, []],
])('where sound may be heard elsewhere or nowhere: %s', async (_, then, affected) => {
  const told: (readonly string[])[] = [];
  list = async () => AT_FIRST;
  // Each report becomes the ids it holds for: a projector that goes gives '', 'default' and
  // 'projector'.
  await watchOutputs((isAffected) => told.push(EVERYWHERE.filter(isAffected)));
  await vi.advanceTimersByTimeAsync(2000);
  // Two seconds are four looks, of which only the first sees a difference. A second entry in
  // `told` would mean that old news is repeated.
  list = () => (then ? Promise.resolve(then) : Promise.reject(new Error('No list.')));
  await vi.advanceTimersByTimeAsync(2000);
  expect(told).toEqual(affected.length > 0 ? [affected] : []);

  // Who lost it was told already.
  list = async () => AT_FIRST;
  await vi.advanceTimersByTimeAsync(2000);
  expect(told.slice(1).flat()).not.toContain('projector');
});
