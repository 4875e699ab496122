/*
 * Sends requests over HTTPS to a listener that runs the controller's api module, and looks at two
 * things: what the sender gets back, and which calls came through to `answer`. The listener is
 * shared by the whole file, and `send` empties `calls` before it asks, so the tests don't see each
 * other's calls. The tables separate what reaches the host, what is refused before it, and what
 * reaches it only as a malformed call.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Asked, ask, prepareListener, SESSION } from '../https/https.fixture.ts';
import { type PrivateHttps, startPrivateHttps } from '../https/private-https.ts';
import type { ControllerCall } from './controller-requests.ts';

const prepared = prepareListener();
let listener: PrivateHttps;
let calls: ControllerCall[] = [];

beforeAll(async () => {
  listener = await startPrivateHttps<ControllerCall>(
    { ...prepared.options, limits: { requestsPerMinute: 1000, connections: 64, timeoutMs: 10_000 } },
    {
      api: new URL('./controller-requests.ts', import.meta.url),
      // Says 200 with an empty body to whatever comes, so `send` finds no `error` wherever the api
      // passed a call on, even a malformed one.
      async answer(call) {
        calls.push(call);
        return { status: 200, body: {} };
      },
    },
  );
});
afterAll(async () => {
  await listener.close();
  prepared.remove();
});

const host = { authorization: `Bearer ${SESSION}` };
const SIGN_IN = { username: 'ottoline', password: 'a dozen lanterns' };
const STOP = { action: 'stop', showId: 'show', epoch: 'epoch', revision: 0 };
/**
 * A string goes out as it is, which lets a case send broken JSON such as `{`; other bodies are
 * serialized first.
 */
const call = (operation: string, body: unknown, headers: Asked['headers'] = host): Asked => ({
  path: `/api/host/${operation}`,
  body: typeof body === 'string' ? body : JSON.stringify(body),
  headers,
});

async function send(asked: Asked) {
  // A new array, not a cleared one: what is in it afterwards was caused by this request alone.
  calls = [];
  const { status, text } = await ask(listener.origin, prepared.certificate.cert, asked);
  return { status, error: JSON.parse(text).error };
}

test.each<[string, Asked, ControllerCall]>([
  ['a sign-in', call('session', SIGN_IN, {}), { operation: 'session', address: '127.0.0.1', ...SIGN_IN }],
  ['a look', call('status', {}), { operation: 'status', token: SESSION }],
  ['a sign-out', call('logout', {}), { operation: 'logout', token: SESSION }],
  ['an action', call('command', STOP), { operation: 'command', token: SESSION, command: STOP as never }],
  [
    'an approval',
    call('command', { ...STOP, action: 'approve', requestId: 'r:1' }),
    { operation: 'command', token: SESSION, command: { ...STOP, action: 'approve', requestId: 'r:1' } as never },
  ],
])('%s reaches the host', async (_, asked, expected) => {
  expect(await send(asked)).toEqual({ status: 200, error: undefined });
  expect(calls).toEqual([expected]);
});

// The 5000 blanks exceed the 4096 bytes that the api hands to `readBody` as its limit. The sign-in
// by who has a session carries a correct body and fails for its authorization header alone.
test.each<[string, number, string, Asked]>([
  ['an unknown question', 404, 'Unknown controller operation.', call('settings', {})],
  ['another method', 404, 'Unknown controller operation.', { ...call('status', {}), method: 'PUT' }],
  ['a look without a session', 401, 'Sign in to continue.', call('status', {}, {})],
  ['a look with half a session', 401, 'Sign in to continue.', call('status', {}, { authorization: 'Bearer short' })],
  ['a sign-in by who has a session', 400, 'Invalid sign-in request.', call('session', SIGN_IN)],
  ['a sign-in with more', 400, 'Invalid sign-in request.', call('session', { ...SIGN_IN, remember: true }, {})],
  [
    'a sign-in with a charset',
    400,
    'Invalid controller request.',
    call('session', SIGN_IN, { 'content-type': 'application/json; charset=utf-8' }),
  ],
  ['a long sign-in', 400, 'Invalid controller request.', call('session', ' '.repeat(5000), {})],
  [
    'a sign-in of unknown length',
    400,
    'Invalid controller request.',
    call('session', SIGN_IN, { 'transfer-encoding': 'chunked' }),
  ],
])('%s is refused without the host: %i', async (_, status, error, asked) => {
  expect(await send(asked)).toEqual({ status, error });
  expect(calls).toEqual([]);
});

test.each<[string, string, Asked]>([
  ['a look with a wish', 'Invalid controller request.', call('status', { all: true })],
  ['a broken action', 'Invalid controller request.', call('command', '{')],
  ['an action on another request', 'Invalid controller command.', call('command', { ...STOP, requestId: 'r1' })],
  ['an approval of nothing', 'Invalid controller command.', call('command', { ...STOP, action: 'approve' })],
  ['an unknown action', 'Invalid controller command.', call('command', { ...STOP, action: 'clear' })],
  ['an action on no revision', 'Invalid controller command.', call('command', { ...STOP, revision: -1 })],
])('only who has signed in learns what is wrong with %s', async (_, error, asked) => {
  // The status would be 200 here, because `answer` gives that to each call. What counts is the
  // recorded call, which carries the token along with the error, so that the session can be
  // checked before the error is told.
  await send(asked);
  expect(calls).toEqual([{ operation: 'malformed', token: SESSION, error }]);
});
