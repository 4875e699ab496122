/*
 * Drives the room's lifecycle with a provider made of plain variables, so a test decides which
 * networks exist, how opening goes and how stopping ends. The provider keeps the options it was
 * opened with, through which tests play the listener's part by calling `onFailure` or watching the
 * signal. Published statuses gather in `told`, in order. `beforeEach` sets all of this anew and
 * returns the teardown, which shuts the lifecycle down.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { LanRoomStatus } from '../../../bridges/lan-room.ts';
import { HostRemoteLifecycle } from './host-remote-lifecycle.ts';
import {
  type LanHostProvider,
  type LanRoomHandle,
  type LanRoomOpenOptions,
  RemoteRoomOpenError,
} from './lan-host-provider.ts';

const WIRED = { id: 'wired', label: 'eth0 (192.168.1.9)', address: '192.168.1.9' };
const TOKEN = 'a'.repeat(43);

let networks = [WIRED];
let guests: LanRoomStatus['guests'] = [];
let stop = vi.fn(async () => {});
let opened: LanRoomOpenOptions | null = null;
/**
 * Names `room` before its declaration. That works because the arrow runs only when a test opens a
 * room, long after the module was evaluated.
 */
let open: LanHostProvider['open'] = async () => room;
let told: LanRoomStatus[] = [];
let invitationEnded = vi.fn<() => void>();
let lifecycle: HostRemoteLifecycle;

const room: LanRoomHandle = {
  origin: 'https://sing.example:8443',
  guestRoom: {
    guests: () => guests,
    createInvitation: () => TOKEN,
    revokeInvitations() {},
    revokeGuest() {},
  },
  // Looks `stop` up at each call, so this one shared handle uses the mock that `beforeEach` made
  // for the current test.
  stop: () => stop(),
};

beforeEach(() => {
  networks = [WIRED];
  guests = [{ singerId: 'singer-1', name: 'Ana' }];
  stop = vi.fn(async () => {});
  opened = null;
  open = async () => room;
  told = [];
  invitationEnded = vi.fn();
  lifecycle = new HostRemoteLifecycle(
    {
      interfaces: () => networks,
      select: async (kind) => ({ path: `/tls/${kind}`, label: kind }),
      open(options) {
        opened = options;
        // This is the variable `open`, not the method around it: a test can replace it even after
        // the lifecycle was built.
        return open(options);
      },
    },
    (status) => told.push(status),
    invitationEnded,
  );
  return async () => {
    // Real timers come back first, so that this shutdown isn't measured by a clock nobody
    // advances. Where a test has shut down already, the call gives the same promise again.
    vi.useRealTimers();
    await lifecycle.shutdown();
  };
});

/**
 * Chooses both files anew, so each call gives new tokens and makes the settings from an earlier
 * call useless. It needs a closed room, since `select` refuses otherwise. `changes` come last and
 * override.
 */
async function settings(changes: object = {}): Promise<object> {
  const certificate = await lifecycle.select('certificate');
  const privateKey = await lifecycle.select('privateKey');
  return {
    interfaceId: 'wired',
    hostname: 'sing.example',
    port: 8443,
    certificateToken: certificate?.token,
    privateKeyToken: privateKey?.token,
    ...changes,
  };
}

const phases = () => told.map((status) => status.room);

test('a room opens, invites, closes and opens again', async () => {
  await lifecycle.open(await settings());
  expect(opened?.files).toEqual({ certificate: '/tls/certificate', privateKey: '/tls/privateKey' });
  const link = lifecycle.createInvitation(60);
  expect(link).toBe(`https://sing.example:8443/singer/#invite=${TOKEN}`);
  expect(lifecycle.status()).toMatchObject({ room: 'open', invitation: { link }, guests: [{ name: 'Ana' }] });
  lifecycle.revokeInvitations();
  expect(lifecycle.status().invitation).toBe(null);
  expect(() => lifecycle.invitationLink()).toThrow('The singer link is unavailable.');

  // Not awaited yet: the second `close` has to arrive while the first is still pending.
  const closed = lifecycle.close();
  await expect(lifecycle.close()).rejects.toThrow('Remote room is unavailable.');
  await closed;
  expect(lifecycle.status()).toMatchObject({ room: 'closed', lanOrigin: null, guests: [] });
  await lifecycle.open(await settings());
  expect(new Set(phases())).toEqual(new Set(['opening', 'open', 'closing', 'closed']));
});

test.each<[string, object]>([
  ['another network', { interfaceId: 'wireless' }],
  ['a name in capitals', { hostname: 'Sing.example' }],
  ['a name with an empty part', { hostname: 'sing..example' }],
  ['no port', { port: 0 }],
  ['a port as text', { port: '8443' }],
  ['a file that was not chosen', { certificateToken: 'other' }],
  ['a key too many', { trust: true }],
])('no room opens with %s', async (_, changes) => {
  await expect(lifecycle.open(await settings(changes))).rejects.toThrow('Invalid room settings.');
  // The settings were refused before the provider was asked for a room.
  expect(opened).toBe(null);
});

test('the files stay chosen until a room has opened with them, and each choice replaces the one before', async () => {
  const first = await settings();
  const second = await settings();
  // The second choice replaced both tokens, so the first settings no longer match a chosen file.
  await expect(lifecycle.open(first)).rejects.toThrow('Invalid room settings.');
  open = () => Promise.reject(new Error('Check the trust.'));
  await expect(lifecycle.open(second)).rejects.toThrow('Check the trust.');
  expect(lifecycle.status().room).toBe('closed');
  open = async () => room;
  // The same tokens work again, because the failed attempt left the chosen files in place.
  await lifecycle.open(second);
  await expect(lifecycle.select('certificate')).rejects.toThrow('Close the room first.');
  await lifecycle.close();
  // The successful opening used the choice up, and closing doesn't bring it back.
  await expect(lifecycle.open(second)).rejects.toThrow('Invalid room settings.');
});

test('what is left of a room keeps the next from opening until it has ended', async () => {
  // Two failures: the first is met by the cleanup inside `open`, the second by the first `close`.
  // The third stop succeeds, and only then can a room open again.
  stop.mockRejectedValueOnce(new Error('busy')).mockRejectedValueOnce(new Error('busy'));
  open = () => Promise.reject(new RemoteRoomOpenError(room));
  await expect(lifecycle.open(await settings())).rejects.toThrow('Remote room needs recovery.');
  expect(lifecycle.status()).toMatchObject({
    room: 'failed',
    message: 'The room needs recovery before it can be reopened.',
  });
  // Even empty settings get this sentence, because the phase is checked before the settings are
  // read.
  await expect(lifecycle.open({})).rejects.toThrow('A room is already active or needs recovery.');
  await expect(lifecycle.close()).rejects.toThrow('Remote room needs recovery.');
  await lifecycle.close();
  open = async () => room;
  await lifecycle.open(await settings());
});

test('a room that fails by itself ends, and the host sees it until he closes it', async () => {
  await lifecycle.open(await settings());
  const { onFailure } = opened ?? {};
  onFailure?.();
  await vi.waitFor(() => expect(stop).toHaveBeenCalledOnce());
  expect(lifecycle.status().room).toBe('failed');
  // Repeated until it is accepted: `close` refuses as long as the cleanup that the failure started
  // is still pending.
  await vi.waitFor(() => lifecycle.close());
  await lifecycle.open(await settings());
  // Of the room before.
  onFailure?.();
  // The callback belongs to the first room, whose id is no longer the current one, so the second
  // room stays open.
  expect(lifecycle.status().room).toBe('open');

  await lifecycle.close();
  open = async (options) => {
    // The failure comes before the handle is returned. It is only noted then, and `open` refuses
    // once the provider has answered.
    options.onFailure();
    return room;
  };
  await expect(lifecycle.open(await settings())).rejects.toThrow('Remote listener failed during startup.');
  expect(lifecycle.status().room).toBe('closed');
});

test('invitations end by themselves, and a network that is gone is told until it is back', async () => {
  await lifecycle.open(await settings());
  // The fake clock must be in place before `watch`, or the interval would run in real time.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  lifecycle.watch();
  // One below the range, one above it, one that isn't whole and one that is text.
  for (const seconds of [59, 3601, 60.5, '60']) {
    expect(() => lifecycle.createInvitation(seconds)).toThrow('Invalid invitation duration.');
  }
  lifecycle.createInvitation(60);
  vi.advanceTimersByTime(58_000);
  expect(told.at(-1)?.invitation).not.toBe(null);
  expect(invitationEnded).not.toHaveBeenCalled();
  // The invitation ends at 60 seconds. The look at 58 still finds it; the one at 60 doesn't,
  // because an end equal to the present moment counts as over.
  vi.advanceTimersByTime(4_000);
  expect(told.at(-1)?.invitation).toBe(null);

  networks = [];
  vi.advanceTimersByTime(2_000);
  expect(told.at(-1)).toMatchObject({ room: 'open', message: 'The selected interface is no longer available.' });
  expect(told.at(-1)?.guests).toHaveLength(1);
  networks = [WIRED];
  vi.advanceTimersByTime(2_000);
  expect(told.at(-1)?.message).toBe('');
  // Their singer was removed from the show.
  guests = [];
  vi.advanceTimersByTime(2_000);
  expect(told.at(-1)?.guests).toEqual([]);
  const { length } = told;
  vi.advanceTimersByTime(60_000);
  // Thirty more looks found nothing new, and a status equal to the last one isn't published again.
  expect(told).toHaveLength(length);
  expect(invitationEnded).toHaveBeenCalledOnce();
});

test('quitting gives up a room that is opening, and ends an open one', async () => {
  // Settles only through the signal, so the test would hang if shutting down didn't cancel the
  // opening.
  open = ({ signal }) =>
    new Promise((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
  const opening = lifecycle.open(await settings());
  const ended = lifecycle.shutdown();
  await expect(opening).rejects.toThrow('Remote room startup was cancelled.');
  expect(await ended).toBe(true);
  expect(lifecycle.status()).toMatchObject({ available: false, message: 'Remote queueing is shutting down.' });
  await expect(lifecycle.select('certificate')).rejects.toThrow('Remote queueing is not available yet.');
});

test('a room that does not end is given up after 5 seconds', async () => {
  await lifecycle.open(await settings());
  // Never settles, so only the time limit can finish the shutdown.
  stop.mockReturnValue(new Promise(() => {}));
  vi.useFakeTimers();
  const ended = lifecycle.shutdown();
  // Refused at once: `shutdown` sets its flag before it waits for anything.
  expect(() => lifecycle.createInvitation(60)).toThrow('Remote room is unavailable.');
  await vi.advanceTimersByTimeAsync(5_000);
  expect(await ended).toBe(false);
});
