/*
 * Measures how long 200 searching phones wait for songs and what share of this thread's time their
 * searches cost. The phones run in a worker and send their questions over a message channel to a
 * guest room that is opened here, so the processor time counted here leaves out their own work.
 * Each of the two runs has its own trial, room and worker, with services of different slowness. A
 * run counts from the worker's first message to its second, which brings the reports, while a
 * timer keeps changing the show.
 */
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { MessageChannel, Worker } from 'node:worker_threads';
import type {
  PhoneAnswer,
  PhoneQuestion,
  PhoneReport,
  SearchingPhones,
} from '../../../../test/app/searching-phones.ts';
import { largeShow } from '../../../../test/fixtures/large-show.ts';
import type { Report } from '../../../../tools/bench.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { answerGuestCall } from './answer-guest-call.ts';
import type { GuestProviderCatalog } from './guest-providers.ts';
import { karaokeNerdsTrack, youTubeTrack } from './guest-reading.fixture.ts';
import { openLanGuestRoom } from './guest-room.ts';
import { guestsTrial } from './guests.fixture.ts';

const PHONES = 200;
/** Songs before this one have short numbers, which stand in many titles. */
const FIRST_SONG = 9_000;
const CHANGE_EVERY_MS = 2_000;
const SONGS_IN_A_PAGE = 50;

export const onlyWhenNamed = true;

/** The guests of a full room look for songs, each for another one, while the host keeps changing the show. */
export default async function (report: Report): Promise<void> {
  await benchSearches(report, {
    name: 'silent services',
    // After so long the application gives them up.
    karaokeNerds: () => silence(10_000),
    youTube: () => silence(25_000),
    sights: ['own'],
    // The host has more than a page of them.
    textFor: ({ title, artist }) => `${title.replace(/ \d+$/, '')} ${artist}`,
  });
  await benchSearches(report, {
    name: 'services of 0.5 and 3 s',
    karaokeNerds: () => pass(500),
    youTube: () => pass(3_000),
    sights: ['own', 'found'],
    // The title keeps its number here, so the text asks for one song more exactly than in the
    // first run.
    textFor: ({ title, artist }) => `${title} ${artist}`,
  });
}

interface Services {
  readonly name: string;
  karaokeNerds(): Promise<void>;
  youTube(): Promise<void>;
  /** The songs that come into sight: the host's own, and those that the services find. */
  readonly sights: readonly ('own' | 'found')[];
  /** What a guest types who wants this song. */
  textFor(song: LibraryVersion): string;
}

async function silence(ms: number): Promise<never> {
  await pass(ms);
  throw new Refusal('The service is silent.');
}

/** What still waits when the phones have gone keeps nobody. */
const pass = (ms: number) => wait(ms, undefined, { ref: false });

async function benchSearches(report: Report, services: Services): Promise<void> {
  const trial = guestsTrial(largeShow(), catalogOf(services));
  const { running } = trial;
  const room = openLanGuestRoom(trial.services.remoteAuthority.getAuthority(), () => {});
  const { port1: line, port2: phonesEnd } = new MessageChannel();
  let searches = 0;
  // Questions don't wait for each other: while one awaits a slow service the next is taken up, so
  // the id has to go back with the answer.
  line.on('message', async ({ id, call }: PhoneQuestion) => {
    if (call.operation === 'catalog') searches += 1;
    const { status, body } = await answerGuestCall(room, call);
    line.postMessage({ id, status, text: JSON.stringify(body) } satisfies PhoneAnswer);
  });
  const workerData: SearchingPhones = {
    line: phonesEnd,
    invitation: room.createInvitation(3_600_000),
    queries: running.state.versions.slice(FIRST_SONG, FIRST_SONG + PHONES).map(services.textFor),
  };
  const module = new URL('../../../../test/app/searching-phones.ts', import.meta.url);
  // The port has to be transferred, as a message port can't be copied into a worker.
  const phones = new Worker(module, { workerData, transferList: [phonesEnd] });
  await once(phones, 'message');

  const [start, before] = [performance.now(), processorMs()];
  // Processor time of the host's own changes, which is taken off below so that the share is that
  // of the searches.
  let ofChanges = 0;
  const host = setInterval(() => {
    const changeBegan = processorMs();
    running.perform({ type: 'addSinger', singer: { id: crypto.randomUUID(), name: 'Ana' } }, 'host');
    ofChanges += processorMs() - changeBegan;
  }, CHANGE_EVERY_MS);
  const [reports = []]: PhoneReport[][] = await once(phones, 'message');
  const passed = performance.now() - start;
  // With 1,000 ms of processor time, 100 of them for changes, in 10,000 ms that passed, the share
  // is 0.09.
  const share = (processorMs() - before - ofChanges) / passed;
  // Stopped before the trial closes, or a late tick would still change its show.
  clearInterval(host);
  await phones.terminate();
  trial.close();

  const on = (count: number) => `on ${count} of ${PHONES} phones`;
  for (const songs of services.sights) {
    // A phone that never saw such songs counts as infinitely slow. With 1,200 ms, 3,400 ms and one
    // without a time, the slowest is Infinity, and the note says 2 phones.
    const times = reports.map(({ [songs]: after }) => after ?? Number.POSITIVE_INFINITY);
    const seen = on(times.filter(Number.isFinite).length);
    report(`until ${songs} songs are in sight, slowest phone; ${services.name}`, Math.max(...times) / 1000, 's', seen);
  }
  const blocked = reports.reduce((sum, phone) => sum + phone.blocked, 0) / reports.length;
  const more = on(reports.filter(({ getsMore }) => getsMore).length);
  report(`of the time buttons are blocked; ${services.name}`, blocked * 100, '%', `"Load more songs" works ${more}`);
  report(
    `of the main loop for ${PHONES} searching phones; ${services.name}`,
    share * 100,
    '%',
    `${Math.round((searches / passed) * 1000)} searches a second`,
  );
}

/** Two pages and a few videos for every text. */
function catalogOf({ karaokeNerds, youTube }: Services): GuestProviderCatalog {
  let videos = 0;
  // Both services share the counter for the whole run, so no two tracks get the same number or
  // title.
  const tracks = (length: number, trackOf: typeof karaokeNerdsTrack) =>
    Array.from({ length }, () => {
      videos += 1;
      return trackOf(String(videos), 'Lo', `Found ${videos}`);
    });
  return {
    sources: () => ['local', 'karaokenerds', 'youtube'],
    generation: () => '',
    async search() {
      await youTube();
      return tracks(20, youTubeTrack);
    },
    async pageKaraokeNerds(_, cursor) {
      await karaokeNerds();
      // The cursor is null for the first page and 'second' for the next, which ends the list: 100
      // songs in two pages, beside the 20 videos.
      return { tracks: tracks(SONGS_IN_A_PAGE, karaokeNerdsTrack), nextCursor: cursor === null ? 'second' : null };
    },
  };
}

/** Of this thread alone. */
function processorMs(): number {
  // Given in microseconds: 1,500 of user and 500 of system time make 2 ms, the unit of
  // `performance.now()`.
  const { user, system } = process.threadCpuUsage();
  return (user + system) / 1000;
}
