/*
 * Runs the real HTTPS listener on this computer and talks to it as browsers and as bare TLS
 * sockets. `start` keeps what it started in `listener`, which the hook after each test closes, so
 * a test that starts a second one closes the first itself. What the API in the listener's thread
 * lets through comes back to the `answer` given to `start`; there a test can hold an answer back,
 * delay it or let it fail. Phones are told apart by the loopback address they connect from.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { connect as connectTls, type TLSSocket } from 'node:tls';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import type { GuestCall } from '../guests/answer-guest-call.ts';
import { ask, prepareListener, SESSION } from './https.fixture.ts';
import { type HostReply, type PrivateHttps, type PrivateHttpsOptions, startPrivateHttps } from './private-https.ts';

const LIMITS = { requestsPerMinute: 120, connections: 64, timeoutMs: 10_000 };

const { options, certificate, remove } = prepareListener();
let listener: PrivateHttps | null = null;
afterEach(async () => {
  await listener?.close();
  listener = null;
});
afterAll(remove);

/**
 * `changed` replaces whole options, so a test that narrows one limit has to spread LIMITS around
 * it. Without an `answer`, each call gets status 200 and null.
 */
async function start(
  changed: Partial<PrivateHttpsOptions>,
  answer: (call: GuestCall) => Promise<HostReply> = async () => ({ status: 200, body: null }),
): Promise<string> {
  const api = new URL('./guest-api.ts', import.meta.url);
  listener = await startPrivateHttps({ ...options, limits: LIMITS, ...changed }, { api, answer });
  return listener.origin;
}

const page = (origin: string) => ask(origin, certificate.cert, { path: '/singer' });
const snapshot = (origin: string, body = '{}') =>
  ask(origin, certificate.cert, {
    path: '/api/v1/snapshot',
    body,
    headers: { authorization: `Bearer ${SESSION}` },
  });

async function connectTo(origin: string, from: string): Promise<TLSSocket> {
  const { hostname, port } = new URL(origin);
  const socket = connectTls({
    socket: connect({ host: hostname, port: Number(port), localAddress: from }),
    host: hostname,
    ca: certificate.cert,
  });
  // A connection that the listener destroys can end with an error, and an error without a handler
  // would be thrown and fail the run.
  socket.on('error', () => {});
  await once(socket, 'secureConnect');
  return socket;
}

/** Only who reads a last answer sees the end behind it. */
const closed = (socket: TLSSocket) => new Promise((resolve) => socket.resume().on('close', resolve));

const CERTIFICATE = 'The TLS certificate is expired, not yet valid, or does not cover the hostname.';
const PLACE = 'A specific interface, valid hostname, port and rate limit are required.';

test.each<[string, string, Partial<PrivateHttpsOptions>]>([
  ['all interfaces', PLACE, { address: '0.0.0.0' }],
  ['an address that the whole world reaches', PLACE, { address: '172.32.0.1' }],
  ['the same in IPv6', PLACE, { address: '2001:db8::1' }],
  ['a name in capitals', PLACE, { hostname: 'Room.example' }],
  ['no name', PLACE, { hostname: 'room..example-' }],
  ['a port that doesn’t exist', PLACE, { port: 65_536 }],
  ['another name than the certificate’s', CERTIFICATE, { hostname: 'room.example' }],
  ['another address than the certificate’s', CERTIFICATE, { hostname: '127.0.0.2' }],
  [
    'a build without the page',
    'Invalid singer build dependency.',
    { page: { ...options.page, entry: 'assets/page.js' } },
  ],
])('refuses %s', async (_, sentence, changed) => {
  await expect(start(changed)).rejects.toThrow(sentence);
});

test('a port that is taken is no fault of the application, and free again after a failed start', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  // The system's code has to survive the way out of the thread, or the caller couldn't tell a
  // taken port from a fault.
  await expect(start({ port })).rejects.toMatchObject({ code: 'EADDRINUSE' });
  other.close();
  await once(other, 'close');
  const origin = await start({ port });
  expect((await page(origin)).status).toBe(200);
  await listener?.close();
  // The same port can be had again only if `close` has really released it before it resolves.
  expect(await start({ port })).toBe(origin);
});

test('closes once, and drops who is connected', async () => {
  const origin = await start({});
  const phone = await connectTo(origin, '127.0.0.2');
  // Listens before the close begins, so that the event can't be missed.
  const dropped = closed(phone);
  // The second call comes while the first is still under way, and it has to resolve as well.
  await Promise.all([listener?.close(), listener?.close()]);
  await dropped;
  await expect(page(origin)).rejects.toThrow();
});

// With room for 4, the quiet phone holds 1 connection and the greedy one 3. The page request is
// the fifth: the group of 3 is the largest, `busy` has a request waiting, so `oldestIdle`, the
// first without one, is destroyed. `newest` and `quiet` stay.
test('a full room takes the place of whoever holds most, but lets him have his answers', async () => {
  const asked = Promise.withResolvers<void>();
  const answers = Promise.withResolvers<HostReply>();
  const origin = await start({ limits: { ...LIMITS, connections: 4 } }, () => {
    asked.resolve();
    return answers.promise;
  });
  const quiet = await connectTo(origin, '127.0.0.2');
  const greedy = [];
  for (let count = 0; count < 3; count += 1) greedy.push(await connectTo(origin, '127.0.0.3'));
  const [busy, oldestIdle, newest] = greedy as [TLSSocket, TLSSocket, TLSSocket];
  busy.write(
    `POST /api/v1/snapshot HTTP/1.1\r\nHost: ${new URL(origin).host}\r\nOrigin: ${origin}\r\nContent-Type: application/json\r\n` +
      `Authorization: Bearer ${SESSION}\r\nContent-Length: 2\r\nConnection: close\r\n\r\n{}`,
  );
  // Now the request on `busy` is surely under way when the next connection needs room.
  await asked.promise;
  const dropped = closed(oldestIdle);
  expect((await page(origin)).status).toBe(200);
  await dropped;
  answers.resolve({ status: 200, body: 'answered' });
  // The request said `Connection: close`, so the stream ends behind the answer and `text` can
  // resolve.
  expect(await text(busy)).toContain('answered');
  expect([quiet.closed, newest.closed]).toEqual([false, false]);
});

test('a full room is open to others also when one phone lets all of its connections wait', async () => {
  const origin = await start({ limits: { ...LIMITS, connections: 4 } }, () => new Promise(() => {}));
  const quiet = await connectTo(origin, '127.0.0.2');
  const head = `POST /api/v1/snapshot HTTP/1.1\r\nHost: ${new URL(origin).host}\r\nOrigin: ${origin}\r\n`;
  for (let count = 0; count < 3; count += 1) {
    const greedy = await connectTo(origin, '127.0.0.3');
    // Announces 9 bytes and sends none, so these requests stay unfinished. Where no connection of
    // the largest holder is idle, the oldest of them has to go.
    greedy.write(`${head}Content-Type: application/json\r\nContent-Length: 9\r\n\r\n`);
  }
  // Nothing on this side tells when the heads have arrived, hence the pause.
  await wait(100);
  expect((await page(origin)).status).toBe(200);
  expect(quiet.closed).toBe(false);
});

// The half-sent request is cut after about 2 seconds, while the answer takes 3 and still arrives.
// It comes in quotes because bodies cross over as JSON.
test('time runs while a request arrives, not while the host works on it', async () => {
  const slow = async () => {
    await wait(3_000);
    return { status: 200, body: 'slow' };
  };
  const origin = await start({ limits: { ...LIMITS, timeoutMs: 2_000 } }, slow);
  const halfSent = await connectTo(origin, '127.0.0.2');
  // The empty line that ends the head is missing, so the request is never complete.
  halfSent.write(`POST /api/v1/snapshot HTTP/1.1\r\nHost: ${new URL(origin).host}\r\n`);
  const cut = closed(halfSent);
  const answer = snapshot(origin);
  await cut;
  expect((await answer).text).toBe('"slow"');
});

test('whoever still sends reads the refusal before the connection ends', async () => {
  const origin = await start({});
  const phone = await connectTo(origin, '127.0.0.2');
  const received = text(phone);
  const { host } = new URL(origin);
  phone.write(
    `POST /api/v1/request HTTP/1.1\r\nHost: ${host}\r\nOrigin: ${origin}\r\nContent-Type: application/json\r\nTransfer-Encoding: chunked\r\n\r\n`,
  );
  // It reads nothing before it has sent all.
  for (let count = 0; count < 64; count += 1) {
    // 8000 is the chunk's length in hexadecimal, 32,768 bytes; 64 chunks make 2 MiB that no header
    // announced.
    phone.write(`8000\r\n${'x'.repeat(0x8000)}\r\n`);
    await wait(2);
  }
  phone.write('0\r\n\r\n');
  // Should the connection be reset instead of ended, `text` would reject. The `$` makes sure that
  // nothing follows the refusal.
  expect(await received).toMatch(/^HTTP\/1.1 413 [\s\S]*\r\n\r\n\{"error":"Request could not be completed."\}$/);
});

test('an answer that fails, or is too long, says so and nothing more', async () => {
  // What the thread prints passes here.
  using printed = vi.spyOn(process.stderr, 'write').mockReturnValue(true);
  // Taken in this order, one for each call: a failure, then a body of 2 MiB.
  const replies = [
    () => Promise.reject(new Error('A secret.')),
    async () => ({ status: 200, body: 'x'.repeat(2 * 1024 * 1024) }),
  ];
  const origin = await start({}, () => replies.shift()?.() ?? Promise.reject(new Error('Nobody asked.')));
  expect(await snapshot(origin)).toMatchObject({ status: 500, text: '{"error":"Request could not be completed."}' });
  expect(await snapshot(origin)).toMatchObject({ status: 503, text: '{"error":"Response is unavailable."}' });
  // Neither failure may take the listener down.
  expect((await page(origin)).status).toBe(200);
  // The cause belongs in the host's log, not in the browser's answer. Output of a thread arrives a
  // little later, so this polls.
  await expect.poll(() => printed.mock.calls.join()).toContain('A secret.');
});
