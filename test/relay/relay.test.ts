/*
 * Plays both host and phone against a real relay process over HTTPS, to hold the relay to its
 * promises about calls, rooms, crashes and lost answers. All tests share one relay, so each opens
 * a room under a code of its own. The helpers go from a proof to a token, from the token to an
 * open room, and from there to the calls of either side.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type RelayProcess, startRelay } from './start-relay.ts';

let relay: RelayProcess;
let proof = '';
beforeAll(async () => {
  relay = await startRelay({ pollMs: 1000 });
  setDefaultCACertificates([...getCACertificates(), readFileSync(relay.certificate, 'utf8')]);
});
afterAll(() => relay.end());
// The proof stands for a computer: a new one for each test makes it a different host from the one
// before.
beforeEach(() => {
  proof = randomBytes(32).toString('base64url');
});

interface Reply {
  readonly status: number;
  // biome-ignore lint/suspicious/noExplicitAny: what is in it is what these tests look at.
  readonly body: any;
}

/**
 * Without a token it asks as a page of the relay would, with an origin. An empty body, as after a
 * 204, stays an empty string, since parsing it would throw.
 */
async function post(path: string, body: unknown, bearer: string | null = null): Promise<Reply> {
  const response = await fetch(relay.origin + path, {
    method: 'POST',
    headers: bearer === null ? { origin: relay.origin } : { authorization: `Bearer ${bearer}` },
    body: JSON.stringify(body),
  });
  const text = await response.text();
  return { status: response.status, body: text && JSON.parse(text) };
}
const access = async () => (await post('/v1/mobile/hosts', { deviceProof: proof })).body.token as string;
async function open(slug: string) {
  const token = await access();
  const { body } = await post('/v1/relay/host/open', { slug, openId: randomUUID() }, token);
  const room = { roomId: body.roomId, generation: body.generation };
  return {
    room,
    host: (action: string, more: object = {}) => post(`/v1/relay/host/${action}`, { ...room, ...more }, token),
    ask: (operation: string, payload: object) =>
      post(`/v1/relay/rooms/${room.roomId}/${room.generation}/guest/${operation}`, payload),
  };
}
const lookup = async (code: string) => (await fetch(`${relay.origin}/v1/relay/lookup/${code}`)).status;

test('a call reaches the host and its reply the phone, also after the next poll; then the room ends for both', async () => {
  const { host, ask } = await open('friday');
  const [first, second] = [ask('admission', {}), ask('resume', { resumeSecret: 'a' })];
  const calls = (await host('poll')).body.requests;
  // The two calls may arrive in one poll or in two, so polls go on until both are there.
  while (calls.length < 2) calls.push(...(await host('poll')).body.requests);
  // Left waiting on purpose: the replies below arrive after this next poll has begun and must
  // still count.
  const empty = host('poll');
  const reply = (index: number, status: number) => ({ requestId: calls[index].requestId, status, body: { index } });
  // Replies go in the reverse order and one at a time, so they can only be matched by their id.
  expect(await host('reply', { responses: [reply(1, 400)] })).toEqual({ status: 200, body: { ok: true } });
  expect(await host('reply', { responses: [reply(0, 200)] })).toEqual({ status: 200, body: { ok: true } });
  // A call takes one reply; the second finds nothing that waits.
  expect(await host('reply', { responses: [reply(0, 200)] })).toMatchObject({ status: 409 });
  // Either call may have come first in the poll, so the order of the two is left open.
  expect(await Promise.all([first, second])).toEqual(
    expect.arrayContaining([
      { status: 200, body: { index: 0 } },
      { status: 400, body: { index: 1 } },
    ]),
  );
  expect((await empty).body.requests).toEqual([]);

  const unanswered = ask('admission', {});
  // Takes the call, so that the room closes while the host owes an answer.
  await host('poll');
  expect(await host('close')).toMatchObject({ status: 204 });
  expect(await unanswered).toMatchObject({ status: 410 });
  expect(await host('poll')).toMatchObject({ status: 410 });
  expect(await lookup('friday')).toBe(404);
});

test('one answer to a poll holds at most 8 calls and one of two photos', async () => {
  const { host, ask } = await open('photos');
  // Two photos of 351,000 characters each and nine small calls, 11 in all.
  const asked = [0, 1].map(() => ask('photo', { command: 'x'.repeat(351_000) }));
  asked.push(...Array.from({ length: 9 }, () => ask('admission', {})));
  // Time for all the calls to reach the relay, so that the first poll finds them waiting together.
  await new Promise((resolve) => setTimeout(resolve, 300));
  const counts = [];
  for (let left = asked.length; left > 0; ) {
    const { requests } = (await host('poll')).body;
    counts.push(requests.length);
    left -= requests.length;
    // Everything taken is answered at once, so each asker gets its 200 at the end.
    await host('reply', {
      responses: requests.map(({ requestId }: Reply['body']) => ({ requestId, status: 200, body: {} })),
    });
  }
  expect(Math.max(...counts)).toBeLessThanOrEqual(8);
  // 11 calls at no more than 8 a poll need at least two.
  expect(counts.length).toBeGreaterThanOrEqual(2);
  for (const { status } of await Promise.all(asked)) expect(status).toBe(200);
});

test('after a crash of either side a computer has its code again, and nobody else gets it', async () => {
  const before = await open('our-bar');
  await relay.die();
  await relay.comeBack();
  // The room and the token are both in the ledger, so the host goes on without opening again.
  expect(await before.host('poll')).toMatchObject({ status: 200 });
  // The same proof opens the code anew, which gives a new generation; calls to the old one get
  // 410.
  const after = await open('our-bar');
  expect(await before.ask('admission', {})).toMatchObject({ status: 410 });
  expect(await after.host('poll')).toMatchObject({ status: 200 });
  proof = randomBytes(32).toString('base64url');
  const other = await access();
  expect(await post('/v1/relay/host/open', { slug: 'our-bar', openId: randomUUID() }, other)).toMatchObject({
    status: 409,
  });
});

test('it fails as it is told, and what was lost on the way is found again by its id', async () => {
  const token = await access();
  const asked = { slug: 'lost', openId: randomUUID() };
  // The relay does the work but cuts the line before the answer, and this once only.
  await relay.trouble('/v1/relay/host/open', { answer: 'cut', isDone: true, times: 1 });
  await expect(post('/v1/relay/host/open', asked, token)).rejects.toThrow();
  expect(await lookup('lost')).toBe(200);
  // The same openId gives the room that is already open instead of a second one.
  const { body } = await post('/v1/relay/host/open', asked, token);
  expect(body).toMatchObject({ slug: 'lost', publicUrl: `${relay.origin}/lost` });

  // No number of times is given, so this lasts until it is taken back with null.
  await relay.trouble('/v1/relay/', { answer: { status: 503, type: 'text/html', content: '<h1>Sorry</h1>' } });
  expect(await lookup('lost')).toBe(503);
  await relay.trouble('/v1/relay/', null);
  expect(await lookup('lost')).toBe(200);
  // Answers made up by the trouble are in the record too.
  expect((await relay.seen('/v1/relay/lookup/lost')).map(({ status }) => status)).toEqual([200, 503, 200]);
});
