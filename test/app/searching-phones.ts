// Phones of guests who look for songs, in a thread of its own: each finds some, and then wants more of them.
import { setTimeout as wait } from 'node:timers/promises';
import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import type { GuestCall, GuestReply } from '../../src/main/rooms/guests/answer-guest-call.ts';
import { follow } from '../../ui/src/components/live-record.ts';
import { GuestRefused, type GuestTransport } from '../../ui/src/remote/singer/room/guest-transport.ts';
import { SingerClient } from '../../ui/src/remote/singer/room/singer-client.ts';

export interface SearchingPhones {
  /** Leads to the room. */
  readonly line: MessagePort;
  readonly invitation: string;
  /** One phone for each: what its guest looks for. */
  readonly queries: readonly string[];
}

export interface PhoneQuestion {
  readonly id: number;
  readonly call: GuestCall;
}

export interface PhoneAnswer {
  readonly id: number;
  readonly status: GuestReply['status'];
  readonly text: string;
}

export interface PhoneReport {
  /** So many milliseconds later the first song of the host was in sight; null: never. */
  readonly own: number | null;
  /** The same for songs of the services. */
  readonly found: number | null;
  /** The share of the time in which buttons were. */
  readonly blocked: number;
  /** "Load more songs" works. */
  readonly getsMore: boolean;
}

/** All have begun to search after so long. */
const BEGIN_WITHIN_MS = 15_000;
const READING_MS = 16_000;
const PATIENCE_MS = 5_000;
/** As on the page. What blocks its buttons for a shorter time is not to be seen. */
const REFRESH_EVERY_MS = 15_000;
const UNSEEN_MS = 400;

const { line, invitation, queries }: SearchingPhones = workerData;
const waiting = new Map<number, PromiseWithResolvers<PhoneAnswer>>();
let lastId = 0;

const ask = (async (operation, payload, session) => {
  const answer = Promise.withResolvers<PhoneAnswer>();
  lastId += 1;
  waiting.set(lastId, answer);
  line.postMessage({ id: lastId, call: { operation, payload, session: session ?? null } } satisfies PhoneQuestion);
  const { status, text } = await answer.promise;
  if (status !== 200) throw new GuestRefused();
  return JSON.parse(text);
}) as GuestTransport;

line.on('message', (answer: PhoneAnswer) => {
  waiting.get(answer.id)?.resolve(answer);
  waiting.delete(answer.id);
});

async function search(client: SingerClient, query: string): Promise<PhoneReport> {
  const { view } = client;
  const start = performance.now();
  const passed = () => performance.now() - start;
  void client.search(query);
  let [own, found, blocked]: [number | null, number | null, number] = [null, null, 0];
  const endReading = follow(
    view,
    ({ songs }) => [songs],
    ([songs]) => {
      if (songs.some(({ title }) => !title.startsWith('Found'))) own ??= passed();
      if (songs.some(({ title }) => title.startsWith('Found'))) found ??= passed();
      return undefined;
    },
  );
  const endRefreshes = follow(
    view,
    ({ busy }) => [busy],
    ([busy]) => {
      const since = passed();
      const timer = busy ? undefined : setInterval(() => client.refresh(), REFRESH_EVERY_MS);
      return () => {
        clearInterval(timer);
        if (busy) blocked += Math.max(0, passed() - since - UNSEEN_MS);
      };
    },
  );
  await wait(READING_MS);
  const before = view.current.songs.length;
  await Promise.race([client.more(), wait(PATIENCE_MS)]);
  endReading();
  endRefreshes();
  return { own, found, blocked: blocked / passed(), getsMore: view.current.songs.length > before };
}

const clients = queries.map(() => new SingerClient(ask, invitation));
for (const [index, client] of clients.entries()) await client.join(`Guest ${index}`);
parentPort?.postMessage('joined');
const reports = clients.map(async (client, index) => {
  await wait((index / clients.length) * BEGIN_WITHIN_MS);
  return search(client, queries[index] ?? '');
});
const done = await Promise.all(reports);
// The room may only close when it has answered.
await Promise.all([...waiting.values()].map(({ promise }) => promise));
parentPort?.postMessage(done);
