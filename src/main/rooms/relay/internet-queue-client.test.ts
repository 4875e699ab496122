import { chmodSync, readFileSync, writeFileSync } from 'node:fs';
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type RelayProcess, startRelay } from '../../../../test/relay/start-relay.ts';
import type { Trouble } from '../../../../test/service/serve-questions.ts';
import type { InternetRoomStatus } from '../../../bridges/internet-room.ts';
import { newSecret } from '../../../machine/secrets.ts';
import { type GuestsTrial, guestsTrial, SHOW } from '../guests/guests.fixture.ts';
import { CONNECTION_FILE } from './connection-file.ts';
import { loadOrCreateRoomDeviceKey, ROOM_DEVICE_KEY_FILE } from './device-key.ts';
import { InternetQueueClient } from './internet-queue-client.ts';

vi.mock(import('node:os'), async (original) => {
  const system = await original();
  return { ...system, networkInterfaces: vi.fn(system.networkInterfaces) };
});

/** No phone shares its connection with another. */
const ALONE = { connection: 'close' };
const SORRY = { status: 503, type: 'text/html', content: '<h1>Sorry</h1>' };
const OWNER_TOKEN = 'owner-'.repeat(6);

let relay: RelayProcess;
let trial: GuestsTrial;
let client: InternetQueueClient;
let news: string[];
let told: InternetRoomStatus;
let frame: Uint8Array | null;

let failAuthority: () => void;
const onFailure = (callback: () => void) => {
  failAuthority = callback;
  return () => {};
};

const inProfile = (name: string) => join(trial.running.profileFolder, name);

function createClient({ origin }: RelayProcess): InternetQueueClient {
  const { remoteAuthority } = trial.services;
  return new InternetQueueClient({
    relayOrigin: origin,
    screenViewerOrigin: null,
    authority: { getAuthority: () => remoteAuthority.getAuthority(), onFailure },
    connectionFile: inProfile(CONNECTION_FILE),
    deviceProof: () => loadOrCreateRoomDeviceKey(inProfile(ROOM_DEVICE_KEY_FILE)),
    suggestedSlug: () => 'friday',
    isDiscoverable: () => true,
    publish(status) {
      told = status;
      news.push(`${status.state}: ${status.message}`);
    },
    async writeClipboard() {},
    screenFrame: async () => frame,
  });
}

/** Asks as a phone that has looked up the room. */
async function phone({ origin } = relay) {
  const room = await fetch(`${origin}/v1/relay/lookup/friday`, { headers: ALONE });
  const { roomId, generation } = await room.json();
  return async (
    operation: string,
    payload: object,
    session: string | null = null,
    signal: AbortSignal | null = null,
  ) => {
    const response = await fetch(`${origin}/v1/relay/rooms/${roomId}/${generation}/guest/${operation}`, {
      method: 'POST',
      headers: { ...ALONE, ...(session && { authorization: `Bearer ${session}` }) },
      body: JSON.stringify(payload),
      signal,
    });
    return { status: response.status, body: await response.json() };
  };
}

/** Joins as a guest, who goes on with what he gets. */
async function joinAs(ask: Awaited<ReturnType<typeof phone>>, name = 'Ann'): Promise<string> {
  const { body } = await ask('admission', {});
  const joining = { joinId: newSecret(), resumeSecret: newSecret(), name, expectedRevision: body.revision };
  return (await ask('join', joining)).body.session;
}

/** Resolves when the search runs. It lasts until `end`. */
async function search(ask: Awaited<ReturnType<typeof phone>>, session: string) {
  const { catalog } = trial.services.remoteAuthority.getAuthority();
  const [begun, ended] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  vi.spyOn(catalog, 'searchCatalog').mockImplementationOnce(async (...asked) => {
    begun.resolve();
    await ended.promise;
    return catalog.catalog(...asked);
  });
  const leaving = new AbortController();
  const asked = ask('catalog', { offset: 0, limit: 50, query: 'moon' }, session, leaving.signal);
  await begun.promise;
  return { asked, end: () => ended.resolve(), leave: () => leaving.abort() };
}

const trust = ({ certificate }: RelayProcess) =>
  setDefaultCACertificates([...getCACertificates('bundled'), readFileSync(certificate, 'utf8')]);
const lookup = async () => (await fetch(`${relay.origin}/v1/relay/lookup/friday`)).status;

beforeAll(async () => {
  relay = await startRelay({ pollMs: 1000, ownerTokens: [OWNER_TOKEN] });
});
afterAll(() => relay.end());
beforeEach(() => {
  trust(relay);
  trial = guestsTrial(SHOW, null);
  news = [];
  frame = null;
  client = createClient(relay);
});
afterEach(async () => {
  await relay.trouble('/v1/', null);
  await client.shutdown();
  trial.close();
});

test('a search keeps nobody else waiting, and the end of the room is the end for all', async () => {
  await client.start({ slug: 'friday' });
  expect(client.status()).toMatchObject({ state: 'online', joinUrl: `${relay.origin}/friday` });
  await expect(client.start({ slug: 'friday' })).rejects.toThrow('End the previous session before');
  const ask = await phone();
  const session = await joinAs(ask);
  expect(client.status().guests).toMatchObject([{ name: 'Ann' }]);
  const { asked, end } = await search(ask, session);
  for (let times = 0; times < 3; times += 1) expect(await ask('snapshot', {}, session)).toMatchObject({ status: 200 });
  end();
  expect(await asked).toMatchObject({ status: 200, body: { items: [{ title: 'Paper Moon' }] } });
  await client.stop();
  expect(await ask('admission', {})).toMatchObject({ status: 410 });
  expect([...new Set(news)]).toEqual([
    'starting: Starting your internet session…',
    'online: Session online. Share the singer link to invite your guests.',
    'stopping: Ending your internet session…',
    'stopped: Session ended. Internet singers no longer have access.',
  ]);
});

const refusedBy = async ({ seen }: RelayProcess) =>
  (await seen('/v1/relay/host/reply')).filter(({ status }) => status === 409).length;

test('guests who leave in the middle of a search make nobody else wait for the next one', async () => {
  await client.start({ slug: 'friday' });
  const ask = await phone();
  const session = await joinAs(ask);
  const before = await refusedBy(relay);
  for (let gone = 1; gone <= 6; gone += 1) {
    const { asked, end, leave } = await search(ask, session);
    leave();
    await expect(asked).rejects.toThrow('aborted');
    await vi.waitUntil(async () => (await relay.seen('/v1/relay/rooms/')).at(-1)?.status === 504, { timeout: 10_000 });
    end();
    await vi.waitUntil(async () => (await refusedBy(relay)) === before + gone, { timeout: 10_000 });
  }
  const { asked, end } = await search(ask, session);
  for (let times = 0; times < 3; times += 1) expect(await ask('snapshot', {}, session)).toMatchObject({ status: 200 });
  end();
  expect(await asked).toMatchObject({ status: 200, body: { items: [{ title: 'Paper Moon' }] } });
});

test('a relay that refused a try because the phone had gone is soon served the quick way again', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  await client.start({ slug: 'friday' });
  const ask = await phone();
  const session = await joinAs(ask);
  const gone = await search(ask, session);
  gone.leave();
  await expect(gone.asked).rejects.toThrow('aborted');
  await vi.waitUntil(async () => (await relay.seen('/v1/relay/rooms/')).at(-1)?.status === 504, { timeout: 10_000 });
  const before = await refusedBy(relay);
  gone.end();
  await vi.waitUntil(async () => (await refusedBy(relay)) === before + 1, { timeout: 10_000 });
  await relay.trouble('/v1/relay/host/reply', { answer: json(409, {}), isDone: true, times: 1 });
  expect(await ask('snapshot', {}, session)).toMatchObject({ status: 200 });
  vi.setSystemTime(Date.now() - 2 * 60 * 60_000);
  vi.advanceTimersByTime(60_000);
  expect(await ask('snapshot', {}, session)).toMatchObject({ status: 200 });
  const { asked, end } = await search(ask, session);
  for (let times = 0; times < 3; times += 1) expect(await ask('snapshot', {}, session)).toMatchObject({ status: 200 });
  end();
  expect(await asked).toMatchObject({ status: 200 });
});

test('a relay that wants all answers before the next poll gets them so, and is seldom tried again', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const strict = await startRelay({ takesLateAnswers: false });
  trust(strict);
  const orderly = createClient(strict);
  await orderly.start({ slug: 'friday' });
  const ask = await phone(strict);
  const session = await joinAs(ask);
  const lost = await search(ask, session);
  // It fetches the next calls before the search has ended.
  expect(await lost.asked).toMatchObject({ status: 504 });
  lost.end();
  await vi.waitUntil(async () => (await refusedBy(strict)) === 1, { timeout: 10_000 });

  for (const refused of [2, 3]) {
    expect(await ask('snapshot', {}, session)).toMatchObject({ status: 504 });
    await vi.waitUntil(async () => (await refusedBy(strict)) === refused, { timeout: 10_000 });
    const found = await search(ask, session);
    const snapshot = ask('snapshot', {}, session);
    // Time enough for the next poll.
    await wait(100);
    found.end();
    expect(await found.asked).toMatchObject({ status: 200, body: { items: [{ title: 'Paper Moon' }] } });
    expect(await snapshot).toMatchObject({ status: 200 });
    expect(await refusedBy(strict)).toBe(refused);
    vi.advanceTimersByTime(60_000);
  }
  await orderly.shutdown();
  await strict.end();
});

test('a singer whom the host removes from the show also leaves the list of guests', async () => {
  await client.start({ slug: 'friday' });
  await joinAs(await phone());
  expect(told.guests).toMatchObject([{ name: 'Ann' }]);
  const singerId = told.guests[0]?.singerId ?? '';
  trial.running.perform({ type: 'removeSinger', singerId }, 'host');
  await vi.waitUntil(() => told.guests.length === 0, { timeout: 10_000 });
});

test('answers that are too large for one message go in several', async () => {
  await client.start({ slug: 'friday' });
  const { snapshots } = trial.services.remoteAuthority.getAuthority();
  const long = { singerName: 'ü'.repeat(600_000) };
  vi.spyOn(snapshots, 'snapshot').mockReturnValue(long as never);
  const ask = await phone();
  const answers = await Promise.all([1, 2, 3].map(() => ask('snapshot', {}, newSecret())));
  expect(answers.map(({ body }) => body)).toEqual([long, long, long]);
});

test('while the relay is away the room waits; then its code is back at once, and its guests go on', async () => {
  const patient = await startRelay({ pollMs: 18_000 });
  trust(patient);
  const waiting = createClient(patient);
  await waiting.start({ slug: 'friday' });
  const ask = await phone(patient);
  const session = await joinAs(ask);
  await patient.die();
  await expect.poll(() => waiting.status().state).toBe('reconnecting');
  expect(waiting.status()).toMatchObject({ joinUrl: null, guests: [] });
  await patient.comeBack();
  await vi.waitUntil(() => waiting.status().state === 'online', { timeout: 10_000 });
  expect(await ask('snapshot', {}, session)).toMatchObject({ status: 200 });
  expect(news.slice(-2)).toEqual([
    'reconnecting: Connection lost. Reconnecting… Your requests remain saved.',
    'online: Session online. Singers can reconnect and check their saved requests.',
  ]);
  await waiting.shutdown();
  await patient.end();
});

test('access that ends in the middle of a session is renewed unseen, or later when the relay can’t just now', async () => {
  const strict = await startRelay({ pollMs: 300 });
  trust(strict);
  const lasting = createClient(strict);
  await lasting.start({ slug: 'friday' });
  const ask = await phone(strict);
  for (let times = 0; times < 3; times += 1) {
    await strict.endAccess();
    expect(await ask('admission', {})).toMatchObject({ status: 200 });
    // Only a poll with new access brings this one: then nothing is being renewed any more.
    expect(await ask('admission', {})).toMatchObject({ status: 200 });
  }
  expect(news.filter((text) => text.startsWith('reconnecting') || text.startsWith('failed'))).toEqual([]);

  await strict.trouble('/v1/mobile/hosts', { answer: { ...SORRY, status: 200 }, times: 1 });
  await strict.endAccess();
  await expect
    .poll(() => news.slice(-2))
    .toEqual([expect.stringMatching(/^reconnecting: /), expect.stringMatching(/^online: /)]);
  await strict.endAccess();
  await lasting.stop();
  expect(await ask('admission', {})).toMatchObject({ status: 410 });
  await strict.end();
});

test('with another address the room polls anew at once', async () => {
  const patient = await startRelay({ pollMs: 18_000 });
  trust(patient);
  const moving = createClient(patient);
  await moving.start({ slug: 'friday' });
  const ask = await phone(patient);
  await ask('admission', {});
  const polls = async () => (await patient.seen('/v1/relay/host/poll')).length;
  await expect.poll(polls).toBe(2);
  const before = networkInterfaces();
  const telephone = { address: '192.168.42.7', family: 'IPv4' } as NetworkInterfaceInfo;
  for (const now of [{ ...before, usb: [telephone] }, {}]) {
    const asked = await polls();
    await patient.deadenLines();
    // Sooner, it may be the answer that was just under way.
    await wait(1_000);
    vi.mocked(networkInterfaces).mockReturnValue(now);
    await vi.waitUntil(async () => (await polls()) === asked + 1, { timeout: 10_000 });
    expect(await ask('admission', {})).toMatchObject({ status: 200 });
    await expect.poll(polls).toBe(asked + 2);
  }
  vi.mocked(networkInterfaces).mockReset();
  await moving.shutdown();
  expect(news.filter((text) => text.startsWith('reconnecting'))).toEqual([]);
  await patient.end();
});

test('a room that may have been opened is closed by the next end, as soon as the relay is there', async () => {
  await relay.trouble('/v1/relay/host/open', { answer: SORRY, isDone: true, times: 1 });
  await expect(client.start({ slug: 'friday' })).rejects.toThrow('The relay could not confirm the room opened.');
  expect(client.status().state).toBe('failed');
  expect(await lookup()).toBe(200);
  await relay.trouble('/v1/relay/host/open', { answer: SORRY, times: 1 });
  await expect(client.stop()).rejects.toThrow('Session cleanup is incomplete.');
  expect(client.status().state).toBe('failed');
  await client.stop();
  expect(await lookup()).toBe(404);
  expect(client.status().state).toBe('stopped');
});

const UNCERTAIN = 'The relay could not confirm the room opened. End this attempt and try again once you are online.';
const NO_ROOM = 'The relay could not open a room. Check your network connection and try again.';
const json = (status: number, value: unknown) => ({
  status,
  type: 'Application/JSON; charset=utf-8',
  content: JSON.stringify(value),
});

test.each<[string, string, Trouble['answer'], string, InternetRoomStatus['state']]>([
  ['a code in use', 'relay/host/open', json(409, {}), 'That session name is already in use.', 'stopped'],
  ['a busy relay', 'relay/host/open', json(503, {}), UNCERTAIN, 'failed'],
  ['too many rooms', 'relay/host/open', json(429, {}), UNCERTAIN, 'failed'],
  ['rubbish', 'relay/host/open', json(200, { slug: 'friday' }), UNCERTAIN, 'failed'],
  ['a refusal', 'relay/host/open', json(400, {}), NO_ROOM, 'stopped'],
  ['too many computers', 'mobile/hosts', json(429, {}), 'Room access is temporarily limited.', 'stopped'],
  ['no access', 'mobile/hosts', json(403, {}), 'The room access expired. Start again', 'stopped'],
  ['an endless grant', 'mobile/hosts', json(200, 'x'.repeat(600)), NO_ROOM, 'stopped'],
])('%s keeps the room closed, and the host reads why', async (_, path, answer, sentence, state) => {
  await relay.trouble(`/v1/${path}`, { answer });
  await expect(client.start({ slug: 'friday' })).rejects.toThrow(sentence);
  expect(client.status()).toMatchObject({ state, message: expect.stringContaining(sentence) });
  await relay.trouble(`/v1/${path}`, null);
  await client.stop();
  await client.start({ slug: 'friday' });
  expect(client.status().state).toBe('online');
});

test.each<[string, Trouble['answer'], string]>([
  ['gives no new access just then', json(429, {}), 'Room access is temporarily limited.'],
  ['fails', SORRY, NO_ROOM],
  ['is gone', 'cut', NO_ROOM],
])('a relay that has forgotten this computer and %s leaves nothing to end', async (_, answer, sentence) => {
  await client.start({ slug: 'friday' });
  await client.stop();
  await relay.trouble('/v1/relay/host/open', { answer: json(401, {}), times: 1 });
  await relay.trouble('/v1/mobile/hosts', { answer });
  await expect(client.start({ slug: 'friday' })).rejects.toThrow(sentence);
  expect(client.status().state).toBe('stopped');
  await relay.trouble('/v1/mobile/hosts', null);
  await client.start({ slug: 'friday' });
  expect(client.status().state).toBe('online');
});

test.each<[string, Trouble | null]>([
  ['is open', null],
  ['may be open', { answer: SORRY, isDone: true, times: 1 }],
])('a room that %s is not given up when the relay has forgotten this computer', async (_, trouble) => {
  await relay.trouble('/v1/relay/host/open', trouble);
  await client.start({ slug: 'friday' }).catch(() => {});
  await relay.trouble('/v1/relay/host/', { answer: json(401, {}) });
  await relay.trouble('/v1/mobile/hosts', { answer: json(429, {}) });
  await expect(client.stop()).rejects.toThrow('Session cleanup is incomplete.');
  expect(await lookup()).toBe(200);
  await relay.trouble('/v1/', null);
  await client.stop();
  expect(await lookup()).toBe(404);
});

const TO_END = 'The session needs to be ended before it can reconnect.';

test.each<[string, Trouble, string[]]>([
  ['no answer', { answer: { status: 204, type: '', content: '' } }, [`failed: ${TO_END}`]],
  ['the end', { answer: json(410, {}) }, ['failed: This session has ended. Choose End Session before starting again.']],
  ['no access, also with a new grant', { answer: json(403, {}) }, [`failed: ${TO_END}`]],
  ['a conflict', { answer: json(409, {}), times: 1 }, ['reconnecting', 'online']],
  ['half a text', { answer: { ...json(200, {}), content: '{' }, times: 1 }, ['reconnecting', 'online']],
])('a poll that brings %s', async (_, trouble, expected) => {
  await client.start({ slug: 'friday' });
  await relay.trouble('/v1/relay/host/poll', trouble);
  await vi.waitUntil(() => news.length === 2 + expected.length, { timeout: 10_000 });
  expect(news.slice(2)).toEqual(expected.map((text) => expect.stringContaining(text)));
  await relay.trouble('/v1/relay/host/poll', null);
  await client.stop();
  expect(client.status().state).toBe('stopped');
  expect(await lookup()).toBe(404);
});

test('a show that takes no guests leaves a room that can be ended', async () => {
  vi.spyOn(trial.services.remoteAuthority, 'getAuthority').mockImplementationOnce(() => {
    throw new Error('The disk is full.');
  });
  await expect(client.start({ slug: 'friday' })).rejects.toThrow('The show needs recovery.');
  expect(client.status().state).toBe('failed');
  await client.stop();
  expect(client.status().state).toBe('stopped');
});

test('when the show takes no guests any more, those who are there are out', async () => {
  await client.start({ slug: 'friday' });
  const ask = await phone();
  const session = await joinAs(ask);
  failAuthority();
  expect(client.status()).toMatchObject({ state: 'failed', message: expect.stringContaining('Restart the app') });
  await client.stop();
  await client.start({ slug: 'friday' });
  expect(await (await phone())('snapshot', {}, session)).toMatchObject({ status: 400 });
});

test('the host can end a session that is still starting', async () => {
  await relay.trouble('/v1/relay/host/open', { lateMs: 500 });
  const opened = async () => (await relay.seen('/v1/relay/host/open')).length;
  const before = await opened();
  const starting = client.start({ slug: 'friday' });
  await expect.poll(opened).toBe(before + 1);
  await Promise.all([starting, client.stop(), client.stop()]);
  expect(client.status().state).toBe('stopped');
  await wait(600);
  expect(await lookup()).toBe(404);
});

test('a connection file that the host chooses counts more than what the relay gives to everybody', async () => {
  const chosen = inProfile('from-the-administrator.json');
  writeFileSync(chosen, JSON.stringify({ baseUrl: relay.origin, ownerToken: OWNER_TOKEN }));
  await client.importConnection(chosen);
  const before = await relay.seen('/v1/mobile/hosts');
  await client.start({ slug: 'friday' });
  expect(await relay.seen('/v1/mobile/hosts')).toHaveLength(before.length);
  await expect(client.importConnection(chosen)).rejects.toThrow('End the internet session before');
  await client.stop();
  chmodSync(trial.running.profileFolder, 0o770);
  await expect(client.importConnection(chosen)).rejects.toThrow('Could not install the connection file.');
});

test('a host whose connection file has lost its right can end the room, and choose another file', async () => {
  writeFileSync(inProfile(CONNECTION_FILE), JSON.stringify({ baseUrl: relay.origin, ownerToken: OWNER_TOKEN }), {
    mode: 0o600,
  });
  await client.start({ slug: 'lost-right' });
  await relay.trouble('/v1/relay/host/', { answer: json(401, {}) });
  await vi.waitUntil(() => client.status().state === 'failed', { timeout: 10_000 });
  await client.stop();
  expect(client.status()).toMatchObject({ state: 'stopped', canImportConnection: true });
});

test('quitting waits for a slow relay no longer than it may', async () => {
  await client.start({ slug: 'friday' });
  await relay.trouble('/v1/relay/host/close', { lateMs: 1_500 });
  expect(await Promise.race([client.shutdown(500), wait(1_400)])).toBe(false);
  expect(client.status().available).toBe(false);
});

test('a relay that is slow to end the screen keeps no room open', async () => {
  await client.start({ slug: 'friday' });
  await client.startScreen();
  await relay.trouble('/v1/relay/host/screen', { answer: 'never' });
  expect(await client.shutdown()).toBe(true);
  expect(await lookup()).toBe(404);
});

test('whoever has the link sees the singer screen, until no pictures come any more', async () => {
  await expect(client.startScreen()).rejects.toThrow('Start an internet session before sharing the singer screen.');
  await client.start({ slug: 'friday' });
  frame = Buffer.from([0xff, 0xd8, 0xff, 1]);
  await client.startScreen();
  const [address = '', secret = ''] = client.status().screenUrl?.split('#') ?? [];
  expect(address).toBe(`${relay.origin}/friday/screen`);
  const watch = async () => {
    const headers = { authorization: `Bearer ${secret}` };
    const picture = await fetch(`${relay.origin}/v1/relay/screens/friday`, { headers });
    return [picture.headers.get('x-sequence'), Buffer.from(await picture.arrayBuffer())];
  };
  // A new one comes every second.
  await expect.poll(watch).toEqual([expect.stringMatching(/^[2-9]$/), frame]);
  frame = Buffer.alloc(262_145);
  await vi.waitUntil(() => !client.screenSharing, { timeout: 10_000 });
  expect(news.at(-1)).toContain('Internet screen stopped because its connection or capture was lost.');
  await expect.poll(async () => (await watch())[0]).toBeNull();

  frame = Buffer.from([0xff, 0xd8, 0xff, 2]);
  await client.startScreen();
  await relay.trouble('/v1/relay/host/screen', { answer: SORRY, times: 1 });
  await client.stopScreen();
  expect((await watch())[0]).toBe(null);
});

test('the host reads of a lost screen until he shares it again, unless the room itself has failed', async () => {
  const lost = 'Internet screen stopped because its connection or capture was lost. Try sharing again.';
  frame = Buffer.from([0xff, 0xd8, 0xff, 1]);
  await client.start({ slug: 'friday' });
  await client.startScreen();
  await relay.trouble('/v1/relay/host/screen', { answer: SORRY, times: 1 });
  await vi.waitUntil(() => !client.screenSharing, { timeout: 10_000 });
  await relay.trouble('/v1/relay/host/poll', { answer: SORRY, times: 1 });
  await vi.waitUntil(() => news.some((text) => text.startsWith('reconnecting')), { timeout: 10_000 });
  await vi.waitUntil(() => told.state === 'online', { timeout: 10_000 });
  expect(told.message).toBe(lost);
  await client.startScreen();
  expect(told.message).toBe('Session online. Share the singer link to invite your guests.');

  await relay.trouble('/v1/relay/host/poll', { answer: json(410, {}) });
  await vi.waitUntil(() => told.state === 'failed' && !client.screenSharing, { timeout: 10_000 });
  expect(told.message).toBe('This session has ended. Choose End Session before starting again.');
});
