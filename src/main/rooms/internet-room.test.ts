/*
 * Drives the internet room as the host's menu and window do, against a relay process that all
 * tests share. Each test gets a trial of its own, whose desktop and deployment are replaced before
 * the room opens, because opening reads the relay's origin and makes the client. Afterwards the
 * room shuts down before the trial under it closes.
 */
import { readFileSync } from 'node:fs';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type RelayProcess, startRelay } from '../../../test/relay/start-relay.ts';
import { internetRoom as channels } from '../../bridges/internet-room.ts';
import type { Desktop } from '../../platform/platform.ts';
import type { Deployment } from '../deployment.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { InternetRoom } from './internet-room.ts';

let relay: RelayProcess;
let trial: RunningTrial;
let room: InternetRoom;
let copied: string[];

beforeAll(async () => {
  relay = await startRelay({ pollMs: 500 });
  // This replaces the whole default list, so the bundled certificates have to be named again
  // beside the relay's.
  setDefaultCACertificates([...getCACertificates('bundled'), readFileSync(relay.certificate, 'utf8')]);
});
// The relay is undefined if its start has failed.
afterAll(() => relay?.end());
beforeEach(() => {
  trial = runningTrial();
  trial.running.store.save(trial.running.state, [], null);
  copied = [];
  const clipboard = { writeText: async (text: string) => void copied.push(text) } as Desktop['clipboard'];
  trial.parts.desktop = { clipboard } as Partial<Desktop> as Desktop;
  trial.parts.deployment = { relayOrigin: relay.origin, screenViewerOrigin: null } as Partial<Deployment> as Deployment;
  room = trial.services.internetRoom;
  room.open();
});
afterEach(async () => {
  await relay.trouble('/v1/', null);
  await room.shutdown();
  trial.close();
});

const write = (changes: object) => trial.running.writeSettings({ ...trial.running.settings, ...changes });

test('each change of the room is told in the same order, and the displays come last', async () => {
  const told: string[] = [];
  const { parts, services } = trial;
  vi.spyOn(services.localShowPresence, 'setInternetActive').mockImplementation((isActive) => {
    told.push(isActive ? 'present' : 'absent');
  });
  parts.menu = { refresh: () => void told.push('menu'), rebuild() {}, setContext() {} };
  // Reads the address at the moment of telling, which shows that the new status already holds when
  // the displays hear of it.
  parts.publishDisplay = () => void told.push(`displays: ${room.guestAddress}`);
  const send = (channel: string) => void told.push(channel);
  if (parts.host) parts.host = { ...parts.host, window: { send } as never };
  await room.start({ slug: 'friday' });
  const window = channels.internetSessions.subscribe.channel;
  // Two changes of four steps each: while starting there is no address yet, online there is. Both
  // count as present, since only `stopped` is absent.
  expect(told).toEqual([
    ...['present', 'menu', window, 'displays: null'],
    ...['present', 'menu', window, `displays: ${relay.origin}/friday`],
  ]);
  told.length = 0;
  await room.stop();
  // The last four steps belong to the final change, to `stopped`.
  expect(told.slice(-4)).toEqual(['absent', 'menu', window, 'displays: null']);
});

test('the host shares an address of his own where he has one, and the room’s own link only as such', async () => {
  await expect(room.runMenuAction('copyLink')).rejects.toThrow('Start Dada Rorav to share its URL.');
  await room.start({ slug: 'friday' });
  write({ roomQrUrl: 'https://venue.example/sing' });
  await room.runMenuAction('copyLink');
  await room.client?.copyLink();
  // The menu copied the address from the settings, the client the relay's own link.
  expect(copied).toEqual(['https://venue.example/sing', `${relay.origin}/friday`]);
  await room.runMenuAction('toggleQr');
  expect(trial.running.settings.showRoomQr).toBe(false);
  await room.stop();
  // Without an active room the action changes nothing; otherwise the setting would be true again.
  await room.runMenuAction('toggleQr');
  expect(trial.running.settings.showRoomQr).toBe(false);
});

test('one press starts the room under the code that is known, and ends what is there', async () => {
  // Neither the settings nor an earlier room offers a code yet.
  await expect(room.toggle()).rejects.toThrow('Choose a room code in Dada Rorav.');
  await room.start({ slug: 'friday' });
  await room.toggle();
  // Not awaited, so that the next press meets the room while it is starting.
  const starting = room.toggle();
  await expect(room.toggle()).rejects.toThrow('Wait for the current room action to finish.');
  await starting;
  expect(room.client?.status()).toMatchObject({ state: 'online', slug: 'friday' });
  // The code in the settings goes before that of the last room: the first press ends `friday`, the
  // second starts `saturday`.
  write({ hostHandle: 'saturday' });
  await room.toggle();
  await room.toggle();
  expect(room.guestAddress).toBe(`${relay.origin}/saturday`);
});

test('a room that has failed and left nothing behind can be ended, and started anew with one press', async () => {
  const { remoteAuthority } = trial.services;
  const fail = () => {
    throw new Error('The disk is full.');
  };
  write({ hostHandle: 'friday' });
  // Stays in place until `mockRestore`, so the second press below fails as well.
  const opening = vi.spyOn(remoteAuthority, 'getAuthority').mockImplementation(fail);
  await expect(room.toggle()).rejects.toThrow('The show needs recovery.');
  expect([room.client?.status().state, room.isHeld]).toEqual(['failed', false]);
  // `isHeld` is false here, yet the stop must go through, because only a state of `stopped` lets
  // it return early.
  await room.stop();
  expect(room.client?.status().state).toBe('stopped');
  await expect(room.toggle()).rejects.toThrow();
  opening.mockRestore();
  await room.toggle();
  expect(room.client?.status().state).toBe('online');
});

test('once quitting has begun nobody is invited any more', async () => {
  await room.start({ slug: 'friday' });
  trial.parts.shuttingDown = true;
  // The room is still online at this point; quitting alone withdraws the link and the menu.
  expect(room.menuContext()).toMatchObject({ available: false, shareable: false });
  expect(room.guestAddress).toBe(null);
  await expect(room.toggle()).rejects.toThrow('Remote rooms are unavailable.');
  // Unlike `start`, `stop` and `toggle`, this doesn't ask whether the application is quitting.
  expect(await room.shutdown()).toBe(true);
});
