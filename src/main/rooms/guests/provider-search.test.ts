/*
 * Checks how ProviderSearch asks the services for guests and which answers it lets count. Each
 * test builds a service over a made-up provider catalog, looks with find or findInPages, awaits
 * the promises in coming, and looks again, since answers show only in a later look. Promises that
 * the tests resolve themselves, and a generation that they change midway, decide what arrives when
 * and under which settings.
 */
import { expect, test, vi } from 'vitest';
import { createInitialState } from '../../../domain/show/initial-state.ts';
import type { ShowPolicy } from '../../../domain/show/state.ts';
import type { GuestProviderCatalog, GuestProviderTrack, KaraokeNerdsPage } from './guest-providers.ts';
import { karaFunTrack, karaokeNerdsTrack, youTubeTrack } from './guest-reading.fixture.ts';
import { type FoundSoFar, ProviderSearch } from './provider-search.ts';

const { policy } = createInitialState('show', 'epoch');

/**
 * Keeps the order of the answers, so the expectations also check which source comes first.
 */
const titles = ({ answers }: FoundSoFar) => answers.flat().map(({ track }) => track.title);

/**
 * By default every source finds nothing and the generation never changes; a test replaces only
 * what it is about.
 */
function searchIn(providers: Partial<GuestProviderCatalog>) {
  const port: GuestProviderCatalog = {
    sources: () => ['local', 'karaokenerds', 'karafun', 'youtube'],
    generation: () => 'first',
    search: async () => [],
    pageKaraokeNerds: async () => ({ tracks: [], nextCursor: null }),
    ...providers,
  };
  return new ProviderSearch(port, () => 0);
}

/** Looks until nothing more comes. */
async function wait<Found extends FoundSoFar>(look: () => Found): Promise<Found> {
  // One round may not be enough, as a look can ask for a further page once the one before is
  // there. It ends only when nothing is coming, so a promise that never settles would hang the
  // test.
  for (;;) {
    const found = look();
    if (found.coming.length === 0) return found;
    await Promise.all(found.coming);
  }
}

test.each<[string, Partial<ShowPolicy>, readonly string[]]>([
  ['every source in its order', {}, ['karaokenerds', 'karafun', 'youtube']],
  ['where songs are known to be clean', { ageRestricted: true }, ['karafun']],
  ['nothing when the host has chosen the songs', { includeVersionIds: [] }, []],
])('guests search %s', (_, change, sources) => {
  const asked: string[] = [];
  const service = searchIn({
    async search(source) {
      asked.push(source);
      return [];
    },
    async pageKaraokeNerds() {
      asked.push('karaokenerds');
      return { tracks: [], nextCursor: null };
    },
  });
  const show = { policy: { ...policy, ...change } };
  // Nothing is awaited before the expectation, so the services have to be asked during these two
  // calls. Karaoke Nerds stands first in the list because its pages are asked for first here.
  service.findInPages('ana', 'moon', show, 1);
  service.find('ana', 'moon', show);
  expect(asked).toEqual(sources);
});

test('a slow source holds up no other, and one that fails has found nothing so far', async () => {
  const slow = Promise.withResolvers<readonly GuestProviderTrack[]>();
  const service = searchIn({
    search: (source) => (source === 'karafun' ? slow.promise : Promise.resolve([youTubeTrack('y1', 'Lo', 'quick')])),
  });
  const look = () => service.find('ana', 'moon', { policy });
  // Only YouTube's answer can settle this race, as KaraFun's is still held back.
  await Promise.race(look().coming);
  expect(titles(look())).toEqual(['quick']);
  slow.resolve([karaFunTrack(1, 'Lo', 'slow')]);
  // KaraFun's song comes first although it arrived last: the order is that of the sources, not of
  // arrival.
  expect(titles(await wait(look))).toEqual(['slow', 'quick']);
  // The very same list has to come back from each look. PagedSearches compares answers by
  // identity, and would merge its rows again for every new one.
  expect(look().answers[0]).toBe(look().answers[0]);
});

test('a search that takes too long is no fault', async () => {
  const errors = vi.spyOn(console, 'error');
  // Only the next timeout is aborted from the start; the search then rejects with the reason of
  // its signal.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.abort(new DOMException('Late', 'TimeoutError')));
  const service = searchIn({
    sources: () => ['karafun'],
    search: async (_source, _query, signal) => Promise.reject(signal.reason),
  });
  expect(titles(await wait(() => service.find('ana', 'moon', { policy })))).toEqual([]);
  expect(errors).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test('what was found for another account doesn’t count', async () => {
  let account = 'first';
  const slow = Promise.withResolvers<readonly GuestProviderTrack[]>();
  const search = vi.fn(() => slow.promise);
  const service = searchIn({ sources: () => ['karafun'], generation: () => account, search });
  const { coming } = service.find('ana', 'moon', { policy });
  account = 'second';
  slow.resolve([karaFunTrack(1, 'Lo', 'Moon')]);
  await Promise.all(coming);
  // Back to the account under which the search began. The answer came in under the second one, so
  // it must not turn up even now.
  account = 'first';
  expect(titles(service.find('ana', 'moon', { policy }))).toEqual([]);
});

/** A catalog with one song on each page, called by its place. */
function catalog(length: number) {
  const now = { name: 'old', length };
  const pageKaraokeNerds = vi.fn(async (_: string, cursor: string | null): Promise<KaraokeNerdsPage | null> => {
    // A cursor is the catalog's name and a place: 'old-1' gives the song 'old 1' and leads to
    // 'old-2', if the catalog is that long. Without a cursor, reading starts at place 0.
    const [name, place] = (cursor ?? `${now.name}-0`).split('-');
    // Null tells that the cursor belongs to a catalog that has been replaced.
    if (name !== now.name) return null;
    const next = Number(place) + 1;
    const tracks = [karaokeNerdsTrack(`${name}${place}`, 'Ida', `${name} ${place}`)];
    return { tracks, nextCursor: next < now.length ? `${name}-${next}` : null };
  });
  return { now, pageKaraokeNerds };
}

test('Karaoke Nerds is read as many pages as are wished for, once for all, and never more than 20', async () => {
  const { pageKaraokeNerds } = catalog(30);
  const service = searchIn({ pageKaraokeNerds });
  const read = (guest: string, pages: number) => wait(() => service.findInPages(guest, 'moon', { policy }, pages));
  const two = await read('ana', 2);
  expect([titles(two), two.hasNext]).toEqual([['old 0', 'old 1'], true]);
  await read('bo', 2);
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(2);
  const all = await read('ana', 50);
  // The catalog has 30 pages, yet reading ends at 20 and hasNext is false. Two of them were read
  // before, so this adds 18 calls.
  expect([titles(all).length, all.hasNext]).toEqual([20, false]);
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(20);
});

test('when the catalog of Karaoke Nerds is replaced, the new one is read from its beginning', async () => {
  const { now, pageKaraokeNerds } = catalog(3);
  const service = searchIn({ pageKaraokeNerds });
  const read = (pages: number) => wait(() => service.findInPages('ana', 'moon', { policy }, pages));
  await read(1);
  now.name = 'new';
  expect(titles(await read(2))).toEqual(['new 0', 'new 1']);
  // The calls are old-0, then old-1, which gives null, then new-0 and new-1.
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(4);
});

test.each<[string, string, string]>([
  ['whose next one leads back to itself', 'here', 'first'],
  ['whose next one is no cursor', 'a b', 'first'],
  ['that was found with other settings', 'there', 'second'],
])('a page of Karaoke Nerds %s doesn’t count', async (_, nextCursor, meanwhile) => {
  const tracks = [karaokeNerdsTrack('k1', 'Ida', 'Moon')];
  let settings = 'first';
  const service = searchIn({
    generation: () => settings,
    async pageKaraokeNerds(_query, cursor) {
      if (cursor === null) return { tracks, nextCursor: 'here' };
      // Changes the settings while the second page is on its way; in the first two cases they stay
      // the same.
      settings = meanwhile;
      return { tracks, nextCursor };
    },
  });
  const look = () => service.findInPages('ana', 'moon', { policy }, 2);
  // The first round brings the first page, the second round the page in question. Both pages carry
  // the same song, so one that wrongly counted would show as a second 'Moon'.
  await Promise.all(look().coming);
  await Promise.all(look().coming);
  settings = 'first';
  expect(titles(look())).toEqual(['Moon']);
});
