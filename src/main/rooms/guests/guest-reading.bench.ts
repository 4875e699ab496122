/*
 * Measures what 200 phones cost the thread that runs the show. `measure` plays a minute of
 * requests and refreshes as fast as it can and turns the processor time into a share of that
 * minute; it runs once with the library alone and once with services. `measureStuckQueue` times
 * snapshots of a queue in which no song can start. Both send calls through `answerGuestCall` and
 * turn the replies into JSON, so that this work is counted too. A plain walk through the library
 * is the yardstick beside them.
 */
import { largeShow } from '../../../../test/fixtures/large-show.ts';
import { median } from '../../../../test/fixtures/median.ts';
import type { Report } from '../../../../tools/bench.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { answerGuestCall, type GuestCall } from './answer-guest-call.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';
import { openLanGuestRoom } from './guest-room.ts';
import { guestsTrial, Phone } from './guests.fixture.ts';

const PHONES = 200;
/**
 * About 13.3 a second: each of the 200 phones once in 15 seconds.
 */
const REFRESHES_A_SECOND = PHONES / 15;
const SECONDS = 60;
const WORDS = ['golden', 'summer', 'letters', 'quill', 'faroles', 'moon', 'rain', 'paper'];

interface Guest {
  readonly phone: Phone;
  /** What stands in the search field. */
  readonly query: string;
}

/** So many songs that fit, called so. */
function songsFor(query: string, most: number, first: number): readonly GuestProviderTrack[] {
  return Array.from({ length: most }, (_, index) => {
    // Padded or cut to 11 characters. The end is what stays, because the number that tells the
    // songs apart stands there: `golden 0` with number 3 gives `golden03___`.
    const videoId = `${query.replace(/\W/g, '')}${first + index}`.padEnd(11, '_').slice(-11);
    return {
      artist: `Ida ${index}`,
      title: `${query} ${first + index}`,
      rating: 'unrated',
      source: { provider: 'youtube', videoId },
    };
  });
}

/** Services that find a hundred songs for whatever is looked for. */
const SERVICES: GuestProviderCatalog = {
  sources: () => ['local', 'karaokenerds', 'youtube'],
  // The same text throughout, as nothing about these services changes during a run.
  generation: () => '',
  search: async (_, query) => songsFor(query, 20, 0),
  // The search gives numbers 0 to 19, the first page 20 to 59 and the second 60 to 99: a hundred
  // different songs in all.
  pageKaraokeNerds: async (query, cursor) => ({
    tracks: songsFor(query, 40, cursor === null ? 20 : 60).map((track) => ({
      ...track,
      discoveryOrigin: 'karaokenerds',
    })),
    nextCursor: cursor === null ? 'second' : null,
  }),
};

/**
 * A full room: each phone asks for everything every 15 seconds, and again for the search in its field, and every 2 seconds
 * somebody asks for a song.
 */
export default async function (report: Report): Promise<void> {
  await measure(report, 'own songs', null);
  await measure(report, 'with a hundred found for each search', SERVICES);
  await measureStuckQueue(report);
}

/** Nobody's song can start, as when the drive with all of them has vanished. */
async function measureStuckQueue(report: Report): Promise<void> {
  const show = largeShow();
  // Every request is set to accepted, so that the whole queue is waiting.
  const requests = show.requests.map((request) => ({ ...request, status: 'accepted' as const }));
  const trial = guestsTrial({ ...show, requests }, null);
  const { running, services } = trial;
  const room = openLanGuestRoom(services.remoteAuthority.getAuthority(), () => {});
  const invitation = room.createInvitation(3_600_000);
  const phones = Array.from({ length: PHONES }, (_, index) =>
    new Phone(trial).join(room, invitation, `Guest ${index}`),
  );
  // The median time of ten rounds in which all phones read their snapshot, one after another,
  // while the given songs are missing.
  const read = async (missing: readonly string[]) => {
    services.preparation = { ...services.preparation, missingSongs: new Set(missing) };
    const times: number[] = [];
    for (let round = 0; round < 10; round += 1) {
      // Each time another show, as after a click.
      running.installShowState({ ...running.state, singers: [...running.state.singers] });
      const all = phones.map(({ session }) => ({ operation: 'snapshot', payload: {}, session }) as const);
      times.push(
        await duration(async () => {
          for (const call of all) JSON.stringify((await answerGuestCall(room, call)).body);
        }),
      );
    }
    return median(times);
  };
  // The same queue with nothing missing, for comparison.
  const beside = await read([]);
  const stuck = await read(requests.map(({ versionId }) => versionId));
  trial.close();
  // The numbers are written by hand, not counted: they must be kept in step with `PHONES` and
  // `largeShow`.
  const name = '200 phones read a queue of 5,000 requests of which none can be sung';
  report(name, stuck, 'ms', `all of them can be: ${beside.toFixed(1)} ms`);
}

async function measure(report: Report, name: string, providers: GuestProviderCatalog | null): Promise<void> {
  const trial = guestsTrial(largeShow(), providers);
  const { running, services } = trial;
  const room = openLanGuestRoom(services.remoteAuthority.getAuthority(), () => {});
  const invitation = room.createInvitation(3_600_000);
  const guests = Array.from({ length: PHONES }, (_, index): Guest => {
    const phone = new Phone(trial).join(room, invitation, `Guest ${index}`);
    // The number makes each phone's query different, such as `golden 0` and `summer 1`, so no two
    // phones share a search.
    return { phone, query: `${WORDS[index % WORDS.length]} ${index}` };
  });
  // The library as it was before the requests; the plain walks go through this list to the end,
  // even when songs are added meanwhile.
  const { versions } = running.state;

  const ask = async ({ phone }: Guest, operation: GuestCall['operation'], payload: object) => {
    const reply = await answerGuestCall(room, { operation, payload, session: phone.session });
    // A refusal would be quick and make the result look better than it is, so it ends the run.
    if (reply.status !== 200) throw new Error(`${operation} was refused.`);
    // As it goes to the thread that talks to the phones.
    return JSON.stringify(reply.body);
  };
  const search = (guest: Guest, query: string) => ask(guest, 'catalog', { offset: 0, limit: 50, query });
  const refresh = async (guest: Guest) => {
    await ask(guest, 'snapshot', {});
    await search(guest, guest.query);
  };
  const find = async (guest: Guest, query: string): Promise<unknown> =>
    JSON.parse(await search(guest, query)).items[0]?.id;

  let [requests, refreshes, walks] = [0, 0, 0];
  const afterRequest: number[] = [];
  const plainWalks: number[] = [];
  for (let second = 0; second < SECONDS; second += 2) {
    // Each step stands for two seconds, and 27 phones take their turn in it: at second 2 those
    // from 27 to 53. The remainder below starts again with the first phone after the last.
    const from = Math.round(second * REFRESHES_A_SECOND);
    const asking = Array.from({ length: Math.round(2 * REFRESHES_A_SECOND) }, (_, index) => from + index);
    const [first, ...others] = asking.flatMap((place) => guests[place % PHONES] ?? []);
    if (!first) continue;
    // What only a service has comes into the library with the request.
    const versionId = providers ? await find(first, `nowhere ${second}`) : versions[second * 91 + 1]?.id;
    requests += await processorTime(() => ask(first, 'request', { command: first.phone.command({ versionId }) }));
    refreshes += await processorTime(async () => {
      // The first phone refreshes right after the request, so it is the one that meets the changed
      // show; the others follow in the same state.
      afterRequest.push(await duration(() => refresh(first)));
      for (const guest of others) await refresh(guest);
    });
    plainWalks.push(await duration(async () => walk(versions, first.query)));
    if (second % 20 === 0) {
      // Walked only at seconds 0, 20 and 40, which is 3 of the 30 steps, and therefore counted ten
      // times.
      walks += 10 * (await processorTime(async () => [first, ...others].map(({ query }) => walk(versions, query))));
    }
  }

  const afterEdit: number[] = [];
  for (const guest of guests.slice(0, 20)) {
    // The song gets the guest's own query as its title, so the edit changes what that very search
    // has to find.
    running.perform({ type: 'editVersion', id: versions[1]?.id ?? '', title: guest.query, artist: 'Ida' }, 'host');
    afterEdit.push(await duration(() => refresh(guest)));
  }
  trial.close();

  // Milliseconds of work in percent of the minute: 6,000 ms / 60 / 10 = 10 %.
  const share = (milliseconds: number) => milliseconds / SECONDS / 10;
  const beside = [
    `the requests alone: ${share(requests).toFixed(1)} %`,
    `walking the library for each refresh: ${share(walks).toFixed(0)} %`,
  ];
  report(`of the main loop for 200 phones, 50,000 songs, ${name}`, share(requests + refreshes), '%', beside.join('; '));
  const edited = [
    `after the host has edited a song: ${median(afterEdit).toFixed(1)} ms`,
    `walking the library: ${median(plainWalks).toFixed(1)} ms`,
  ].join('; ');
  report(`the first refresh of a phone, with its search, after a request, ${name}`, median(afterRequest), 'ms', edited);
}

/** The plain way to what one refresh shows. */
function walk(versions: readonly LibraryVersion[], query: string): number {
  const terms = query.split(' ');
  const texts = versions
    .filter(({ removedFromLibrary }) => removedFromLibrary !== true)
    .map(({ artist, title }) => `${artist} ${title}`.toLowerCase());
  return texts.filter((text) => terms.every((term) => text.includes(term))).length;
}

/** Of this thread, in milliseconds. */
async function processorTime(work: () => Promise<unknown>): Promise<number> {
  // Counts only while this thread is computing, not while it waits. Node gives microseconds, hence
  // the division by 1000.
  const before = process.threadCpuUsage();
  await work();
  const { user, system } = process.threadCpuUsage(before);
  return (user + system) / 1000;
}

/**
 * Time on the clock, waiting included, unlike `processorTime`.
 */
async function duration(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
