/*
 * Runs `askService` against a real HTTP service on this machine, where each path answers in one
 * good or troubled way, so that a test names a path and expects a value or a failure reason. The
 * service is started once, shared by the tests, and keeps the requests it receives in
 * `service.seen`. `ask` supplies a complete question with a generous deadline, and a test changes
 * just the parts that it is about.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Answer, json } from '../../test/service/exchange.ts';
import { type Service, startService } from '../../test/service/service.ts';
import { askService, type ServiceQuestion } from './ask-service.ts';

let service: Service;

const moved = (location: string, status = 302): Answer => ({ status, type: '', content: '', headers: { location } });

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the origin used in the answers below is known
  // only after the start.
  service = await startService({ names: ['localhost'], port: 0 });
  const good = { status: 200, type: 'application/json; charset=utf-8', content: '{"name": "Юрій"}' };
  // Two bodies are broken UTF-8 in different ways: "/latin" holds a lone 0xE9 byte, and "/cut"
  // stops after the first of the two bytes of "é", which shows only when the decoder is flushed at
  // the end.
  const answers: Readonly<Record<string, Answer>> = {
    '/good': good,
    '/denied': json({}, 403),
    '/page': { ...good, type: 'text/html' },
    '/long': json(' '.repeat(5000)),
    '/latin': { ...good, content: Buffer.from('"Caf\xe9"', 'latin1') },
    '/cut': { ...good, content: Buffer.from('"Café"').subarray(0, 5) },
    '/moved': moved('/good'),
    '/elsewhere': moved(`${service.origin.replace('127.0.0.1', 'localhost')}/good`, 307),
    '/round': moved('/round'),
  };
  for (const [path, answer] of Object.entries(answers)) service.answer(path, answer);
  for (const trouble of ['never', 'half', 'drops', 'endless'] as const) {
    service.answer(`/${trouble}`, good);
    service.trouble(`/${trouble}`, { answer: trouble });
  }
});
afterAll(() => service[Symbol.asyncDispose]());

async function ask(path: string, change: Partial<ServiceQuestion> = {}): Promise<unknown> {
  await using reply = await askService({
    address: service.origin + path,
    method: 'GET',
    headers: { accept: 'application/json', authorization: 'Bearer secret' },
    body: null,
    longestMs: 10_000,
    longestSilenceMs: null,
    signal: null,
    redirects: null,
    ...change,
  });
  // Needs no await before the reply is disposed of: reading locks the body at once, and disposal
  // cancels only a body that isn't locked.
  return reply.status === 200 ? reply.json({ types: ['application/json'], largest: 100 }) : reply.status;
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
  ['/half', 'unreachable'],
  ['/moved', 'redirect'],
])('a reply like %s is refused for its %s', async (path, reason) => {
  await expect(ask(path)).rejects.toMatchObject({ reason });
});

// The silence timer starts anew for each part, so the whole reply may last longer than 1500 ms.
test('a reply may take its time as long as something comes', async () => {
  expect(await ask('/drops', { longestMs: null, longestSilenceMs: 1500 })).toEqual({ name: 'Юрій' });
});

test.each(['/never', '/drops'])('the deadline and the caller end a reply like %s', async (path) => {
  await expect(ask(path, { longestMs: 200 })).rejects.toMatchObject({ reason: 'too-long' });
  await expect(ask(path, { longestMs: null, longestSilenceMs: 20 })).rejects.toMatchObject({ reason: 'too-long' });
  // The caller's signal is looked at before the deadlines, hence "cancelled" and not "too-long".
  await expect(ask(path, { signal: AbortSignal.timeout(200) })).rejects.toMatchObject({ reason: 'cancelled' });
});

test('only approved redirects are followed; secrets stay with the service, and each hears who asks', async () => {
  const seen: string[] = [];
  const redirects = {
    most: 1,
    // `seen` grows with each call, also across questions: "/moved" makes it 1, the first
    // "/elsewhere" 2, and the second 3, which is when localhost is no longer approved.
    approve(address: URL) {
      seen.push(address.hostname);
      return address.hostname !== 'localhost' || seen.length < 3;
    },
  };
  expect(await ask('/moved', { redirects })).toEqual({ name: 'Юрій' });
  expect(service.seen.at(-1)?.headers.authorization).toBe('Bearer secret');
  expect(await ask('/elsewhere', { redirects })).toEqual({ name: 'Юрій' });
  // The last request is the one that followed the redirect: localhost counts as another origin,
  // although the same service answers there.
  const { headers } = service.seen.at(-1) ?? {};
  expect([headers?.host, headers?.accept]).toEqual([expect.stringMatching(/^localhost:/), 'application/json']);
  expect(headers?.authorization).toBeUndefined();
  expect(headers?.['user-agent']).toMatch(/^[a-z-]+\/\d+\.\d+\.\d+$/);
  const before = service.seen.length;
  await expect(ask('/elsewhere', { redirects })).rejects.toMatchObject({ reason: 'redirect' });
  // One more request, for "/elsewhere" itself; the refused address was never asked.
  expect(service.seen).toHaveLength(before + 1);
  // The first redirect is followed and the second exceeds `most`.
  await expect(ask('/round', { redirects })).rejects.toMatchObject({ reason: 'redirect' });
  // Redirects are followed for GET alone, so a POST body is never sent on.
  await expect(ask('/moved', { redirects, method: 'POST', body: '{}' })).rejects.toMatchObject({ reason: 'redirect' });
});

test('a service that is not there is unreachable', async () => {
  await expect(ask('', { address: 'http://127.0.0.1:1/' })).rejects.toMatchObject({ reason: 'unreachable' });
});
