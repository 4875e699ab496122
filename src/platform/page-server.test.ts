import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, type OutgoingHttpHeaders, request } from 'node:http';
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
  writeFileSync(join(folder, 'outside.txt'), 'outside');
  server = await startPageServer(join(folder, 'pages'));
  server.serveMedia(async () => ({ status: 200, headers: {}, body: Buffer.from('a song') }));
  ours = { host: PAGE_HOST, cookie: `${server.cookie.name}=${server.cookie.value}` };
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

async function ask(path: string, headers: OutgoingHttpHeaders): Promise<IncomingMessage> {
  const question = request({ host: '127.0.0.1', port: server.port, path, headers }).end();
  const [answer] = await Promise.race([once(question, 'response'), once(question, 'upgrade')]);
  return answer;
}

test('only our own pages get anything', async () => {
  expect(await text(await ask('/qmr-media/play/1', ours))).toBe('a song');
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
  for (const headers of [...strangers, ours]) {
    expect((await ask('/connection', { ...headers, ...upgrade })).statusCode).toBe(403);
  }
});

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
