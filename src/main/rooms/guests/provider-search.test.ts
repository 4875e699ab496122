import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { createInitialState } from '../../../domain/show/initial-state.ts';
import type { ShowPolicy } from '../../../domain/show/state.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';
import { karaFunTrack, youTubeTrack } from './guest-reading.fixture.ts';
import { type CatalogCandidate, ProviderSearch } from './provider-search.ts';

const { policy } = createInitialState('show', 'epoch');

const titles = (found: readonly CatalogCandidate[]) => found.map(({ track }) => track.title);

afterEach(() => vi.restoreAllMocks());

/** Answers when it is told to, with a song that is called like the query. */
function slowService() {
  const asked = new Map<string, PromiseWithResolvers<readonly GuestProviderTrack[]>>();
  const search: GuestProviderCatalog['search'] = (_, query) => {
    const answer = Promise.withResolvers<readonly GuestProviderTrack[]>();
    asked.set(query, answer);
    return answer.promise;
  };
  const answer = (query: string) => asked.get(query)?.resolve([karaFunTrack(1, 'Lo', query)]);
  return { asked, search, answer };
}

function searchIn(providers: Partial<GuestProviderCatalog>, clock = { now: 0 }) {
  const port: GuestProviderCatalog = {
    sources: () => ['local', 'karafun', 'youtube'],
    generation: () => 'first',
    search: async () => [],
    pageKaraokeNerds: null,
    ...providers,
  };
  return new ProviderSearch(port, () => clock.now);
}

test('what several guests look for is looked for once, and again only after a while', async () => {
  const clock = { now: 0 };
  let songs: readonly GuestProviderTrack[] = [];
  const search = vi.fn(async () => songs);
  const service = searchIn({ sources: () => ['karafun'], search }, clock);
  const find = async (query: string) => titles(await service.find(query, { policy }));
  expect(await Promise.all([find('moon'), find(' moon ')])).toEqual([[], []]);
  songs = [karaFunTrack(1, 'Lo', 'Moon')];
  // [time, what is found, how often the service was asked]
  const rows = [
    [19_999, [], 1],
    [20_000, ['Moon'], 2],
    [619_999, ['Moon'], 2],
    [620_000, ['Moon'], 3],
  ] as const;
  for (const [now, found, times] of rows) {
    clock.now = now;
    expect([await find('moon'), search.mock.calls.length]).toEqual([found, times]);
  }
});

test.each<[string, string, Partial<ShowPolicy>, readonly string[]]>([
  ['every source in its order', 'moon', {}, ['karafun', 'youtube']],
  ['where songs are known to be clean', 'moon', { ageRestricted: true }, ['karafun']],
  ['nothing for one letter', ' m ', {}, []],
  ['nothing when the host has chosen the songs', 'moon', { includeVersionIds: [] }, []],
])('guests search %s', async (_, query, change, sources) => {
  const search = vi.fn(async () => []);
  await searchIn({ search }).find(query, { policy: { ...policy, ...change } });
  expect(search.mock.calls.map(([source]: readonly string[]) => source)).toEqual(sources);
});

test('a fifth search waits for its turn', async () => {
  const { asked, search, answer } = slowService();
  const service = searchIn({ sources: () => ['karafun'], search });
  const queries = ['one', 'two', 'three', 'four', 'five', 'six'];
  const found = queries.map((query) => service.find(query, { policy }));
  await vi.waitFor(() => expect([...asked.keys()]).toEqual(queries.slice(0, 4)));
  answer('three');
  expect(titles((await found[2]) ?? [])).toEqual(['three']);
  await vi.waitFor(() => expect([...asked.keys()]).toEqual(queries.slice(0, 5)));
  for (const query of ['one', 'two', 'four', 'five']) answer(query);
  await vi.waitFor(() => expect([...asked.keys()]).toEqual(queries));
  answer('six');
  expect((await Promise.all(found)).map(titles)).toEqual(queries.map((query) => [query]));
});

test('after the deadline the quick sources’ songs are answered; what came too late is there for the next who asks', async () => {
  const deadline = new AbortController();
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(deadline.signal);
  const { asked, search, answer } = slowService();
  const service = searchIn({
    search: (source, query, signal) =>
      source === 'karafun' ? search(source, query, signal) : Promise.resolve([youTubeTrack('y1', 'Lo', 'quick')]),
  });
  const found = service.find('moon', { policy });
  await vi.waitFor(() => expect(asked.size).toBe(1));
  await nextTurn();
  deadline.abort(new Error('Too late'));
  expect(titles(await found)).toEqual(['quick']);
  answer('moon');
  expect(titles(await service.find('moon', { policy }))).toEqual(['moon', 'quick']);
});

test.each<[string, string, () => string]>([
  ['leads back to itself', 'here', () => 'first'],
  ['is no cursor', 'a b', () => 'first'],
  ['belongs to other settings', 'there', () => crypto.randomUUID()],
])('a page of Karaoke Nerds whose next one %s is refused', async (_, nextCursor, generation) => {
  const pageKaraokeNerds = async () => ({ tracks: [], nextCursor });
  const service = searchIn({ generation, pageKaraokeNerds });
  const { signal } = new AbortController();
  await expect(service.karaokeNerdsPage('moon', 'here', signal)).rejects.toThrow('The Karaoke Nerds catalog changed.');
});

test('guests share a page of Karaoke Nerds; the ninth waits his turn, and who has gone finds his when he comes back', async () => {
  const pages: PromiseWithResolvers<{ tracks: []; nextCursor: null }>[] = [];
  const service = searchIn({
    pageKaraokeNerds() {
      const page = Promise.withResolvers<{ tracks: []; nextCursor: null }>();
      pages.push(page);
      return page.promise;
    },
  });
  const impatient = new AbortController();
  const { signal } = new AbortController();
  const gone = service.karaokeNerdsPage('one', null, impatient.signal);
  const queries = ['2', '3', '4', '5', '6', '7', '8', '9', '2'];
  const read = queries.map((query) => service.karaokeNerdsPage(query, null, signal));
  impatient.abort(new Error('Gone'));
  await expect(gone).rejects.toThrow('Gone');
  expect(pages.length).toBe(8);
  pages[0]?.resolve({ tracks: [], nextCursor: null });
  await vi.waitFor(() => expect(pages.length).toBe(9));
  for (const page of pages) page.resolve({ tracks: [], nextCursor: null });
  expect(await Promise.all([...read, service.karaokeNerdsPage('one', null, signal)])).toHaveLength(10);
  expect(pages.length).toBe(9);
});
