import { expect, test, vi } from 'vitest';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import type { GuestProviderCatalog, GuestProviderTrack, KaraokeNerdsPage } from './guest-providers.ts';
import {
  GUEST,
  karaFunTrack,
  karaokeNerdsTrack,
  OTHER,
  type ReadingTrial,
  readingTrial,
  song,
  video,
  youTubeTrack,
} from './guest-reading.fixture.ts';

const DENIED = 'Guest access denied.';

const titles = ({ items }: GuestCatalogPage) => items.map(({ title }) => title);

const search = ({ catalog }: ReadingTrial, offset: number, limit = 2, query = 'moon') =>
  catalog.searchCatalog(GUEST.id, offset, limit, query, '');

/** A service that finds these. */
function finding(found: Partial<Record<string, readonly GuestProviderTrack[]>>): Partial<GuestProviderCatalog> {
  return { search: async (source) => found[source] ?? [] };
}

test('the library comes in pages', () => {
  const library = Array.from({ length: 5 }, (_, index) => song(`song-${index}`, 'Ida', `Song ${index}`));
  const { catalog } = readingTrial([...library, video('tube', 'Bo', 'Song 5'), song('odd', 'Bo', 'Odd\u0000')], {});
  const pages = [0, 2, 4, 6].map((offset) => catalog.catalog(GUEST.id, offset, 2, '', ''));
  expect(pages.map(titles)).toEqual([['Song 0', 'Song 1'], ['Song 2', 'Song 3'], ['Song 4', 'Song 5'], []]);
  expect(pages.map(({ nextOffset }) => nextOffset)).toEqual([2, 4, null, null]);
  expect(pages[2]).toEqual({
    revision: 7,
    items: [
      { id: 'version-song-4', title: 'Song 4', artist: 'Ida', source: 'local' },
      {
        id: 'version-tube',
        title: 'Song 5',
        artist: 'Bo',
        source: 'youtube',
        recordingId: 'youtube:tube_______',
      },
    ],
    nextOffset: null,
  });
});

test.each<[string, unknown, unknown, unknown, unknown]>([
  ['an unknown session', 'nobody', 0, 50, ''],
  ['no items', GUEST.id, 0, 0, ''],
  ['too many items', GUEST.id, 0, 101, ''],
  ['a place before the first', GUEST.id, -1, 50, ''],
  ['half a place', GUEST.id, 0.5, 50, ''],
  ['a long query', GUEST.id, 0, 50, 'a'.repeat(201)],
  ['a tab', GUEST.id, 0, 50, 'a\tb'],
])('%s is denied', async (_, session, offset, limit, query) => {
  const { catalog } = readingTrial([], {});
  expect(() => catalog.catalog(session, offset, limit, query, '')).toThrow(DENIED);
  await expect(catalog.searchCatalog(session, offset, limit, query, '')).rejects.toThrow(DENIED);
});

test('a song stands once, and videos come last and only where nobody else has the song', async () => {
  const trial = readingTrial(
    [
      video('v1', 'Ida', 'Blue Moon'),
      video('v2', 'Cem', 'Moon River'),
      song('s1', 'Ida', 'Blue Moon'),
      video('v3', 'Eda', 'Half Moon'),
    ],
    finding({
      youtube: [
        youTubeTrack('y1', 'Cem', 'Moon River!'),
        youTubeTrack('y2', 'New Moon', 'Lo', { reverseTitleGuess: true }),
        youTubeTrack('y3', '', 'Moon without an artist'),
        youTubeTrack('y4', '', 'Moon without an artist'),
        youTubeTrack('y3', '', 'Moon found twice'),
      ],
      partytyme: [karaFunTrack(9, 'Ida', 'Moon of another service')],
      karafun: [karaFunTrack(1, 'Lo', 'New Moon'), karaFunTrack(2, 'Eda', 'Half Moon'), karaFunTrack(3, 'Eda', ' ')],
      karaokenerds: [karaokeNerdsTrack('v2', 'Cem', 'Moon River'), karaokeNerdsTrack('k1', 'Cem', 'Moonlight')],
    }),
  );
  const page = await search(trial, 0, 50);
  expect(page.items.map(({ title, source }) => `${source}: ${title}`)).toEqual([
    'local: Blue Moon',
    'karaokenerds: Moonlight',
    'karafun: New Moon',
    'karafun: Half Moon',
    'youtube: Moon River',
    'youtube: Moon without an artist',
    'youtube: Moon without an artist',
  ]);
  const first = await search(trial, 0);
  const last = await search(trial, 6);
  expect([first.nextOffset, last.nextOffset]).toEqual([2, null]);
  expect(titles(last)).toEqual(['Moon without an artist']);
  // One letter finds too much elsewhere.
  expect(titles(await search(trial, 0, 50, ' r '))).toEqual(['Moon River']);
});

test('a result can be asked for by its finder, while it may be sung', async () => {
  const trial = readingTrial([], finding({ karafun: [karaFunTrack(1, 'Lo', 'New Moon')] }));
  const [item] = (await search(trial, 0)).items;
  const { remote, state, settings } = trial;
  const resolve = (guest = GUEST, show = state, wishes = settings) =>
    remote.resolve(item?.id ?? '', guest.id, show, wishes);

  const { title, artist, rating, source } = karaFunTrack(1, 'Lo', 'New Moon');
  expect(resolve()).toEqual({ version: { id: expect.any(String), title, artist, rating, source }, existing: false });
  const known = song('known', 'Lo', 'New Moon', { source });
  expect(resolve(GUEST, { ...state, versions: [known] })).toEqual({ version: known, existing: true });
  expect(resolve(GUEST, { ...state, versions: [known, { ...known, id: 'version-again' }] })).toBe(null);
  expect(resolve(GUEST, { ...state, versions: [{ ...known, removedFromLibrary: true }] })).toBe(null);
  expect(resolve(GUEST, { ...state, policy: { ...state.policy, includeVersionIds: [] } })).toBe(null);
  expect(resolve(GUEST, state, { ...settings, artistBlacklist: ['LO'] })).toBe(null);
  expect(resolve(OTHER)).toBe(null);
  trial.now += 10 * 60_000;
  expect(resolve()).toBe(null);
});

test('a guest who is sent away during a search gets nothing', async () => {
  const trial = readingTrial([song('s1', 'Ida', 'Blue Moon')], {
    async search() {
      trial.revoked.add(GUEST.id);
      return [];
    },
  });
  await expect(search(trial, 0)).rejects.toThrow(DENIED);
});

/** Karaoke Nerds with these pages; an error stands for one that fails once. */
function paging(pages: readonly (readonly GuestProviderTrack[] | Error)[]) {
  const failed = new Set<unknown>();
  return vi.fn(async (_: string, cursor: string | null): Promise<KaraokeNerdsPage> => {
    const place = Number(cursor ?? 0);
    const next = place + 1 < pages.length ? String(place + 1) : null;
    const page = pages[place] ?? [];
    if (!(page instanceof Error)) return { tracks: page, nextCursor: next };
    if (failed.has(page)) return { tracks: [], nextCursor: next };
    failed.add(page);
    throw page;
  });
}

const MOONS = ['Moon 1', 'Moon 2', 'Moon 3', 'Moon 4', 'Moon 5'].map((title, index) =>
  karaokeNerdsTrack(`k${index}`, 'Ida', title),
);

test('Karaoke Nerds is read as far as the guest does, and videos wait for its end', async () => {
  const pageKaraokeNerds = paging([MOONS.slice(0, 2), MOONS.slice(2, 4), [], MOONS.slice(4)]);
  const trial = readingTrial([song('s1', 'Ida', 'Blue Moon')], {
    ...finding({ youtube: [youTubeTrack('y1', 'Ida', 'Moon 5'), youTubeTrack('y2', 'Ida', 'Moon 6')] }),
    pageKaraokeNerds,
  });
  await expect(search(trial, 2)).rejects.toThrow(DENIED);
  const first = await search(trial, 0);
  expect([titles(first), first.nextOffset]).toEqual([['Blue Moon', 'Moon 1'], 2]);
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(1);
  await expect(search(trial, 4)).rejects.toThrow(DENIED);
  const second = await search(trial, 2);
  expect(titles(second)).toEqual(['Moon 2', 'Moon 3']);
  // The answer was lost on its way.
  expect(await search(trial, 2)).toBe(second);
  expect(titles(await search(trial, 4))).toEqual(['Moon 4', 'Moon 5']);
  const last = await search(trial, 6);
  expect([titles(last), last.nextOffset]).toEqual([['Moon 6'], null]);
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(4);
});

test('a search that fails shows what it has, and goes on where it stopped', async () => {
  const pageKaraokeNerds = paging([MOONS.slice(0, 2), new Error('Offline'), MOONS.slice(2)]);
  const trial = readingTrial([], { pageKaraokeNerds });
  const pages = [await search(trial, 0), await search(trial, 0)];
  expect(pages.map(titles)).toEqual([
    ['Moon 1', 'Moon 2'],
    ['Moon 1', 'Moon 2'],
  ]);
  expect(pages.map(({ nextOffset }) => nextOffset)).toEqual([null, 2]);
  expect(pageKaraokeNerds.mock.calls.map(([, cursor]) => cursor)).toEqual([null, '1', '1', '2']);
});

test('one answer reads at most 20 pages', async () => {
  const pageKaraokeNerds = paging([...Array.from({ length: 25 }, () => []), MOONS]);
  const trial = readingTrial([], { pageKaraokeNerds });
  await expect(search(trial, 0)).rejects.toThrow('Karaoke Nerds search is still filtering rows. Retry to continue.');
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(20);
  expect(titles(await search(trial, 0))).toEqual(['Moon 1', 'Moon 2']);
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(26);
});

test('what changes between two pages ends the search', async () => {
  const trial = readingTrial([], { pageKaraokeNerds: paging([MOONS]) });
  await search(trial, 0);
  const { state, settings } = trial;
  trial.settings = { ...settings, songBlacklist: [{ artist: 'Ida', title: 'Moon 4' }] };
  await expect(search(trial, 2)).rejects.toThrow(DENIED);
  trial.settings = settings;
  trial.state = { ...state, revision: 8 };
  expect(await search(trial, 2)).toEqual({ revision: 8, items: [], nextOffset: null });
  trial.state = state;
  trial.now += 10 * 60_000 + 1;
  await expect(search(trial, 2)).rejects.toThrow(DENIED);
});

test('a show that changes during a search is told as such, also when the search fails', async () => {
  const trial = readingTrial([], {
    async pageKaraokeNerds() {
      trial.state = { ...trial.state, revision: 8 };
      throw new Error('Offline');
    },
  });
  expect(await search(trial, 0)).toEqual({ revision: 8, items: [], nextOffset: null });
});
