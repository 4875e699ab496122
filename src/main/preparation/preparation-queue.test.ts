/*
 * Drives the queue through ports that the test controls: `prepare` notes the song and stays open
 * until the test ends it, and the connection changes when the test says so. The tests feed it from
 * three sides, the order of the show, the host's wishes and background requests, and then read
 * from `begun` what was started and in which order. Since one song is on its way at a time, `end`
 * and `report` belong to the one begun last.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Refusal } from '../../shared/refusal.ts';
import {
  NoConnection,
  PassingTrouble,
  type PreparationEnd,
  type PreparationPorts,
  PreparationQueue,
} from './preparation-queue.ts';

let queue: PreparationQueue;
/** Every song that was begun, in order. */
let begun: string[];
let end: (ended: PreparationEnd | Error) => void;
let report: Parameters<PreparationPorts['prepare']>[1];
let connect: (isThere: boolean) => void;

beforeEach(() => {
  begun = [];
  let connected = () => {};
  const connection = {
    isThere: true,
    watch(changed: () => void) {
      connected = changed;
      // Nothing to unsubscribe: each test has its own connection.
      return () => {};
    },
  };
  connect = (isThere) => {
    connection.isThere = isThere;
    // Tells the queue even if the value is the same. Later tests call `connect(true)` without a
    // loss before it, to set off another try.
    connected();
  };
  const ports = {
    prepare(versionId: string, told: typeof report) {
      begun.push(versionId);
      report = told;
      const { promise, resolve, reject } = Promise.withResolvers<PreparationEnd>();
      // An error rejects the preparation, as a real failure would; anything else is its regular
      // end.
      end = (ended) => (ended instanceof Error ? reject(ended) : resolve(ended));
      return promise;
    },
    changed() {},
    reportFault(error: unknown) {
      // A fault that no test expects must not pass unnoticed.
      throw error;
    },
  };
  queue = new PreparationQueue(ports, connection);
});

/** Ends the song that is on its way, and lets the next one begin. */
const finish = async (ended: PreparationEnd | Error) => {
  end(ended);
  // Waits until the pending promise callbacks have run; before that the next song hasn't begun and
  // `begun` would be read too early.
  await new Promise(setImmediate);
};

test('one after the other in the order of the show, wishes beside it, and each only once', async () => {
  queue.follow(['a', 'b', 'c']);
  queue.wish('x');
  queue.follow(['a', 'c', 'b']);
  expect(queue.waiting).toEqual(['c', 'b', 'x']);
  queue.follow(['c']);
  // `concat` makes its list once, so there are three rounds, for a, c and x, though `begun` grows
  // meanwhile. b has left the show and is passed over; c is done by the end and doesn't come again
  // when the show names it next.
  for (const _ of begun.concat('c', 'x')) await finish('done');
  queue.follow(['c', 'b']);
  await finish('done');
  expect(begun).toEqual(['a', 'c', 'x', 'b']);
  await queue.idle();
  expect(queue.active).toBeNull();
});

test('what failed or was cancelled says so, and comes again only when the host asks', async () => {
  queue.follow(['a', 'b', 'c']);
  // The song on its way can't be cancelled here, one that waits can.
  expect(queue.cancel('a')).toBe(false);
  expect(queue.cancel('b')).toBe(true);
  await finish(new Refusal('The video is gone.'));
  // The show still names all three, but that alone revives neither the failed nor the cancelled
  // one.
  queue.follow(['a', 'b', 'c']);
  expect(['a', 'b', 'c'].map((id) => queue.failureOf(id))).toEqual([
    'The video is gone.',
    'The download was cancelled.',
    null,
  ]);
  expect(['a', 'b'].map((id) => queue.progress(id).isCancelled)).toEqual([false, true]);
  await finish('done');
  // A wish clears the cancellation, and as nothing else is on its way, the song begins at once.
  queue.wish('b');
  expect(queue.progress('b').phase).toBe('authorizing');
  await finish('done');
  expect(begun).toEqual(['a', 'c', 'b']);
});

test('a song that the show withdrew comes again once it is wanted; a wish for the one on its way leaves no mark', async () => {
  queue.follow(['a']);
  // The song is already on its way, so this must leave nothing behind: otherwise it would begin
  // again after the show has withdrawn it.
  queue.wish('a');
  queue.follow([]);
  await finish('withdrawn');
  expect(begun).toEqual(['a']);
  queue.follow(['a']);
  queue.follow([]);
  // Wanted again before it has ended.
  queue.follow(['a']);
  // The first withdrawal brought nothing more; this one is followed by a third start, because the
  // show wanted the song again in the meantime.
  await finish('withdrawn');
  await finish('done');
  // Its file was taken away: nothing but a new wish of the show brings it.
  queue.forget('a');
  queue.follow([]);
  expect(begun).toEqual(['a', 'a', 'a']);
});

test('without a connection the others wait, and the one that failed for it is tried again after them', async () => {
  connect(false);
  queue.follow(['a', 'b']);
  expect(begun).toEqual([]);
  connect(true);
  await finish(new NoConnection('No connection.'));
  // It shows its failure and counts as waiting at once, but isn't listed among the waiting until
  // the connection is reported again.
  expect([queue.failureOf('a'), queue.progress('a').phase]).toEqual(['No connection.', 'waiting']);
  expect(queue.waiting).toEqual(['b']);
  // b goes first, and a, now without its failure, lines up behind it.
  connect(true);
  expect(queue.failureOf('a')).toBeNull();
  await finish('done');
  await finish('done');
  expect(begun).toEqual(['a', 'b', 'a']);
});

test('without a connection no song is coming, however often it is tried, until one has', async () => {
  const areStuck = () => ['a', 'b'].map((id) => queue.progress(id).isStuck ?? false);
  queue.follow(['a', 'b']);
  expect(areStuck()).toEqual([false, false]);
  await finish(new NoConnection('No connection.'));
  expect(areStuck()).toEqual([true, true]);
  // The host tries it himself.
  queue.wish('b');
  // A new start proves nothing about the connection, so both still look stuck.
  expect([queue.active, ...areStuck()]).toEqual(['b', true, true]);
  // The first report of a download is the proof, even with nothing received yet.
  report({ phase: 'downloading', received: 0, total: null });
  expect(areStuck()).toEqual([false, false]);
  await finish(new NoConnection('No connection.'));
  connect(true);
  expect([queue.active, ...areStuck()]).toEqual(['a', true, true]);
  await finish('done');
  expect(areStuck()).toEqual([false, false]);
});

test('what was lost with the connection, and is no longer wanted, doesn’t make later songs look stuck', async () => {
  queue.follow(['a']);
  await finish(new NoConnection('No connection.'));
  queue.follow([]);
  // While the connection counts as lost, this holds even for a song the queue has never been
  // given.
  expect(queue.progress('b').isStuck).toBe(true);
  // Nothing is left to try again, so this alone clears the mark, and b starts unburdened.
  connect(true);
  queue.follow(['b']);
  expect([queue.active, queue.progress('b').isStuck]).toEqual(['b', undefined]);
});

test('a song that lost its connection once, and was cancelled or failed since then, stays so', async () => {
  const lost = new NoConnection('No connection.');
  queue.follow(['a', 'b', 'c', 'd']);
  await finish(lost);
  connect(true);
  await finish(lost);
  connect(true);
  // a and b each lost the connection once and stand behind the songs that hadn't had their turn.
  expect([queue.active, ...queue.waiting]).toEqual(['c', 'd', 'a', 'b']);
  queue.cancel('a');
  await finish('done');
  await finish('done');
  // c and d are done and a is cancelled, so this refusal hits b on its second try.
  await finish(new Refusal('The video is gone.'));
  queue.follow(['a', 'b', 'e']);
  await finish(lost);
  // Brings back e, which has just lost its connection. a and b were lost earlier too, but their
  // later ends count.
  connect(true);
  expect(['a', 'b'].map((id) => queue.progress(id).phase)).toEqual(['failed', 'failed']);
});

test('what failed for a trouble of its service comes again after a while, alone, unless the host has cancelled it', async () => {
  // `setImmediate` stays real, because `finish` waits for it.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  try {
    queue.follow(['a', 'b']);
    await finish(new PassingTrouble('Busy.'));
    await finish('done');
    expect([begun, queue.hasGivenUp('a'), queue.progress('a').failure]).toEqual([['a', 'b'], false, 'Busy.']);
    vi.advanceTimersByTime(3 * 60_000);
    expect(begun).toEqual(['a', 'b', 'a']);
    await finish(new PassingTrouble('Busy.'));
    // The host is quicker than the second retry. The refusal that follows is final, so the trouble
    // before it must not bring the song back when the time has passed.
    queue.wish('a');
    await finish(new Refusal('Gone.'));
    vi.advanceTimersByTime(3 * 60_000);
    expect(begun).toEqual(['a', 'b', 'a', 'a']);
  } finally {
    vi.useRealTimers();
  }
});

test('a service in trouble is asked for one song at a time, and for all of them once it is well', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  try {
    const songs = ['a', 'b', 'c', 'd', 'e'];
    queue.follow(songs);
    await finish(new PassingTrouble('Busy.'));
    await finish(new PassingTrouble('Busy.'));
    // Two troubles in a row hold back the rest. That isn't a lost connection, so c doesn't look
    // stuck.
    expect([begun, queue.progress('c').isStuck]).toEqual([['a', 'b'], undefined]);
    vi.advanceTimersByTime(15_000);
    await finish(new PassingTrouble('Busy.'));
    expect(begun).toEqual(['a', 'b', 'c']);
    vi.advanceTimersByTime(15_000);
    // d is the next single try. Its success lets e begin at once, without another wait; a, b and c
    // haven't had their own retries by then.
    await finish('done');
    expect(begun).toEqual(songs);
  } finally {
    vi.useRealTimers();
  }
});

test('one in the background waits for all others, and ends with its caller', async () => {
  const caller = new AbortController();
  queue.follow(['a']);
  const background = queue.bringInBackground('z', caller.signal);
  // There is room for one background request; a second is turned down at once with null.
  expect(await queue.bringInBackground('y', caller.signal)).toBeNull();
  // b arrives after z and still goes before it.
  queue.follow(['a', 'b']);
  await finish('done');
  await finish('done');
  expect(begun).toEqual(['a', 'b', 'z']);
  await finish(new Refusal('Full.'));
  // The refusal becomes a result; the caller's promise doesn't reject.
  expect(await background).toBe('failed');

  queue.wish('c');
  const waiting = queue.bringInBackground('z', caller.signal);
  // Given up while c is still on its way, so z never begins and its caller gets null.
  caller.abort();
  expect(await waiting).toBeNull();
  await finish('done');
  expect(begun.at(-1)).toBe('c');
});

test('without a connection one in the background waits for it, too', async () => {
  const background = queue.bringInBackground('z', new AbortController().signal);
  await finish(new NoConnection('No connection.'));
  // The caller isn't answered yet: the request is held, not failed, and starts again with the
  // connection.
  expect([queue.isHeld, queue.active]).toEqual([true, null]);
  connect(true);
  expect([queue.isHeld, queue.active]).toEqual([false, 'z']);
  await finish('done');
  expect(await background).toBe('done');
});

test('closing waits for the song on its way and begins no other', async () => {
  queue.follow(['a', 'b']);
  // Not awaited here: it can't end before a does. From now on a wish throws, and b, though it
  // waits, is never begun.
  const closed = queue.shutdown();
  expect(() => queue.wish('c')).toThrow('Video downloads are closing.');
  await finish('done');
  await closed;
  expect(begun).toEqual(['a']);
});
