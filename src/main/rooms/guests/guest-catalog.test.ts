import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { VersionSourceId } from '../../../domain/songs/version-source.ts';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import { Refusal } from '../../../shared/refusal.ts';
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

/**
 * An unknown session and a malformed argument get the same words, so the answer doesn't tell a
 * caller which of the two was wrong.
 */
const DENIED = 'Guest access denied.';

const titles = ({ items }: GuestCatalogPage) => items.map(({ title }) => title);

/**
 * The small default limit spreads a handful of songs over several pages. `guest` comes last so
 * that a second guest can repeat the very same search.
 */
const search = ({ catalog }: ReadingTrial, offset: number, limit = 2, query = 'moon', guest = GUEST) =>
  catalog.searchCatalog(guest.id, offset, limit, query, '');

/** A service that finds these. */
function finding(found: Partial<Record<string, readonly GuestProviderTrack[]>>): Partial<GuestProviderCatalog> {
  // The words searched for are ignored, so these tracks come back for any query. A source that
  // isn't listed answers with nothing rather than failing.
  return { search: async (source) => found[source] ?? [] };
}

test('the library comes in pages', () => {
  const library = Array.from({ length: 5 }, (_, index) => song(`song-${index}`, 'Ida', `Song ${index}`));
  // Seven entries go in and six come out: the title with the NUL character is never offered.
  const { catalog } = readingTrial([...library, video('tube', 'Bo', 'Song 5'), song('odd', 'Bo', 'Odd\u0000')], {});
  const pages = [0, 2, 4, 6].map((offset) => catalog.catalog(GUEST.id, offset, 2, '', ''));
  expect(pages.map(titles)).toEqual([['Song 0', 'Song 1'], ['Song 2', 'Song 3'], ['Song 4', 'Song 5'], []]);
  // The third page is full with two rows and still says null, so the end is known without a
  // further, empty page. An offset past the end gives an empty page, not an error.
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

// One row for each rule on the arguments. A limit of 101 is the first one too high: 100 is
// accepted further down.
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
  // `catalog` throws on the spot, whereas `searchCatalog` is async and turns the same exception
  // into a rejection. That is why the two are expected differently.
  expect(() => catalog.catalog(session, offset, limit, query, '')).toThrow(DENIED);
  await expect(catalog.searchCatalog(session, offset, limit, query, '')).rejects.toThrow(DENIED);
});

test('a song stands once, and videos come last and only where nobody else has the song', async () => {
  // Library video `v1` gives way to the host's own song `s1`, and `v3` to KaraFun's Half Moon.
  // `y1` is Moon River again despite its exclamation mark, and `y2` is KaraFun's New Moon with
  // artist and title swapped. `y3` and `y4` both stay, since without an artist equal titles don't
  // prove the same song, but the second `y3` goes because its video is there already. The blank
  // title is dropped.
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
  // Seven rows in all: six on the first page, so the next offset is 6, and the seventh alone on
  // the last.
  const first = await search(trial, 0, 6);
  const last = await search(trial, 6);
  expect([first.nextOffset, last.nextOffset]).toEqual([6, null]);
  expect(titles(last)).toEqual(['Moon without an artist']);
  // One letter finds too much elsewhere.
  expect(titles(await search(trial, 0, 50, ' r '))).toEqual(['Moon River']);
});

test('a result can be asked for by its finder, while it may be sung', async () => {
  const trial = readingTrial([], finding({ karafun: [karaFunTrack(1, 'Lo', 'New Moon')] }));
  const [item] = (await search(trial, 0)).items;
  const { remote, state, settings } = trial;
  // Each call below changes one thing against the show in which the song was found, so a null can
  // be put down to that one change.
  const resolve = (guest = GUEST, show = state, wishes = settings) =>
    remote.resolve(item?.id ?? '', guest.id, show, wishes);

  const { title, artist, rating, source } = karaFunTrack(1, 'Lo', 'New Moon');
  // A song that isn't in the library yet gets an id there, and `existing` tells the caller that it
  // has still to be added.
  expect(resolve()).toEqual({ version: { id: expect.any(String), title, artist, rating, source }, existing: false });
  const known = song('known', 'Lo', 'New Moon', { source });
  expect(resolve(GUEST, { ...state, versions: [known] })).toEqual({ version: known, existing: true });
  // Two library versions with the same source leave no single answer, so neither is taken.
  expect(resolve(GUEST, { ...state, versions: [known, { ...known, id: 'version-again' }] })).toBe(null);
  expect(resolve(GUEST, { ...state, versions: [{ ...known, removedFromLibrary: true }] })).toBe(null);
  expect(resolve(GUEST, { ...state, policy: { ...state.policy, includeVersionIds: [] } })).toBe(null);
  // The blacklist says LO and the track says Lo: case makes no difference.
  expect(resolve(GUEST, state, { ...settings, artistBlacklist: ['LO'] })).toBe(null);
  expect(resolve(OTHER)).toBe(null);
  // Exactly ten minutes is already too late. The test of the ten minutes below shows that one
  // millisecond less is not.
  trial.now += 10 * 60_000;
  expect(resolve()).toBe(null);
});

test('what was found with an account goes with it, and nobody gets a song of a hidden source by another one’s way', async () => {
  // The service reads both variables anew at each call, so assigning to them later acts like a
  // change of account or of the host's sources.
  let account = 'first';
  let sources: readonly VersionSourceId[] = ['local', 'karaokenerds', 'karafun', 'youtube'];
  const trial = readingTrial([], {
    ...finding({ karafun: [karaFunTrack(1, 'Lo', 'New Moon')], youtube: [youTubeTrack('y1', 'Cem', 'Moon River')] }),
    sources: () => sources,
    generation: (source) => (source === 'karafun' ? account : ''),
  });
  const { items } = await search(trial, 0);
  const canAsk = () => items.map(({ id }) => trial.remote.resolve(id, GUEST.id, trial.state, trial.settings) !== null);
  expect(canAsk()).toEqual([true, true]);
  // Only KaraFun's generation follows the account, so its find is void while the one from YouTube
  // stays.
  account = 'second';
  expect(canAsk()).toEqual([false, true]);
  const { source } = karaokeNerdsTrack('y1', 'Cem', 'Moon River');
  // The library now holds the same video, but discovered through Karaoke Nerds. As long as that
  // source is open the song can be asked for.
  const versions = [song('known', 'Cem', 'Moon River', { source, discoveryOrigin: 'karaokenerds' })];
  trial.state = { ...trial.state, versions };
  expect(canAsk()).toEqual([false, true]);
  // YouTube is still open, yet its find now leads to a library song that came from a hidden
  // source. Going by the find alone would let the guest round that setting.
  sources = ['local', 'karafun', 'youtube'];
  expect(canAsk()).toEqual([false, false]);
});

test('a guest who is sent away during a search gets nothing', async () => {
  const trial = readingTrial([song('s1', 'Ida', 'Blue Moon')], {
    async search() {
      // The session was valid when the search began. It has to be checked again after the wait, or
      // the library's Blue Moon would still go out to a guest who has been sent away.
      trial.revoked.add(GUEST.id);
      return [];
    },
  });
  await expect(search(trial, 0)).rejects.toThrow(DENIED);
});

/** A service that answers when it is told to. */
function slowService() {
  // Spreading the resolvers hands `resolve` to the test. Only KaraFun waits for it; the other
  // sources answer at once with nothing.
  const answer = Promise.withResolvers<readonly GuestProviderTrack[]>();
  return { ...answer, search: async (source: string) => (source === 'karafun' ? answer.promise : []) };
}

test('own songs are there at once while the services are silent, and found ones stand after them at the next look', async () => {
  const { resolve, search: ask } = slowService();
  const silent = new Promise<never>(() => {});
  const trial = readingTrial([song('s1', 'Ida', 'Blue Moon'), video('v1', 'Cem', 'Moon River')], {
    search: ask,
    pageKaraokeNerds: () => silent,
  });
  const errors = vi.spyOn(console, 'error');
  // If the look takes longer than 1,500 ms the timer wins with null, and the next expectation
  // fails.
  const first = await Promise.race([search(trial, 0, 50), wait(1_500, null)]);
  // The library's video of Moon River is held back at first, because a silent service might still
  // have that song and a video would then give way to it.
  expect(first && titles(first)).toEqual(['Blue Moon']);
  // Videos come last, but don't wait for ever.
  expect(titles(await search(trial, 0, 50))).toEqual(['Blue Moon', 'Moon River']);
  // Slowness isn't a failure, so nothing may have been logged.
  expect(errors).not.toHaveBeenCalled();
  resolve([karaFunTrack(1, 'Cem', 'Moon River'), karaFunTrack(2, 'Lo', 'New Moon')]);
  // A song that came later gives way to nobody who is in sight.
  const found = ['Blue Moon', 'Moon River', 'Moon River', 'New Moon'];
  // This guest has already seen the video of Moon River, so it keeps its place and KaraFun's
  // recording is added behind it, although a song otherwise stands once.
  expect(titles(await search(trial, 0, 50))).toEqual(found);
  // The other guest has seen nothing yet. For him the video gives way as usual, and Moon River
  // stands once.
  expect(titles(await search(trial, 0, 50, 'moon', OTHER))).toEqual(['Blue Moon', 'Moon River', 'New Moon']);
});

test('nothing moves when the show, the policy or a blacklist changes; what may not be sung any more goes', async () => {
  const found = [1, 2, 3].map((number) => karaFunTrack(number, 'Lo', `Moon ${number}`));
  const trial = readingTrial([song('s1', 'Ida', 'Blue Moon')], {
    search: async (source) => (source === 'karafun' ? found : [youTubeTrack('y1', 'Cem', 'Moon River')]),
  });
  const rows = async () => (await search(trial, 0, 50)).items;
  const before = await rows();
  // The rows are Blue Moon, Moon 1 to 3 and the video of Moon River, in that order.
  const [own, first, second, third, last] = before;
  const { state, settings } = trial;

  // Somebody has asked for the second one, and the host has a new song.
  const added = song('added', 'Lo', 'Moon 2', { source: found[1]?.source });
  const versions = [song('new', 'Ada', 'Moonlight'), ...state.versions, added];
  trial.state = { ...state, revision: 8, versions };
  const page = await search(trial, 0, 50);
  expect(page.revision).toBe(8);
  expect(page.items).toEqual([
    own,
    first,
    { ...second, id: 'version-added' },
    third,
    last,
    expect.objectContaining({ id: 'version-new' }),
  ]);
  // This starts from the first state again, so Moonlight and the added song are gone as well. Of
  // the rest, the age limit takes only the video.
  trial.state = { ...state, policy: { ...state.policy, ageRestricted: true } };
  expect(await rows()).toEqual([own, first, second, third]);
  trial.state = state;
  trial.settings = { ...settings, songBlacklist: [{ artist: 'Lo', title: 'Moon 1' }] };
  expect(await rows()).toEqual([own, second, third, last]);
  trial.settings = settings;
  // Moon 1 may be sung again but has lost its place. It returns at the end, where it pushes no
  // other row aside.
  expect(await rows()).toEqual([own, second, third, last, first]);
});

test('a video whose artist and title may be the wrong way round is kept from guests by either', async () => {
  const trial = readingTrial(
    [],
    finding({ youtube: [youTubeTrack('y1', 'New Moon', 'Lo', { reverseTitleGuess: true })] }),
  );
  expect(titles(await search(trial, 0))).toEqual(['Lo']);
  // The page shows Lo as the title and New Moon as the artist. The blacklist names them the other
  // way round, and that is enough to hide the video.
  trial.settings = { ...trial.settings, songBlacklist: [{ artist: 'Lo', title: 'New Moon' }] };
  expect(titles(await search(trial, 0))).toEqual([]);
});

test('a found song keeps its id for ten minutes after its finder’s last look, whatever others look for', async () => {
  const trial = readingTrial([], {
    // The query becomes the artist, so each new word brings 100 other finds.
    search: async (source, query) =>
      source === 'karafun' ? Array.from({ length: 100 }, (_, index) => karaFunTrack(index + 1, query, 'Song')) : [],
  });
  const { remote, state, settings } = trial;
  const [first] = (await search(trial, 0, 50)).items;
  // The second page is looked at only here. The loop renews the first page alone, and this song
  // must live on with it, because a look renews the whole search.
  const [behind] = (await search(trial, 50, 50)).items;
  const canAsk = () =>
    [first, behind].map((item) => remote.resolve(item?.id ?? '', GUEST.id, state, settings) !== null);
  // Six rounds of five minutes make half an hour, three times the lifetime of an id. Meanwhile the
  // other guest makes 24 searches of 100 songs, which must not push out what this guest has.
  for (let minute = 0; minute < 30; minute += 5) {
    trial.now += 5 * 60_000;
    expect((await search(trial, 0, 50)).items[0]).toEqual(first);
    for (const word of ['sun', 'rain', 'snow', 'wind']) await search(trial, 0, 100, `${word} ${minute}`, OTHER);
  }
  expect(canAsk()).toEqual([true, true]);
  // The last look was at the clock's present time, so this is the last millisecond in which the
  // ids hold.
  trial.now += 10 * 60_000 - 1;
  expect(canAsk()).toEqual([true, true]);
  trial.now += 1;
  expect(canAsk()).toEqual([false, false]);
});

/** Karaoke Nerds with these pages. It refuses for as long as `isAway` says so. */
function paging(pages: readonly (readonly GuestProviderTrack[])[]) {
  // A test may change this between two looks: to take the service away, or to replace its catalog.
  const now = { pages, name: 'old', isAway: false };
  const pageKaraokeNerds = vi.fn(async (_: string, cursor: string | null): Promise<KaraokeNerdsPage | null> => {
    if (now.isAway) throw new Refusal('Offline');
    // A cursor is the catalog's name and the index of a page, so a first call reads `old-0` and
    // hands out `old-1`.
    const [name, place] = (cursor ?? `${now.name}-0`).split('-');
    // Null says that the cursor belongs to a catalog that has been replaced, and that reading has
    // to start afresh.
    if (name !== now.name) return null;
    const next = Number(place) + 1;
    // An empty page can still have a successor. Only the last one ends with a null cursor.
    return { tracks: now.pages[next - 1] ?? [], nextCursor: next < now.pages.length ? `${name}-${next}` : null };
  });
  return { now, pageKaraokeNerds };
}

const MOONS = ['Moon 1', 'Moon 2', 'Moon 3', 'Moon 4', 'Moon 5', 'Moon 6', 'Moon 7', 'Moon 8'].map((title, index) =>
  karaokeNerdsTrack(`k${index}`, 'Ida', title),
);

test('Karaoke Nerds is read a page ahead of the guest, who can go on only where he was told to', async () => {
  const { pageKaraokeNerds } = paging([MOONS.slice(0, 2), MOONS.slice(2, 4), [], MOONS.slice(4, 6), MOONS.slice(6)]);
  const trial = readingTrial([song('s1', 'Ida', 'Blue Moon')], { pageKaraokeNerds });
  // Offset 2 will be right in a moment, but nobody has told this guest about it yet.
  await expect(search(trial, 2)).rejects.toThrow(DENIED);
  const first = await search(trial, 0);
  expect([titles(first), first.nextOffset]).toEqual([['Blue Moon', 'Moon 1'], 2]);
  // One read is enough: Blue Moon and Moon 1 fill the page, and Moon 2 left over proves that there
  // is more.
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(1);
  expect(await search(trial, 0)).toEqual(first);
  await expect(search(trial, 4)).rejects.toThrow(DENIED);
  const second = await search(trial, 2);
  expect(titles(second)).toEqual(['Moon 2', 'Moon 3']);
  expect(pageKaraokeNerds.mock.calls.length).toBeLessThan(5);
  // The answer was lost on its way.
  expect(await search(trial, 2)).toEqual(second);
  // Moon 4 is left from the second page of the catalog. The third is empty, so the reader has to
  // go on to the fourth for Moon 5.
  expect(titles(await search(trial, 4))).toEqual(['Moon 4', 'Moon 5']);
  expect(titles(await search(trial, 6))).toEqual(['Moon 6', 'Moon 7']);
  const last = await search(trial, 8);
  expect([titles(last), last.nextOffset]).toEqual([['Moon 8'], null]);

  trial.now += 10 * 60_000 - 1;
  // This look counts as use and starts the ten minutes again, so the next line needs the full time
  // to run out.
  expect(titles(await search(trial, 8))).toEqual(['Moon 8']);
  trial.now += 10 * 60_000;
  await expect(search(trial, 8)).rejects.toThrow(DENIED);
});

test('Karaoke Nerds is read as far as the guest does, and videos wait for its end', async () => {
  const { pageKaraokeNerds } = paging([MOONS.slice(0, 2), MOONS.slice(2, 4), [], MOONS.slice(4, 5)]);
  // The video of Moon 5 must vanish, but the song it gives way to stands on the catalog's last
  // page. Shown any earlier, the video would be a duplicate.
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
  expect(await search(trial, 2)).toEqual(second);
  expect(titles(await search(trial, 4))).toEqual(['Moon 4', 'Moon 5']);
  const last = await search(trial, 6);
  expect([titles(last), last.nextOffset]).toEqual([['Moon 6'], null]);
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(4);
});

test.each<[string, () => Promise<never>]>([
  ['fails', () => Promise.reject(new Refusal('Offline'))],
  ['hangs', () => new Promise(() => {})],
])('when Karaoke Nerds %s after its first page, there are videos all the same', async (_, nextPage) => {
  // The empty second page only makes the first one hand out a cursor. Whatever follows that cursor
  // comes from `nextPage`.
  const { pageKaraokeNerds } = paging([MOONS.slice(0, 2), []]);
  const trial = readingTrial([video('v1', 'Cem', 'Moon River')], {
    ...finding({ youtube: [youTubeTrack('y1', 'Ida', 'Moon 6')] }),
    pageKaraokeNerds: (query, cursor) => (cursor === null ? pageKaraokeNerds(query, null) : nextPage()),
  });
  const first = await search(trial, 0);
  expect([titles(first), first.nextOffset]).toEqual([['Moon 1', 'Moon 2'], 2]);
  const more = await search(trial, 2);
  expect([titles(more), more.nextOffset]).toEqual([['Moon River', 'Moon 6'], null]);
  // Another guest only looks again, and sees all on one page.
  const looks = [0, 1, 2].map(() => () => search(trial, 0, 50, 'moon', OTHER));
  const seen: string[][] = [];
  for (const look of looks) seen.push(titles(await look()));
  expect(seen[0]).toEqual(['Moon 1', 'Moon 2']);
  // The second look is left open, since the videos may or may not be there by then. By the third
  // they must be.
  expect(seen[2]).toEqual(['Moon 1', 'Moon 2', 'Moon River', 'Moon 6']);
});

test('who asks for more songs waits for a slow catalog, and nobody else does', async () => {
  const { pageKaraokeNerds } = paging([MOONS.slice(0, 3), MOONS.slice(3, 6)]);
  const trial = readingTrial([], {
    async pageKaraokeNerds(query, cursor) {
      if (cursor !== null) await wait(800);
      return pageKaraokeNerds(query, cursor);
    },
  });
  expect((await search(trial, 0)).nextOffset).toBe(2);
  const more = search(trial, 2);
  // The guest who asked for more is still waiting for the slow page when a look from the start
  // overtakes him with what is known.
  expect(titles(await Promise.race([more, search(trial, 0)]))).toEqual(['Moon 1', 'Moon 2']);
  const page = await more;
  // Moon 3 was left over from the first page, and Moon 4 needed the slow one.
  expect([titles(page), page.nextOffset]).toEqual([['Moon 3', 'Moon 4'], 4]);
});

test('a catalog that is away fails no look, and is read on when it is back', async () => {
  const { now, pageKaraokeNerds } = paging([MOONS.slice(0, 2), MOONS.slice(2, 4)]);
  const trial = readingTrial([], { pageKaraokeNerds });
  now.isAway = true;
  expect(titles(await search(trial, 0))).toEqual([]);
  now.isAway = false;
  // Two seconds after a failure the catalog is asked again.
  trial.now += 2_000;
  expect(titles(await search(trial, 0))).toEqual(['Moon 1', 'Moon 2']);
  expect((await search(trial, 0)).nextOffset).toBe(2);
  expect(titles(await search(trial, 2))).toEqual(['Moon 3', 'Moon 4']);
});

test('when the catalog is replaced, guests read on in the new one, and what they see stays', async () => {
  const { now, pageKaraokeNerds } = paging([MOONS.slice(0, 2), MOONS.slice(2, 4), MOONS.slice(4)]);
  const trial = readingTrial([], { pageKaraokeNerds });
  const first = await search(trial, 0);
  const newest = karaokeNerdsTrack('new', 'Ada', 'Newest Moon');
  // From here on every cursor named `old` gets null, so the reader must begin again with a first
  // page that repeats two songs the guest has seen.
  Object.assign(now, { name: 'new', pages: [[newest, ...MOONS.slice(0, 2)], MOONS.slice(2)] });
  await search(trial, 0);
  expect((await search(trial, 0)).items).toEqual(first.items);
  const others = [2, 4, 6, 8].map((offset) => () => search(trial, offset));
  const read: string[] = [];
  for (const next of others) read.push(...titles(await next()));
  // Moon 1 and 2 aren't repeated, and Newest Moon comes after them although it leads the new
  // catalog. Seven songs fill the offsets 2, 4, 6 and 8 with two, two, two and one.
  expect(read).toEqual(['Newest Moon', 'Moon 3', 'Moon 4', 'Moon 5', 'Moon 6', 'Moon 7', 'Moon 8']);
});

test('nobody makes the host read more than 20 pages', async () => {
  // The songs stand behind 25 empty pages. Without a limit, looking for something to show would
  // read through all of them.
  const { pageKaraokeNerds } = paging([...Array.from({ length: 25 }, () => []), MOONS]);
  const trial = readingTrial([], { pageKaraokeNerds });
  for (let look = 0; look < 5; look += 1) expect(titles(await search(trial, 0))).toEqual([]);
  // The limit holds for the five looks together, not for each.
  expect(pageKaraokeNerds).toHaveBeenCalledTimes(20);
});
