/*
 * Starts a real server over a temporary folder and questions it with bare HTTP requests and
 * sockets, as any program on the computer could. The setup fills in the server and the headers of
 * a rightful request, which the tests share and vary. They cover who is let in, how many unknown
 * connections may stay, and which paths lead to no page.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { Agent, type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PAGE_HOST, PAGE_ORIGIN, type PageServer, startPageServer } from './page-server.ts';

const folder = mkdtempSync(join(tmpdir(), 'page-server-'));
let server: PageServer;
let ours: OutgoingHttpHeaders;

beforeAll(async () => {
  mkdirSync(join(folder, 'pages/x'), { recursive: true });
  // Lies beside the page folder, as the target for paths that try to climb out.
  writeFileSync(join(folder, 'outside.txt'), 'outside');
  server = await startPageServer(join(folder, 'pages'));
  // Sends its path back, which shows that "a%20b/1" arrives still encoded.
  server.serveMedia('play', async ({ path }) => ({ status: 200, headers: {}, body: Buffer.from(`song ${path}`) }));
  ours = { host: PAGE_HOST, cookie: `${server.cookie.name}=${server.cookie.value}` };
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

async function ask(path: string, headers: OutgoingHttpHeaders): Promise<IncomingMessage> {
  // Node sends path and Host as they are given; `fetch` would resolve the dots first.
  const question = request({ host: '127.0.0.1', port: server.port, path, headers }).end();
  // An answer with status 101 comes as "upgrade", any other as "response".
  const [answer] = await Promise.race([once(question, 'response'), once(question, 'upgrade')]);
  return answer;
}

test('only our own pages get anything', async () => {
  expect(await text(await ask('/qmr-media/play/a%20b/1', ours))).toBe('song a%20b/1');
  for (const path of ['/qmr-media/other/1', '/qmr-media/']) expect((await ask(path, ours)).statusCode).toBe(404);
  // Each lacks or spoils one thing at least. The last carries the right value under a longer name,
  // which a mere search for the text would let through.
  const strangers = [
    {},
    { host: PAGE_HOST },
    { ...ours, host: `127.0.0.1:${server.port}` },
    { ...ours, origin: 'http://example.com' },
    { ...ours, origin: 'null' },
    { ...ours, cookie: `${server.cookie.name}=` },
    { ...ours, cookie: `other${server.cookie.name}=${server.cookie.value}` },
  ];
  for (const headers of strangers) expect((await ask('/qmr-media/play/1', headers)).statusCode).toBe(403);

  const upgrade = {
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': 'dGhlIHNhbXBsZSBub25jZQ==',
  };
  const opened = await ask('/connection', { ...ours, ...upgrade, origin: PAGE_ORIGIN });
  expect(opened.statusCode).toBe(101);
  opened.destroy();
  // Our own headers without an origin are enough for a plain request, but not for a connection.
  for (const headers of [...strangers, ours]) {
    expect((await ask('/connection', { ...headers, ...upgrade })).statusCode).toBe(403);
  }
});

test('connections of others end at some number, and leave ours alone', async () => {
  // With a single socket kept alive, the second request reuses the first one's, provided the
  // server has left it open.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  const askAgain = async () => {
    const [answer] = await once(
      request({ agent, port: server.port, path: '/qmr-media/play/1', headers: ours }).end(),
      'response',
    );
    // The body has to be read to its end before the agent gets the socket back.
    expect(await text(answer)).toBe('song 1');
    return answer.socket;
  };
  const socket = await askAgain();
  const strangers = await Promise.all(
    Array.from({ length: 100 }, async () => {
      // The server may cut it off, and an error without a listener would end the test run.
      const stranger = connect(server.port, '127.0.0.1').on('error', () => {});
      await once(stranger, 'connect');
      return stranger.resume();
    }),
  );
  // The same socket object, so the connection was not quietly replaced by a new one.
  expect(await askAgain()).toBe(socket);
  // Polled, because the news of a closed socket arrives some time later.
  await expect.poll(() => strangers.filter(({ closed }) => !closed).length).toBeLessThanOrEqual(32);
  agent.destroy();
  for (const stranger of strangers) stranger.destroy();
});

// Some never reach the file code as written: the URL parser already turns "/../outside.txt" into
// "/outside.txt", which the page folder lacks, and reads "//outside.txt" as a host with the path
// "/".
test.each([
  '/../outside.txt',
  '/%2e%2e/outside.txt',
  '/..%2foutside.txt',
  '/..%5coutside.txt',
  '/x/..%2f..%2foutside.txt',
  '//outside.txt',
  '/%00',
  '/%',
  '/',
  '/absent.html',
])('%s is no page', async (path) => {
  expect((await ask(path, ours)).statusCode).toBe(404);
});
