// 200 phones at work in one internet room, as a process of their own, which `internet-room.bench.ts` starts. When most of
// them are in, it says so, and waits for a word before it begins to measure.
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { GuestJoinConflict, type GuestTransport } from '../../ui/src/remote/singer/room/guest-transport.ts';
import { lookupRelayRoom } from '../../ui/src/remote/singer/room/relay-lookup.ts';
import { createRelayGuestTransport } from '../../ui/src/remote/singer/room/relay-transport.ts';
import { SingerClient } from '../../ui/src/remote/singer/room/singer-client.ts';

export interface PhonesResult {
  /** How long each call took, but searches and applause, in milliseconds. */
  readonly times: readonly number[];
  /** The calls that nobody answered. */
  readonly lost: readonly string[];
  readonly searches: number;
  /** From the first of the last 30 who press "Join" to the last who is in; null: not all of them are. */
  readonly lastJoinMs: number | null;
}

const EARLY_PHONES = 170;
const LATE_PHONES = 30;
const DOORS = 5;
const LATE_JOINS_MS = 10_000;
const WORK_MS = 30_000;
/** As the page does by itself. */
const REFRESH_MS = 15_000;
const CLAPS_AT_ONCE = 3;
const CLAPS_EVERY_MS = 5_000;

process.on('disconnect', () => process.exit());
const [origin = '', code = ''] = process.argv.slice(2);
const times: number[] = [];
const lost: string[] = [];
const ending = new AbortController();
const work: Promise<void>[] = [];

function measured(ask: GuestTransport): GuestTransport {
  return async (operation, body, session) => {
    const asked = performance.now();
    const isSlow = operation === 'applause' || Boolean(body.query);
    try {
      return await ask(operation, body, session);
    } catch (error) {
      if (!(error instanceof GuestJoinConflict)) lost.push(`${operation}: ${error}`);
      throw error;
    } finally {
      if (!isSlow) times.push(performance.now() - asked);
    }
  };
}

/** One press on "Join". */
async function join(name: string): Promise<SingerClient> {
  const room = await lookupRelayRoom(origin, code);
  const phone = new SingerClient(measured(createRelayGuestTransport(origin, room, () => {})), '');
  await phone.join(name);
  if (phone.view.current.joined) work.push(use(phone));
  return phone;
}

/** Looks at the show again and again, and asks for a song now and then. */
async function use(phone: SingerClient): Promise<void> {
  await pause(Math.random() * REFRESH_MS);
  while (!ending.signal.aborted) {
    await phone.refresh();
    const { songs } = phone.view.current;
    const song = songs[Math.floor(Math.random() * songs.length)];
    if (song && Math.random() < 0.05) await phone.request(song.id);
    await pause(REFRESH_MS);
  }
}

const pause = (ms: number) => wait(ms, undefined, { signal: ending.signal }).catch(() => {});

function joinWithin(ms: number, count: number, name: string): Promise<readonly SingerClient[]> {
  const joins = Array.from({ length: count }, async (_, index) => {
    await pause((index * ms) / count);
    return join(`${name} ${index + 1}`);
  });
  return Promise.all(joins);
}

async function repeat(everyMs: number, act: (round: number) => void): Promise<void> {
  for (let round = 0; !ending.signal.aborted; round += 1) {
    act(round);
    await pause(everyMs);
  }
}

/** They come one after another through some doors, and press again when they have to. */
const early = await Promise.all(
  Array.from({ length: DOORS }, async (_, door) => {
    const phones: SingerClient[] = [];
    while (phones.length < EARLY_PHONES / DOORS) {
      const phone = await join(`Guest ${door + 1}-${phones.length + 1}`);
      if (phone.view.current.joined) phones.push(phone);
    }
    return phones;
  }),
).then((doors) => doors.flat());
const phoneAt = (index: number) => early[index % early.length] as SingerClient;
process.send?.('in');
await once(process, 'message');
times.length = 0;
let searches = 0;
work.push(
  repeat(1000, (round) => {
    searches += 1;
    work.push(phoneAt(round).search(`song ${round}`));
  }),
  repeat(CLAPS_EVERY_MS, (round) => {
    for (let clap = 0; clap < CLAPS_AT_ONCE; clap += 1) {
      work.push(phoneAt(EARLY_PHONES - 1 - round * CLAPS_AT_ONCE - clap).applaud());
    }
  }),
);
const begun = performance.now();
const late = await joinWithin(LATE_JOINS_MS, LATE_PHONES, 'Late guest');
const lastJoinMs = late.every(({ view }) => view.current.joined) ? performance.now() - begun : null;
await wait(WORK_MS - (performance.now() - begun));
ending.abort();
// More may come while the last ones end.
for (const task of work) await task;
process.send?.({ times, lost, searches, lastJoinMs } satisfies PhonesResult, () => process.exit());
