/*
 * Drives the heartbeat with fake timers and a transport that only notes what it is asked, so each
 * test compares the exact order of messages. `beat` and `enrolled` are the two knobs: what a
 * heartbeat gives, and when an enrolment finishes. Both are set afresh before each test, with
 * consent already given.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PresenceHeartbeat } from './presence-heartbeat.ts';
import { type PresenceTransport, type PresenceWriter, PresenceWriterExpired } from './presence-transport.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

let sent: string[];
let presence: PresenceHeartbeat;
/** What the relay does with the next heartbeats. */
let beat: (writer: PresenceWriter) => Promise<number>;
let enrolled: Promise<unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  beat = async () => Date.now() + MINUTE;
  enrolled = Promise.resolve();
  let writers = 0;
  const transport: PresenceTransport = {
    async enroll() {
      sent.push('enroll');
      writers += 1;
      // Taken before the wait, so a writer keeps the number of its own enrolment however late it
      // arrives.
      const token = String(writers);
      await enrolled;
      return { token, expiresAt: Date.now() + MINUTE };
    },
    heartbeat(writer) {
      sent.push(`heartbeat ${writer.token}`);
      return beat(writer);
    },
    async close({ token }) {
      sent.push(`close ${token}`);
    },
  };
  presence = new PresenceHeartbeat(transport);
  presence.setEnabled(true);
  // Vitest runs the returned function after each test.
  return () => void vi.useRealTimers();
});

/** What is sent from now on for so long. */
async function sentWithin(time: number): Promise<readonly string[]> {
  // With 0 this still runs timers that are due and lets pending promises go on. `splice` empties
  // the list, so the next call sees only newer messages.
  await vi.advanceTimersByTimeAsync(time);
  return sent.splice(0);
}
/**
 * Two observations are the least that count: the first gives a position, the second shows that it
 * has grown.
 */
function singOn() {
  presence.observePlayback('song', 1);
  presence.observePlayback('song', 2);
}

test('a song that moves on is told at once, then every 20 seconds, until 5 minutes after it last did', async () => {
  // None of these four shows a song moving on: the first has nothing before it, then come another
  // song, the same position, and a first position after the reset. Only the step from 3 to 4
  // counts.
  presence.observePlayback('song', 1);
  presence.observePlayback('next song', 2);
  presence.observePlayback('next song', 2);
  presence.resetObservation();
  presence.observePlayback('next song', 3);
  expect(await sentWithin(0)).toEqual([]);
  presence.observePlayback('next song', 4);
  expect(await sentWithin(0)).toEqual(['enroll', 'heartbeat 1']);
  expect(await sentWithin(60 * SECOND)).toEqual(Array(3).fill('heartbeat 1'));
  // The song last moved at 0 s, so the show ends at 300 s. Heartbeats at 80, 100 and so on up to
  // 280 s make 11, and at 300 s the writer is closed instead.
  expect(await sentWithin(4 * MINUTE)).toEqual([...Array(11).fill('heartbeat 1'), 'close 1']);
  expect(await sentWithin(60 * MINUTE)).toEqual([]);
});

// `again` does what might wrongly wake the reporting. Consent given anew needs a song that moves
// on, and a moving song isn't told while the internet room is active.
test.each<[what: string, silence: () => void, again: () => void]>([
  ['the host withdraws his consent', () => presence.setEnabled(false), () => presence.setEnabled(true)],
  ['the show stops', () => presence.stopShow(), () => {}],
  ['an internet room is active', () => presence.setInternetActive(true), singOn],
])('silent at once when %s', async (_, silence, again) => {
  singOn();
  await sentWithin(0);
  silence();
  expect(await sentWithin(0)).toEqual(['close 1']);
  again();
  expect(await sentWithin(MINUTE)).toEqual([]);
});

test('after the internet room has ended the same show is told again', async () => {
  presence.setInternetActive(true);
  singOn();
  expect(await sentWithin(MINUTE)).toEqual([]);
  // No new observation is needed: the song moved on a minute ago, within the 5 minutes that are
  // counted even while the room is active.
  presence.setInternetActive(false);
  expect(await sentWithin(0)).toEqual(['enroll', 'heartbeat 1']);
});

test('the relay hears of the show as before when the clock is set back', async () => {
  singOn();
  await sentWithin(0);
  // Only the wall clock jumps. The pace and the end of the show are measured with
  // `performance.now()`, which `setSystemTime` leaves alone.
  vi.setSystemTime(Date.now() - 120 * MINUTE);
  expect(await sentWithin(MINUTE)).toEqual(Array(3).fill('heartbeat 1'));
  expect(await sentWithin(4 * MINUTE)).toContain('close 1');
});

test('a writer that comes too late is closed, and quitting waits for it', async () => {
  const enrolling = Promise.withResolvers<void>();
  enrolled = enrolling.promise;
  singOn();
  expect(await sentWithin(0)).toEqual(['enroll']);
  const ended = vi.fn();
  void presence.shutdown().then(ended);
  await sentWithin(0);
  // Shutdown is stuck on the enrolment: this transport ignores the abort signal, so the writer
  // still comes and must be closed before quitting.
  expect(ended).not.toHaveBeenCalled();
  enrolling.resolve();
  expect(await sentWithin(0)).toEqual(['close 1']);
  expect(ended).toHaveBeenCalled();
  presence.setEnabled(true);
  singOn();
  expect(await sentWithin(MINUTE)).toEqual([]);
});

test('a relay that fails is asked again 20 seconds later, with another writer only when this one has expired', async () => {
  // A plain error keeps writer 1 for the next try. The expired one drops it without a close, so
  // writer 2 is enrolled at 40 s. That one holds for 10 s only and is over by 60 s, hence writer
  // 3.
  beat = () => Promise.reject(new Error('Unreachable.'));
  singOn();
  expect(await sentWithin(0)).toEqual(['enroll', 'heartbeat 1']);
  beat = () => Promise.reject(new PresenceWriterExpired());
  expect(await sentWithin(20 * SECOND)).toEqual(['heartbeat 1']);
  beat = async () => Date.now() + 10 * SECOND;
  expect(await sentWithin(20 * SECOND)).toEqual(['enroll', 'heartbeat 2']);
  expect(await sentWithin(20 * SECOND)).toEqual(['enroll', 'heartbeat 3']);
});
