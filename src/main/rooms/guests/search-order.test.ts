/*
 * Checks the order of search results against generated libraries and services. `promised` works
 * out the expected list from the raw songs alone, and `readAll` reads the real one page by page
 * through the catalog. The first test lets every service answer at once. The second mixes late
 * answers with looks at offsets the guest was given, and keeps in `seen` what he has read, which
 * must not move afterwards.
 */
import { setImmediate as settled } from 'node:timers/promises';
import * as fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import type { GuestCatalogItem } from '../../../remote/guest-records.ts';
import type { GuestProviderTrack } from './guest-providers.ts';
import {
  GUEST,
  karaFunTrack,
  karaokeNerdsTrack,
  type ReadingTrial,
  readingTrial,
  song,
  video,
  youTubeTrack,
} from './guest-reading.fixture.ts';

/** What the host and the services have for one search. */
interface Songs {
  readonly ownSongs: readonly LibraryVersion[];
  readonly ownVideos: readonly LibraryVersion[];
  readonly karafun: readonly GuestProviderTrack[];
  readonly partytyme: readonly GuestProviderTrack[];
  readonly karaokenerds: readonly (readonly GuestProviderTrack[])[];
  readonly youtube: readonly GuestProviderTrack[];
}

const recordingOf = ({ source }: Pick<LibraryVersion, 'source'>) => recordingKeyFor(source, null);

/** The order that guests are promised. */
function promised({ ownSongs, ownVideos, karafun, partytyme, karaokenerds, youtube }: Songs): readonly string[] {
  // The host's recordings count from the start, so a service's track of the same recording is left
  // out. The filter below adds to this set as it goes: the first service in the list keeps a
  // recording, and YouTube has to be filtered last.
  const recordings = new Set([...ownSongs, ...ownVideos].map(recordingOf));
  const isNewRecording = (track: GuestProviderTrack) => {
    const isNew = !recordings.has(recordingOf(track));
    recordings.add(recordingOf(track));
    return isNew;
  };
  const names = new Set<string>();
  const foundSongs = [...karafun, ...partytyme, ...karaokenerds.flat()].filter(isNewRecording);
  for (const { artist, title } of [...ownSongs, ...foundSongs]) names.add(`${artist}: ${title}`);
  // A video gives way to a song of the same name, whether the host's own or a found one. Its
  // recording stays in `recordings` all the same, so YouTube can't bring it back.
  const videos = ownVideos.filter(({ artist, title }) => !names.has(`${artist}: ${title}`));
  for (const { artist, title } of videos) names.add(`${artist}: ${title}`);
  // Found videos are compared with the names so far, but not with each other: two of the same name
  // both stay. With a reversed guess, artist 'Moon 1' and title 'Ida' also give way to 'Ida: Moon
  // 1'.
  const foundVideos = youtube.filter(isNewRecording).filter(({ artist, title, reverseTitleGuess }) => {
    return !names.has(`${artist}: ${title}`) && !(reverseTitleGuess && names.has(`${title}: ${artist}`));
  });
  const found = (tracks: readonly GuestProviderTrack[]) => tracks.map((track) => String(recordingOf(track)));
  return [...ownSongs.map(({ id }) => id), ...found(foundSongs), ...videos.map(({ id }) => id), ...found(foundVideos)];
}

/**
 * Found songs get a random id in each trial, so only their recording can be compared. The host's
 * versions keep their own id.
 */
const nameOf = ({ id, recordingId }: GuestCatalogItem) => (id.startsWith('version-') ? id : String(recordingId));

/**
 * Two artists and five titles make only ten names, so that equal names from different sources come
 * up often.
 */
const anyArtist = fc.constantFrom('Ida', 'Lo');
const anyTitle = fc.constantFrom('Moon 1', 'Moon 2', 'Moon 3', 'Moon 4', 'Moon 5');
/** Karaoke Nerds, YouTube and the host have some of the same videos. */
const anyVideo = fc.integer({ min: 1, max: 12 }).map(String);
const listOf = <Value>(one: fc.Arbitrary<Value>) => fc.array(one, { maxLength: 4 });
const anyPartyTyme = fc.tuple(anyVideo, anyArtist, anyTitle).map(([videoId, artist, title]) => ({
  ...karaFunTrack(0, artist, title),
  source: { provider: 'partytyme', catalog: 'consumer', videoId } as const,
}));
const anyYouTube = fc.tuple(anyVideo, anyArtist, anyTitle, fc.boolean()).map(([name, artist, title, isReversed]) => {
  return isReversed
    ? youTubeTrack(name, title, artist, { reverseTitleGuess: true })
    : youTubeTrack(name, artist, title);
});
/**
 * Karaoke Nerds has at least one page, though it may be empty: with none, `page + 1` would never
 * equal the length, and the cursors would lead on without a last page.
 */
const anySongs: fc.Arbitrary<Songs> = fc.record({
  ownSongs: fc.uniqueArray(
    fc.tuple(anyVideo, anyArtist, anyTitle).map((name) => song(`s${name[0]}`, name[1], name[2])),
    { selector: ({ id }) => id, maxLength: 4 },
  ),
  ownVideos: fc.uniqueArray(
    fc.tuple(anyVideo, anyArtist, anyTitle).map((name) => video(...name)),
    { selector: ({ id }) => id, maxLength: 4 },
  ),
  karafun: listOf(fc.tuple(fc.integer({ min: 1, max: 9 }), anyArtist, anyTitle).map((name) => karaFunTrack(...name))),
  partytyme: listOf(anyPartyTyme),
  karaokenerds: fc.array(listOf(fc.tuple(anyVideo, anyArtist, anyTitle).map((name) => karaokeNerdsTrack(...name))), {
    minLength: 1,
    maxLength: 5,
  }),
  youtube: listOf(anyYouTube),
});

type Service = 'karafun' | 'partytyme' | 'karaokenerds' | 'youtube';

/** `answers`: resolves when this service may answer; Karaoke Nerds, page by page. */
function trialWith(songs: Songs, answers: (service: Service, page: number) => Promise<void>): ReadingTrial {
  return readingTrial([...songs.ownVideos, ...songs.ownSongs], {
    async search(source) {
      if (source !== 'karafun' && source !== 'partytyme' && source !== 'youtube') return [];
      await answers(source, 0);
      return songs[source];
    },
    async pageKaraokeNerds(_, cursor) {
      // The cursor is the page number as text. With three pages, null reads page 0 and gives '1',
      // '1' gives '2', and '2' gives null.
      const page = Number(cursor ?? 0);
      await answers('karaokenerds', page);
      const isLast = page + 1 === songs.karaokenerds.length;
      return { tracks: songs.karaokenerds[page] ?? [], nextCursor: isLast ? null : String(page + 1) };
    },
  });
}

const LIMIT = 3;

const look = ({ catalog }: ReadingTrial, offset: number) => catalog.searchCatalog(GUEST.id, offset, LIMIT, 'moon', '');

/** As phones do: they look again, and then go on as long as there is more. */
async function readAll(trial: ReadingTrial): Promise<readonly string[]> {
  // This look sets the searches going; its items are not counted, since the loop starts again at
  // offset 0.
  await look(trial, 0);
  const names: string[] = [];
  for (let offset: number | null = 0; offset !== null; ) {
    const page = await look(trial, offset);
    names.push(...page.items.map(nameOf));
    offset = page.nextOffset;
  }
  return names;
}

// A failed expectation skips `mockRestore` in the test below; this undoes the spy then.
afterEach(() => vi.restoreAllMocks());

test('whatever is found where, guests read it in the promised order', () =>
  fc.assert(
    fc.asyncProperty(anySongs, async (songs) => {
      expect(await readAll(trialWith(songs, async () => {}))).toEqual(promised(songs));
    }),
  ));

test('however late the services are, what a guest has seen stays, and all others follow in the promised order', () => {
  const services: readonly Service[] = ['karafun', 'partytyme', 'karaokenerds', 'youtube'];
  const anyStep = fc.oneof(fc.constantFrom(...services), fc.nat(5));
  return fc.assert(
    fc.asyncProperty(anySongs, fc.array(anyStep, { maxLength: 20 }), async (songs, steps) => {
      // Whoever comes first, the step or the service, creates the promise. So an answer released
      // before its question was asked is not lost.
      const waiting = new Map<string, PromiseWithResolvers<void>>();
      const answerOf = (service: Service, page: number) => {
        const answer = waiting.get(`${service} ${page}`) ?? Promise.withResolvers<void>();
        waiting.set(`${service} ${page}`, answer);
        return answer;
      };
      const trial = trialWith(songs, (service, page) => answerOf(service, page).promise);
      const seen: string[] = [];
      const offsets = [0];
      let pages = 0;
      // Nobody waits here for what is late.
      const patience = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => AbortSignal.abort());
      for (const step of steps) {
        if (typeof step === 'string') {
          // Karaoke Nerds' pages are released in order: its third step frees page 2. Releasing
          // more pages than there are does nothing.
          answerOf(step, step === 'karaokenerds' ? pages : 0).resolve();
          if (step === 'karaokenerds') pages += 1;
          // Waiting for a `setImmediate` lets the promise callbacks run, so the next look finds
          // what this answer brought.
          await settled();
          continue;
        }
        // Only offsets that the guest was told are used. With offsets 0 and 3, step 5 gives 5 % 2
        // = 1, so offset 3.
        const offset = offsets[step % offsets.length] ?? 0;
        const { items, nextOffset } = await look(trial, offset);
        // Who was told that there is more gets more.
        if (offset > 0) expect(items).not.toEqual([]);
        // What was read in this window must come again in the same places; new items may only
        // follow. With four seen and offset 3, one item has to stay, and if three come, `seen`
        // grows to six.
        const stayed = seen.slice(offset, offset + LIMIT);
        expect(items.map(nameOf).slice(0, stayed.length)).toEqual(stayed);
        seen.splice(offset, stayed.length, ...items.map(nameOf));
        if (nextOffset !== null && !offsets.includes(nextOffset)) offsets.push(nextOffset);
      }
      patience.mockRestore();
      for (const service of services) {
        // Frees everything that is still held back. The other services ask only for page 0, so
        // their further promises go unused.
        for (const page of songs.karaokenerds.keys()) answerOf(service, page).resolve();
      }
      await settled();
      // What was seen early keeps its place even against the promise: if D was read first and A,
      // B, C, D is promised, the list is D, A, B, C.
      expect(await readAll(trial)).toEqual([...seen, ...promised(songs).filter((name) => !seen.includes(name))]);
    }),
  );
});
