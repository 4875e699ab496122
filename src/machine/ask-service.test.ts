import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askService, type ServiceQuestion } from './ask-service.ts';

const json = { 'content-type': 'application/json; charset=utf-8' };
const asked: { readonly host: string; readonly headers: IncomingMessage['headers'] }[] = [];

const answers: Readonly<Record<string, (response: ServerResponse) => unknown>> = {
  '/good': (response) => response.writeHead(200, json).end('{"name": "Юрій"}'),
  '/denied': (response) => response.writeHead(403, json).end('{}'),
  '/page': (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('{}'),
  '/long': (response) => response.writeHead(200, { ...json, 'content-length': 5000 }).end(' '.repeat(5000)),
  '/endless': (response) => {
    response.writeHead(200, json);
    const timer = setInterval(() => response.write(' '.repeat(100)), 5);
    response.on('close', () => clearInterval(timer));
  },
  '/latin': (response) => response.writeHead(200, json).end(Buffer.from('"Caf\xe9"', 'latin1')),
  '/cut': (response) => response.writeHead(200, json).end(Buffer.from('"Café"').subarray(0, 5)),
  '/silent': () => {},
  '/slow': (response) => void response.writeHead(200, json).write('{'),
  '/drops': async (response) => {
    response.writeHead(200, json);
    for (const drop of ['"drop', ' by', ' drop', '"']) {
      response.write(drop);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    response.end();
  },
  '/broken': (response) => {
    response.writeHead(200, { ...json, 'content-length': 100 }).write('{');
    setTimeout(() => response.destroy(), 50);
  },
  '/moved': (response) => response.writeHead(302, { location: '/good' }).end(),
  '/elsewhere': (response) => response.writeHead(307, { location: `http://localhost:${port()}/good` }).end(),
  '/round': (response) => response.writeHead(302, { location: '/round' }).end(),
};

const server = createServer((request, response) => {
  asked.push({ host: request.headers.host ?? '', headers: request.headers });
  answers[request.url ?? '']?.(response);
});
const port = () => (server.address() as AddressInfo).port;

beforeAll(async () => {
  server.listen(0);
  await once(server, 'listening');
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

async function ask(path: string, change: Partial<ServiceQuestion> = {}): Promise<unknown> {
  await using reply = await askService({
    address: `http://127.0.0.1:${port()}${path}`,
    method: 'GET',
    headers: { accept: 'application/json', authorization: 'Bearer secret' },
    body: null,
    longestMs: 10_000,
    longestSilenceMs: null,
    signal: null,
    redirects: null,
    ...change,
  });
  return reply.status === 200 ? reply.json({ types: ['application/json'], largest: 1000 }) : reply.status;
}

test('a reply is read as it was agreed; its status is for the caller to judge', async () => {
  expect(await ask('/good')).toEqual({ name: 'Юрій' });
  expect(await ask('/denied')).toBe(403);
});

test.each([
  ['/page', 'type'],
  ['/long', 'length'],
  ['/endless', 'length'],
  ['/latin', 'text'],
  ['/cut', 'text'],
  ['/broken', 'unreachable'],
  ['/moved', 'redirect'],
])('a reply like %s is refused for its %s', async (path, reason) => {
  await expect(ask(path)).rejects.toMatchObject({ reason });
});

test('a reply may take its time as long as something comes', async () => {
  expect(await ask('/drops', { longestMs: null, longestSilenceMs: 200 })).toBe('drop by drop');
});

test.each(['/silent', '/slow'])('the deadline and the caller end a reply like %s', async (path) => {
  await expect(ask(path, { longestMs: 200 })).rejects.toMatchObject({ reason: 'too-long' });
  await expect(ask(path, { longestMs: null, longestSilenceMs: 200 })).rejects.toMatchObject({ reason: 'too-long' });
  await expect(ask(path, { signal: AbortSignal.timeout(200) })).rejects.toMatchObject({ reason: 'cancelled' });
});

test('only approved redirects are followed, and secrets stay with the service', async () => {
  const seen: string[] = [];
  const redirects = {
    most: 1,
    approve(address: URL) {
      seen.push(address.hostname);
      return address.hostname !== 'localhost' || seen.length < 3;
    },
  };
  expect(await ask('/moved', { redirects })).toEqual({ name: 'Юрій' });
  expect(asked.at(-1)?.headers.authorization).toBe('Bearer secret');
  expect(await ask('/elsewhere', { redirects })).toEqual({ name: 'Юрій' });
  expect(asked.at(-1)).toMatchObject({ host: `localhost:${port()}`, headers: { accept: 'application/json' } });
  expect(asked.at(-1)?.headers.authorization).toBeUndefined();
  const before = asked.length;
  await expect(ask('/elsewhere', { redirects })).rejects.toMatchObject({ reason: 'redirect' });
  expect(asked).toHaveLength(before + 1);
  await expect(ask('/round', { redirects })).rejects.toMatchObject({ reason: 'redirect' });
  await expect(ask('/moved', { redirects, method: 'POST', body: '{}' })).rejects.toMatchObject({ reason: 'redirect' });
});

test('a service that is not there is unreachable', async () => {
  await expect(ask('', { address: 'http://127.0.0.1:1/' })).rejects.toMatchObject({ reason: 'unreachable' });
});
