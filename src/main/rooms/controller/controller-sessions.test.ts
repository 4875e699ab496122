/*
 * Drives `ControllerSessions` without a network: `answer` gets calls as the api would build them,
 * with a made-up show and a password check that accepts `right`. Tests swap `apply` to decide how
 * an action ends, and move a faked clock to let sessions and attempt limits run out. `beforeEach`
 * makes a new, active instance, so no session or count is carried from one test to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ControllerResult, ControllerShowView } from '../../../remote/host-controller.ts';
import { ControllerSessions } from './controller-sessions.ts';

const MINUTE = 60_000;
const SHOW: ControllerShowView = {
  showId: 'show',
  epoch: 'epoch',
  revision: 7,
  playback: null,
  upcoming: [],
  pending: [],
};
const STOP = { action: 'stop', showId: 'show', epoch: 'epoch', revision: 7 } as const;

let sessions: ControllerSessions;
let apply: (isAuthorized: () => boolean) => Promise<ControllerResult>;
let checking: number;

beforeEach(() => {
  // Sessions end by `Date` and attempts are counted by `performance`, so both are faked.
  // `setImmediate` stays real, or the password check below would never finish.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  apply = async () => 'applied';
  checking = 0;
  let passwordsAtOnce = 0;
  sessions = new ControllerSessions(
    { snapshot: () => SHOW, apply: (_, isAuthorized) => apply(isAuthorized) },
    async (_, password) => {
      passwordsAtOnce += 1;
      // Keeps the highest number of checks that ran at once. The wait that follows gives another
      // check the time to begin, so an overlap would show as 2.
      checking = Math.max(checking, passwordsAtOnce);
      await new Promise(setImmediate);
      passwordsAtOnce -= 1;
      return password === 'right';
    },
  );
  sessions.setActive(true);
  return () => void vi.useRealTimers();
});

const attempt = async (address: string, password: string) =>
  (await sessions.answer({ operation: 'session', address, username: 'host', password })).status;

async function signIn(address = '192.168.77.2'): Promise<string> {
  const { body } = await sessions.answer({ operation: 'session', address, username: 'host', password: 'right' });
  return (body as { readonly token: string }).token;
}

const statusFor = async (token: string) => (await sessions.answer({ operation: 'status', token })).status;

test('whoever guesses is refused for a minute, and nobody else', async () => {
  // Ten wrong attempts use up the minute of this address. The eleventh is refused unchecked,
  // though its password is right.
  for (let count = 0; count < 10; count += 1) expect(await attempt('guesser', 'wrong')).toBe(401);
  expect(await attempt('guesser', 'right')).toBe(429);
  expect(await attempt('host', 'right')).toBe(200);
  vi.advanceTimersByTime(MINUTE);
  expect(await attempt('guesser', 'right')).toBe(200);
});

test('passwords are checked one after the other, whoever sends them, and one of each device', async () => {
  // The second `c` comes while the first still waits for its turn, and gets 429 without being
  // checked.
  const answers = ['a', 'b', 'c', 'c', 'host'].map((address) => attempt(address, address === 'host' ? 'right' : ''));
  expect(await Promise.all(answers)).toEqual([401, 401, 401, 429, 200]);
  expect(checking).toBe(1);
});

test('a session ends after 15 quiet minutes, after 8 hours, and with the ninth sign-in behind it', async () => {
  const quiet = await signIn();
  vi.advanceTimersByTime(14 * MINUTE);
  expect(await statusFor(quiet)).toBe(200);
  // The look after 14 minutes began a new quarter of an hour. Exactly 15 minutes later the session
  // is over, since the end itself no longer counts.
  vi.advanceTimersByTime(15 * MINUTE);
  expect(await statusFor(quiet)).toBe(401);

  const busy = await signIn();
  // 47 rounds of 10 minutes, 470 in all, and no pause is long enough to end it. The 10 minutes
  // behind the loop make 480, which are the 8 hours.
  for (let minutes = 0; minutes < 470; minutes += 10) {
    vi.advanceTimersByTime(10 * MINUTE);
    expect(await statusFor(busy)).toBe(200);
  }
  vi.advanceTimersByTime(10 * MINUTE);
  expect(await statusFor(busy)).toBe(401);

  const tokens: string[] = [];
  for (let count = 0; count < 9; count += 1) tokens.push(await signIn(`phone ${count}`));
  expect(await Promise.all(tokens.map(statusFor))).toEqual([401, ...Array(8).fill(200)]);
});

test('a new sign-in or a stop sends everybody away, also who is just coming in or waits for an action', async () => {
  const token = await signIn();
  let isStillAuthorized = true;
  apply = async (isAuthorized) => {
    // Ends the sessions while the action is under way. The action did apply, yet its sender gets
    // 401, because his session is gone when the answer is made.
    sessions.endAll();
    isStillAuthorized = isAuthorized();
    return 'applied';
  };
  expect(await sessions.answer({ operation: 'command', token, command: STOP })).toMatchObject({ status: 401 });
  expect(isStillAuthorized).toBe(false);

  // Not awaited, so that the sessions end while the password is being checked. A right password
  // then opens nothing.
  const coming = attempt('phone', 'right');
  sessions.endAll();
  expect(await coming).toBe(401);

  const last = await signIn();
  sessions.setActive(false);
  // 503 comes before the token is looked at. Switching on again doesn't bring the old session
  // back.
  expect(await statusFor(last)).toBe(503);
  sessions.setActive(true);
  expect(await statusFor(last)).toBe(401);
});

test('an action counts for the show that was seen, and one runs at a time', async () => {
  const token = await signIn();
  const press = (changes: object) =>
    sessions.answer({ operation: 'command', token, command: { ...STOP, ...changes } }).then(({ body }) => body);
  // One field differs from the show each time, and one is enough to refuse the action.
  for (const changes of [{ revision: 6 }, { epoch: 'before' }, { showId: 'other' }]) {
    expect(await press(changes)).toEqual({ error: 'The show changed. Review the current state and try again.' });
  }
  const ending = Promise.withResolvers<ControllerResult>();
  apply = () => ending.promise;
  // Without an await: this one has taken its place before the next `press` is sent, and keeps it
  // until `ending` is resolved.
  const first = press({});
  expect(await press({})).toEqual({ error: 'A controller action is in progress.' });
  ending.resolve('preparing');
  expect(await first).toEqual({ result: 'preparing' });
  apply = () => Promise.reject(new Error('Broken.'));
  await expect(press({})).rejects.toThrow('Broken.');
  apply = async () => 'unavailable';
  // Gets through only because the rejected action before it has freed its place.
  expect(await press({})).toEqual({ result: 'unavailable' });
});
