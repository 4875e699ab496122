/*
 * Tests the mirror server over real sockets on the loopback, from the request checks to the
 * streaming, the sharing of places and the restarts. Before each test a server with room for one
 * viewer starts on a free port, and the helper sends its requests to whatever the shared port
 * variable holds. Tests that need other limits build a server of their own and, where they use the
 * helper, point that variable at it.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { hostname } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { SingerScreenFrameHub } from './frame-hub.ts';
import { isLanSingerScreenPeer } from './mirror-requests.ts';
import { SingerScreenServer } from './singer-screen-server.ts';

const HEADER = '--qmr-singer-frame\r\nContent-Type: image/jpeg\r\n\r\n';
const picture = (text: string) => ({
  jpeg: Buffer.from([0xff, 0xd8, ...Buffer.from(text), 0xff, 0xd9]),
  width: 16,
  height: 9,
});

let hub: SingerScreenFrameHub;
let mirror: SingerScreenServer;
let port = 0;

beforeEach(async () => {
  hub = new SingerScreenFrameHub();
  mirror = new SingerScreenServer(hub, {
    maxViewers: 1,
    slowClientMs: 3_000,
    networkCheckMs: 30_000,
    // Finds no network address, so the server listens on the loopback alone.
    discoverAddresses: async () => [],
  });
  await mirror.start(0);
  port = mirror.status().port ?? 0;
});
afterEach(() => mirror.stop());

/**
 * The local address lets one computer pose as several viewers, and without an agent no connection
 * is reused between requests. It resolves with the headers, while a stream's body is still open.
 */
async function ask(
  path: string,
  headers: OutgoingHttpHeaders = {},
  method = 'GET',
  localAddress = '127.0.0.1',
): Promise<IncomingMessage> {
  const asked = request({ host: '127.0.0.1', port, path, method, headers, localAddress, agent: false });
  asked.end();
  const [response] = await once(asked, 'response');
  return response;
}

// Two rows pass thanks to normalising: the query after the script's name is ignored, and the
// computer's name may have capitals and a final dot.
test.each<[string, number, string, OutgoingHttpHeaders?, string?]>([
  ['the page', 200, '/'],
  ['its script', 200, '/screen.js?new'],
  ['what isn’t there', 404, '/settings.json'],
  ['a target that names another host', 400, '//elsewhere/'],
  ['a body', 400, '/', { 'content-length': 1 }],
  ['a change', 405, '/', {}, 'POST'],
  ['a foreign name', 403, '/', { host: 'rebound.example:PORT' }],
  ['another port', 403, '/', { host: 'localhost:1' }],
  ['this computer’s name', 200, '/', { host: `${hostname().toUpperCase()}.local.:PORT` }],
  ['a page from elsewhere', 403, '/status', { origin: 'http://elsewhere.example' }],
  ['a stream that nobody watches', 200, '/stream', {}, 'HEAD'],
])('%s: %i', async (_, status, path, headers = {}, method = 'GET') => {
  // The table is built before a server has its port, so PORT is filled in here.
  const own = Object.entries(headers).map(([name, value]) => [name, String(value).replace('PORT', String(port))]);
  const response = await ask(path, Object.fromEntries(own), method);
  expect(response.statusCode).toBe(status);
  // Holds for the stream's HEAD as well, which answers 200 without taking the single place.
  expect(mirror.viewers).toBe(0);
  response.destroy();
});

test.each([
  ['192.168.1.9', true],
  ['::ffff:100.64.0.1', true],
  ['172.32.0.1', false],
  ['203.0.113.7', false],
  ['fe80::1%eth0', true],
  ['2001:db8::1', false],
  [undefined, false],
])('%s may look: %s', (address, may) => expect(isLanSingerScreenPeer(address)).toBe(may));

test('a viewer gets each picture at once, with the next part’s header behind it, and one more is refused', async () => {
  const stream = await ask('/stream');
  let seen = '';
  stream.on('data', (data: Buffer) => {
    seen += data.toString('latin1');
  });
  const packet = (text: string) => `${picture(text).jpeg.toString('latin1')}\r\n${HEADER}`;
  // Three pieces mean two headers: one part has been sent and the next one opened before anything
  // is published.
  await expect.poll(() => seen.split(HEADER).length).toBe(3);
  hub.publish(picture('one'));
  await expect.poll(() => seen.endsWith(packet('one'))).toBe(true);
  hub.publish(picture('two'));
  await expect.poll(() => seen.endsWith(packet('one') + packet('two'))).toBe(true);
  expect((await ask('/stream')).statusCode).toBe(503);

  // Listens before the stop, which cuts the open response; an error that nobody hears would be
  // thrown.
  const ended = new Promise((resolve) => stream.on('error', resolve));
  await mirror.stop();
  await ended;
  expect(mirror.status()).toMatchObject({ state: 'stopped', port: null, urls: [], viewers: 0 });
});

test('who watches on many screens makes room for others, and who has silent connections, too', async () => {
  const shared = new SingerScreenServer(hub, {
    maxViewers: 4,
    slowClientMs: 3_000,
    networkCheckMs: 30_000,
    discoverAddresses: async () => [],
  });
  onTestFinished(() => shared.stop());
  await shared.start(0);
  port = shared.status().port ?? 0;
  const watch = async (address: string) => {
    const stream = await ask('/stream', {}, 'GET', address);
    stream.on('error', () => {}).resume();
    return stream.statusCode;
  };
  // A single address may fill all four places while nobody else wants one; its fifth request is
  // refused.
  for (let times = 0; times < 4; times += 1) expect(await watch('127.0.0.1')).toBe(200);
  expect(await watch('127.0.0.1')).toBe(503);
  // With four viewers a listener's connection limit is 32, the larger of 32 and 3 × 4 + 16 = 28,
  // so 40 silent ones go beyond it.
  const silent = Array.from({ length: 40 }, () => connect({ port, host: '127.0.0.1' }).on('error', () => {}));
  onTestFinished(() => silent.forEach((socket) => void socket.destroy()));
  await Promise.all(silent.map((socket) => once(socket, 'connect')));
  // Each newcomer gets a place although all four are taken, and the count stays at four. After
  // that the four addresses share the places evenly, so neither a second one for the first address
  // nor one for a fifth is granted.
  for (const address of ['127.0.0.2', '127.0.0.3', '127.0.0.4']) expect(await watch(address)).toBe(200);
  for (const address of ['127.0.0.1', '127.0.0.5']) expect(await watch(address)).toBe(503);
  expect(shared.viewers).toBe(4);
});

test('a check of the network that waited for its turn doesn’t bring back what was switched off meanwhile', async () => {
  let discovery = Promise.resolve<readonly string[]>([]);
  const other = new SingerScreenServer(hub, {
    maxViewers: 1,
    slowClientMs: 3_000,
    networkCheckMs: 20,
    discoverAddresses: () => discovery,
  });
  await other.start(0);
  // Discovery now takes 100 ms and holds up the second start. The check due after 20 ms therefore
  // queues behind the stop, and finds no port when its turn comes.
  discovery = wait(100, []);
  void other.start(other.status().port ?? 0);
  await other.stop();
  await wait(50);
  expect(other.status().state).toBe('stopped');
});

test('a taken port is told, and works once it is free', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const taken = (other.address() as AddressInfo).port;
  // The server from the setup gives up its old port before it tries the new one, which is why no
  // address is left after the failure.
  await expect(mirror.start(taken)).rejects.toThrow('Singer screen port is already in use. Choose another port.');
  expect(mirror.status()).toMatchObject({ state: 'failed', urls: [] });
  other.close();
  await once(other, 'close');
  await mirror.start(taken);
  expect(mirror.status()).toMatchObject({ state: 'listening', urls: [`http://127.0.0.1:${taken}`] });
});
