/*
 * Runs the real `Controller` against a real `ControllerSessions` in one process. `request` hands
 * each question straight to the room and turns a refusal into the error that the controller knows;
 * a plain object takes the place of the screen and keeps the last notice and view. The tests
 * change `show` behind the controller's back, or hook into `happens` and `work`, and compare what
 * the host reads with the commands that reached the room. Each test begins signed in, with `SHOW`
 * already seen.
 */
import { beforeEach, expect, test } from 'vitest';
import { ControllerSessions } from '../../../../src/main/rooms/controller/controller-sessions.ts';
import {
  type ControllerCommand,
  type ControllerShowView,
  SHOW_CHANGED,
} from '../../../../src/remote/host-controller.ts';
import { Controller } from './controller.ts';
import { ControllerRequestError, type controllerRequest } from './controller-request.ts';
import type { Press } from './meant.ts';

const item = (id: string) => ({ id, title: `Song ${id}`, artist: '', singer: 'Mo' });
const SHOW: ControllerShowView = {
  showId: 'show',
  epoch: 'epoch',
  revision: 1,
  playback: { ...item('now'), status: 'playing' },
  upcoming: [item('next')],
  pending: [item('wish'), item('other')],
};

let show: ControllerShowView;
/** What happens in the room each time somebody looks or presses. */
let happens: () => void;
let pressed: ControllerCommand[];
/** What it takes to do what was pressed. */
let work: () => Promise<void>;
/**
 * The next command reaches the room twice, and the first answer goes nowhere. Turns itself off
 * after one command.
 */
let losesAnswer: boolean;
let isReachable: boolean;
let notice: string;
let seen: ControllerShowView | 'form' | 'old';
let controller: Controller;

beforeEach(async () => {
  show = SHOW;
  happens = () => {};
  pressed = [];
  work = async () => {};
  losesAnswer = false;
  isReachable = true;
  const room = new ControllerSessions(
    {
      snapshot() {
        happens();
        return show;
      },
      async apply(command) {
        pressed.push(command);
        await work();
        return 'applied';
      },
    },
    async () => true,
  );
  room.setActive(true);
  const request: typeof controllerRequest = async (operation, body, token) => {
    // No `ControllerRequestError`, so the controller takes it for a lost connection and not for a
    // refusal.
    if (!isReachable) throw new TypeError('Failed to fetch');
    const call = { operation, token, address: 'phone', ...(operation === 'command' ? { command: body } : body) };
    if (losesAnswer && operation === 'command') {
      // Off before the room is asked, and the first call isn't awaited: both copies are under way
      // together.
      losesAnswer = false;
      void room.answer(call as never);
    }
    const reply = await room.answer(call as never);
    if (reply.status === 200) return reply.body;
    throw new ControllerRequestError(reply.status, (reply.body as { readonly error: string }).error);
  };
  controller = new Controller(request, {
    say(text) {
      notice = text;
    },
    showSignIn() {
      seen = 'form';
    },
    showArea() {},
    show(view) {
      seen = view;
    },
    block() {
      seen = 'old';
    },
  });
  endSession = () => room.endAll();
  await controller.signIn('host', 'password');
});
let endSession: () => void;

const PRESSES: readonly Press[] = [{ action: 'skip' }, { action: 'approve', requestId: 'wish' }];
/**
 * Raises the revision along with the patch, so the controller's own falls behind: after one change
 * the show is at 2, and a press still carries 1.
 */
const change = (patch: Partial<ControllerShowView>) => {
  show = { ...show, revision: show.revision + 1, ...patch };
};

test.each(PRESSES)('in a full room one press is enough: %j', async (press) => {
  let changes = 6;
  happens = () => {
    // Counts down first: from 6, five looks change the show and the sixth finds it at rest. That
    // stays below the controller's eight attempts. The song and the request stay the same, so the
    // press is still meant.
    changes -= 1;
    if (changes > 0) change({ upcoming: [item('next'), item(`guest ${changes}`)], pending: [item('wish')] });
  };
  await controller.press(press);
  expect({ notice, pressed }).toMatchObject({ notice: 'Updated.', pressed: [press] });
});

test('another next singer is shown, also while the show itself stays the same', async () => {
  // The revision stays 1: only a comparison of the whole view finds the new order.
  show = { ...SHOW, upcoming: [item('after'), item('next')] };
  await controller.poll();
  expect(seen).toEqual(show);
});

test('in a room that never rests the host hears of it', async () => {
  // Each look raises the revision again while the song stays the same. So the press is sent anew
  // up to the eighth attempt, whose refusal stands.
  happens = () => change({});
  await controller.press({ action: 'skip' });
  expect({ notice, pressed }).toEqual({ notice: SHOW_CHANGED, pressed: [] });
});

const playing = (id: string) => ({ playback: { ...item(id), status: 'playing' } }) as const;
const APPROVE = { action: 'approve', requestId: 'wish' } as const;
const DECLINE = { action: 'decline', requestId: 'wish' } as const;

// Another host may have done it, or this one: when a connection breaks, the browser sends the press twice.
test.each<[string, Press, Partial<ControllerShowView>, end: string]>([
  ['the next song plays', { action: 'skip' }, playing('next'), 'Updated.'],
  ['the song was paused', { action: 'play-pause' }, { playback: { ...item('now'), status: 'paused' } }, 'Updated.'],
  ['the song was stopped', { action: 'stop' }, { playback: null, upcoming: [item('now')] }, 'Updated.'],
  ['the song to stop is over, and the next one may begin', { action: 'stop' }, { playback: null }, SHOW_CHANGED],
  ['the song to skip was stopped', { action: 'skip' }, { playback: null, upcoming: [item('now')] }, SHOW_CHANGED],
  ['the song to pause is over', { action: 'play-pause' }, { playback: null }, SHOW_CHANGED],
  ['the request is another song', APPROVE, { pending: [{ ...item('wish'), title: 'B' }] }, SHOW_CHANGED],
  ['the request is accepted', APPROVE, { upcoming: [item('wish')], pending: [] }, 'Updated.'],
  ['the request to accept is gone', APPROVE, { pending: [item('other')] }, SHOW_CHANGED],
  ['the request is gone', DECLINE, { pending: [item('other')] }, 'Updated.'],
  [
    'the request to decline is gone, perhaps to the end of a long queue',
    DECLINE,
    { upcoming: Array.from({ length: 50 }, (_, place) => item(`${place}`)), pending: [] },
    SHOW_CHANGED,
  ],
  ['the request to decline is accepted', DECLINE, { upcoming: [item('wish')], pending: [] }, SHOW_CHANGED],
  ['another show is on', { action: 'skip' }, { showId: 'other' }, SHOW_CHANGED],
])('nothing is done that the host didn’t mean: %s', async (_, press, patch, end) => {
  // The controller still sees `SHOW`. In the first row it wants to skip 'now', but finds 'next'
  // playing and 'now' no longer queued: the skip has come about, and nothing is applied.
  change(patch);
  await controller.press(press);
  expect({ notice, pressed, seen }).toEqual({ notice: end, pressed: [], seen: show });
});

test('a song that still begins when the browser sends the press again begins once, and the host reads so', async () => {
  change({ playback: null });
  await controller.poll();
  work = async () => {
    // Shorter than the 250 ms that the controller waits when a command is in progress: by the time
    // it asks again, 'next' is playing.
    await new Promise((resolve) => setTimeout(resolve, 50));
    change(playing('next'));
  };
  losesAnswer = true;
  await controller.press({ action: 'play-pause' });
  expect([notice, pressed.length]).toEqual(['Updated.', 1]);
});

test('"Play Next" means the song that is next', async () => {
  change({ playback: null });
  await controller.poll();
  change({ pending: [] });
  await controller.press({ action: 'play-pause' });
  // The host still sees 'next', but 'other' would begin: the press is refused, and the fresh view
  // is shown.
  change({ upcoming: [item('other')] });
  await controller.press({ action: 'play-pause' });
  expect(notice).toBe(SHOW_CHANGED);
  // 'other' was first in the view he now sees. It plays already, so the press counts as done
  // without a second command.
  change(playing('other'));
  await controller.press({ action: 'play-pause' });
  expect(notice).toBe('Updated.');
  expect(pressed).toHaveLength(1);
});

test('a connection comes back by itself, a session doesn’t', async () => {
  isReachable = false;
  await controller.poll();
  expect({ notice, seen }).toEqual({ notice: 'Connection lost. Waiting for Melvane…', seen: 'old' });
  // Does nothing while the view is blocked, and isn't kept for later: `pressed` is still empty
  // once the connection is back.
  await controller.press({ action: 'skip' });
  isReachable = true;
  await controller.poll();
  expect({ notice, seen, pressed }).toEqual({ notice: '', seen: show, pressed: [] });
  endSession();
  await controller.poll();
  expect({ notice, seen }).toEqual({ notice: 'Your controller session ended. Sign in again.', seen: 'form' });
});

test('what is answered after the host has signed out is dropped', async () => {
  // Neither is awaited, so both are still open when signing out empties the token.
  const polled = controller.poll();
  const done = controller.press({ action: 'skip' });
  controller.signOut();
  await Promise.all([polled, done]);
  expect({ notice, seen }).toEqual({ notice: 'Signed out.', seen: 'form' });
  await controller.signIn('host', 'password');
  // Would do nothing if the dropped press had left the controller busy.
  await controller.press({ action: 'stop' });
  expect(notice).toBe('Updated.');
});
