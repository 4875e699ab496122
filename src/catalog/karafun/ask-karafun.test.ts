import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Trouble } from '../../../test/service/serve-questions.ts';
import { type Service, startService } from '../../../test/service/service.ts';
import { askKaraFun, type KaraFunQuestion, signedQuestion } from './ask-karafun.ts';
import { elementsNamed, fieldOf, readReply, sessionKeyOf } from './reply.ts';

const xml = (content: string, status = 200) => ({ status, type: 'application/xml', content });
const SEARCH: KaraFunQuestion = { path: 'search/top', query: { query: "Don't (stop) é", offset: '0' } };
const INFO: KaraFunQuestion = { path: 'session/info', query: {} };
const REQUEST: KaraFunQuestion = { path: 'song/request', query: { song: '7', offline: 'play' } };

let service: Service;
beforeAll(async () => {
  service = await startService({ names: [], port: 0 });
});
afterAll(() => service[Symbol.asyncDispose]());

const ask = (question: KaraFunQuestion, signal: AbortSignal | null = null) =>
  askKaraFun({ apiOrigin: service.origin, signingConstant: 'a secret!' }, question, 'key~1', signal);

test('a question and its answer', async () => {
  service.answer('/search/top', xml('<r Status="OK"><k:List><song id="7"/></k:List></r>'));
  expect(elementsNamed(await ask(SEARCH), 'song').map((song) => fieldOf(song, 'id'))).toEqual(['7']);
  expect(service.seen.at(-1)?.headers).toMatchObject({
    'x-request-signature': expect.stringMatching(/^[\da-f]{64}$/),
    'session-language': 'en-US',
  });
});

test('the address is signed as it is sent, with everything encoded', () => {
  const places = { apiOrigin: 'https://api.example', signingConstant: 'a secret!' };
  const { address, headers } = signedQuestion(places, SEARCH, 'key~1', 1_700_000_000);
  expect(address).toBe('https://api.example/search/top?offset=0&query=Don%27t%20%28stop%29%20%C3%A9&sk=key~1');
  expect(headers['x-request-timestamp']).toBe('1700000000');
  const signed = createHash('sha256').update(`a secret!|${address}|1700000000|key~1`).digest('hex');
  expect(headers['x-request-signature']).toBe(signed);
});

test.each<readonly [string, string, KaraFunQuestion, Trouble]>([
  ['expired', 'the session is over', INFO, { answer: xml('', 401) }],
  ['not-entitled', 'nothing is paid for', REQUEST, { answer: xml('', 402) }],
  ['unavailable', 'a search may not be refused so', SEARCH, { answer: xml('', 403) }],
  ['unavailable', 'we are sent elsewhere', SEARCH, { answer: { ...xml('', 302), headers: { location: '/' } } }],
  ['unavailable', 'the line is cut', SEARCH, { answer: 'cut' }],
  ['invalid-response', 'it is endless', SEARCH, { answer: xml(' '.repeat((2 << 20) + 1)) }],
  ['invalid-response', 'it is no XML', SEARCH, { answer: xml('{}') }],
  ['expired', 'in other words', SEARCH, { answer: xml('<r><error> INVALID_SESSION </error></r>') }],
  ['expired', 'by an order', REQUEST, { answer: xml('<r status="no"><error action="Restart"/></r>') }],
  ['not-entitled', 'in other words', REQUEST, { answer: xml('<r status="no"/>') }],
  ['unavailable', 'without a reason', SEARCH, { answer: xml('<r status="no"/>') }],
])('%s: %s', async (trouble, _, question, given) => {
  service.trouble('/', given);
  await expect(ask(question)).rejects.toMatchObject({ trouble, isUnconfirmed: false });
  service.trouble('/', null);
});

test('a question that was refused alone says nothing of the session yet', async () => {
  service.trouble('/', { answer: xml('', 401) });
  await expect(ask(SEARCH)).rejects.toMatchObject({ trouble: 'expired', isUnconfirmed: true });
  service.trouble('/', null);
});

test('a question that nobody wants any more ends', async () => {
  service.trouble('/', { answer: 'never' });
  const over = new AbortController();
  const asked = ask(SEARCH, over.signal);
  over.abort();
  await expect(asked).rejects.toMatchObject({ trouble: 'cancelled' });
  service.trouble('/', null);
});

test.each([
  ['<r a="x"><a> x </a></r>', 'x'],
  ['<r a=""/>', ''],
  ['<r><i><a>x</a></i></r>', null],
])('the field "a" of %s', (text, value) => expect(fieldOf(readReply(text), 'a')).toBe(value));

test.each(['<r a="x" k:A="y"/>', '<r a="ok"><a>OK</a></r>', '<r><a/><a/></r>', '<!DOCTYPE r><r/>', '<r><?go?></r>'])(
  '%s contradicts itself or is no reply',
  (text) => expect(() => fieldOf(readReply(text), 'a')).toThrow(expect.objectContaining({ name: 'UnfitReply' })),
);

test.each([
  ['<r><session><key>a.b~c</key></session></r>', 'a.b~c'],
  ['<r key="abc"/>', 'abc'],
  ['<r key="a b"/>', null],
  ['<r><session/></r>', null],
])('the session key of %s', (text, key) => expect(sessionKeyOf(readReply(text))).toBe(key));
