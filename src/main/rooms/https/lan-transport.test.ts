import { once } from 'node:events';
import { Agent, request } from 'node:https';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { MAX_PHOTO_BODY_BYTES } from '../../../remote/guest-photo.ts';
import { type GuestAuthority, JoinRevisionConflict } from '../guests/guest-authority.ts';
import { type Asked, ask, prepareListener, SESSION } from './https.fixture.ts';
import { startLanTransport } from './lan-transport.ts';
import type { PrivateHttps } from './private-https.ts';

/** On a busy computer 200 phones at once take longer than a single one may. */
vi.mock(import('./private-https.ts'), async (original) => {
  // The original is loaded inside the factory and wrapped. Only timeoutMs changes, from 10 to 60
  // seconds; the other limits stay those of the transport, so the test of 121 requests still meets
  // the real one.
  const { startPrivateHttps } = await original();
  const startPatiently: typeof startPrivateHttps = ({ limits, ...options }, api) =>
    startPrivateHttps({ ...options, limits: { ...limits, timeoutMs: 60_000 } }, api);
  return { startPrivateHttps: startPatiently };
});

const REFUSED = '{"error":"Request could not be completed."}';

/**
 * Shared by the tests: whoever compares it must empty it first.
 */
const calls: string[] = [];
/**
 * The name is noted before the session is tested, so calls that end in a refusal are recorded too.
 */
const answerGuest = (name: string) => (session: unknown) => {
  calls.push(name);
  if (session !== SESSION) throw new Error('Guest access denied.');
  return { name };
};
/** Knows one guest, and no invitation. */
const authority = {
  ...Object.fromEntries(
    ['snapshot', 'catalog', 'searchCatalog', 'submit', 'submitPhoto'].map((name) => [name, answerGuest(name)]),
  ),
  // Leads to the 409 in the table, the one refusal there with a status that tells the guest more.
  join: () => {
    throw new JoinRevisionConflict();
  },
  outcome: () => null,
} as unknown as GuestAuthority;

const prepared = prepareListener();
let room: PrivateHttps;
beforeAll(async () => {
  // The prepared port is 0, so the system picks a free one, and room.origin is the only place to
  // learn it.
  room = await startLanTransport({ ...prepared.options, pagesFolder: prepared.folder, authority });
});
afterAll(async () => {
  await room.close();
  prepared.remove();
});

let phones = 1;
const askRoom = (asked: Asked) => ask(room.origin, prepared.certificate.cert, asked);
/** Each with an address of its own, or they would be too many requests. */
const newAddress = () => {
  phones += 1;
  return `127.0.${phones >> 8}.${phones & 255}`;
};

const guest = { authorization: `Bearer ${SESSION}` };
const join = { invitation: 'i', joinId: 'j', resumeSecret: 'r', name: 'Ana', expectedRevision: 1 };
/**
 * JSON allows spaces at its end, so the value stays the same while the body gets exactly the
 * wanted length. The texts here are plain ASCII, where characters and bytes count alike.
 */
const padded = (value: unknown, length: number) => JSON.stringify(value).padEnd(length);
/**
 * A string is sent as it is, which lets the table send broken JSON, an empty body or a padded one.
 */
const api = (operation: string, body: unknown, headers = {}) => ({
  path: `/api/v1/${operation}`,
  body: typeof body === 'string' ? body : JSON.stringify(body),
  headers,
});

// Each row has a title, the expected status and the request. Limits are tested from both sides:
// 8192 bytes pass and 8193 get 413, and the same for the largest photo and one byte more.
test.each<[string, number, Asked]>([
  ['the page', 200, { path: '/singer' }],
  ['the page, for somebody who adds a slash', 200, { path: '/singer/' }],
  ['a file of the page', 200, { path: '/assets/page.css' }],
  ['a file that belongs to another page', 404, { path: '/assets/other.js' }],
  ['a path below the page', 404, { path: '/singer/deeper' }],
  ['a file with a query', 400, { path: '/assets/page.js?new' }],
  ['the page from a page elsewhere', 403, { path: '/singer', headers: { origin: 'https://elsewhere.example' } }],
  ['a GET with an empty body', 200, { path: '/singer', headers: { 'content-length': 0 } }],
  ['a GET with a body', 400, { path: '/singer', headers: { 'content-length': 2 } }],
  ['a GET that may have a body', 400, { path: '/singer', headers: { 'transfer-encoding': 'chunked' } }],
  ['a GET of the API', 404, { path: '/api/v1/snapshot' }],
  ['a foreign name', 403, { path: '/singer', headers: { host: 'rebound.example' } }],
  ['a call', 200, api('snapshot', {}, guest)],
  ['a call without Origin', 403, { path: '/api/v1/snapshot', method: 'POST' }],
  ['a call from a page elsewhere', 403, api('snapshot', {}, { ...guest, origin: 'https://elsewhere.example' })],
  ['another method', 400, { ...api('snapshot', {}, guest), method: 'PUT' }],
  ['a charset', 200, api('snapshot', {}, { ...guest, 'content-type': 'application/json ; charset=UTF-8' })],
  ['plain text', 400, api('snapshot', {}, { ...guest, 'content-type': 'text/plain' })],
  ['a call with a query', 400, api('snapshot?new', {}, guest)],
  ['an unknown call', 404, api('settings', {}, guest)],
  ['a name that every object has', 404, api('constructor', {}, guest)],
  ['a list', 400, api('snapshot', [], guest)],
  ['no JSON', 400, api('snapshot', '{', guest)],
  ['an empty body', 400, api('snapshot', '', guest)],
  ['a key too many', 400, api('snapshot', { a: 1 }, guest)],
  ['a key too few', 400, api('catalog', { offset: 0 }, guest)],
  ['a guest whom nobody knows', 400, api('snapshot', {}, { authorization: `Bearer ${'x'.repeat(43)}` })],
  ['a session that can’t be one', 400, api('snapshot', {}, { authorization: 'Bearer short' })],
  ['a show that changed before the guest joined', 409, api('join', join)],
  ['a guest who joins again', 400, api('join', join, guest)],
  ['a command that nobody knows', 200, api('outcome', { commandId: 'c' }, guest)],
  ['a query that is no text', 400, api('catalog', { offset: 0, limit: 9, query: 7 }, guest)],
  ['the longest call', 200, api('snapshot', padded({}, 8192), guest)],
  ['a longer one', 413, api('snapshot', padded({}, 8193), guest)],
  [
    'a longer one that doesn’t say so',
    413,
    api('snapshot', padded({}, 90_000), { ...guest, 'transfer-encoding': 'chunked' }),
  ],
  ['the largest photo', 200, api('photo', padded({ command: 1 }, MAX_PHOTO_BODY_BYTES), guest)],
  ['a larger one', 413, api('photo', padded({ command: 1 }, MAX_PHOTO_BODY_BYTES + 1), guest)],
  ['a photo of lists in lists', 400, api('photo', `{"command":${'['.repeat(9_000)}${']'.repeat(9_000)}}`, guest)],
  ['a photo from nobody', 400, api('photo', padded({ command: 1 }, MAX_PHOTO_BODY_BYTES))],
])('%s: %i', async (_, status, asked) => {
  // An address for each row keeps the table from using up the 120 requests that one address has in
  // a minute.
  const received = await askRoom({ ...asked, from: newAddress() });
  expect(received.status).toBe(status);
  expect(received.headers).toMatchObject({ 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' });
  // A refusal must not tell its reason, so the text is the same for each of these statuses. The
  // 409 is left out, and so is an answer without a body.
  if (status >= 400 && status !== 409 && received.text !== '') expect(received.text).toBe(REFUSED);
});

test('the search answers only who looks for something', async () => {
  calls.length = 0;
  // Asked one after the other, since the order of the recorded calls is compared: the empty query
  // goes to catalog, "abba" to searchCatalog.
  for (const query of ['', 'abba']) await askRoom(api('catalog', { offset: 0, limit: 9, query }, guest));
  expect(calls).toEqual(['catalog', 'searchCatalog']);
});

test('what is sent wrong stays away from the main loop', async () => {
  calls.length = 0;
  await askRoom(api('snapshot', { a: 1 }, guest));
  await askRoom(api('request', { command: 1, more: 1 }, guest));
  await askRoom(api('request', { command: 1 }));
  expect(calls).toEqual([]);
});

test('photos come one after the other', async () => {
  const photo = api('photo', { command: 1 }, guest);
  // A request by hand, because ask sends the whole body at once. This one has to stay half sent,
  // so that the API is still reading it when the next photo comes.
  const first = request(`${room.origin}${photo.path}`, {
    method: 'POST',
    headers: { ...guest, origin: room.origin, 'content-type': 'application/json' },
    ca: prepared.certificate.cert,
    localAddress: newAddress(),
    agent: false,
  });
  const answer = once(first, 'response');
  first.write('{"command":');
  // Repeated until the first photo has passed its snapshot proof and is being read; before that,
  // another photo may get 200. A new address each time makes sure that the 429 comes from the
  // photo and not from the request rate.
  await expect.poll(async () => (await askRoom({ ...photo, from: newAddress() })).status).toBe(429);
  // Together with the first part this gives {"command":1}, a complete call.
  first.end('1}');
  const [response] = await answer;
  expect(response.statusCode).toBe(200);
  // The body isn't of interest, but unread it would hold the connection open.
  response.resume();
  // Shows that the place for a photo is free again after the first was read.
  expect((await askRoom(photo)).status).toBe(200);
});

test('200 phones ask at the same time, 30 load the page together, and each has its answer', async () => {
  const asking = Array.from({ length: 200 }, () => askRoom({ ...api('snapshot', {}, guest), from: newAddress() }));
  const loading = Array.from({ length: 30 }, async () => {
    const from = newAddress();
    // Up to six connections that are kept and used again, much as a browser loads a page: first
    // the page itself, then its two files side by side.
    const agent = new Agent({ keepAlive: true, maxSockets: 6 });
    const page = await askRoom({ path: '/singer', from, agent });
    const files = ['/assets/page.js', '/assets/page.css'].map((path) => askRoom({ path, from, agent }));
    const received = [page, ...(await Promise.all(files))];
    agent.destroy();
    return received;
  });
  const received = [...(await Promise.all(asking)), ...(await Promise.all(loading)).flat()];
  // 200 calls and 30 times three files make 290 answers.
  expect(received.map(({ status }) => status)).toEqual(Array(290).fill(200));
});

test('the 121st request of a minute is refused, whatever it asks, and others go on', async () => {
  const from = newAddress();
  const agent = new Agent({ keepAlive: true });
  const statuses: unknown[] = [];
  // From 0 to 120 is 121 requests, half for a page and half for nothing, since a 404 counts as
  // well. The listener ends a connection after 100 requests, so the agent needs a second one: the
  // limit goes by address, not by connection.
  for (let count = 0; count <= 120; count += 1) {
    const path = count % 2 === 0 ? '/singer' : '/nothing';
    statuses.push((await askRoom({ path, from, agent })).status);
  }
  agent.destroy();
  // The first 429 at index 120 means that the 120 requests before it were let through.
  expect(statuses.indexOf(429)).toBe(120);
  expect((await askRoom({ path: '/singer', from: newAddress() })).status).toBe(200);
});
