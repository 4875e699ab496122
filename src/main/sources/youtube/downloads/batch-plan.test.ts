/*
 * Plans batches against a small catalog made of named pages and checks both the chosen songs and
 * the exact order of requests. A page's name is the brand or artist followed by the cursor, so
 * `SF+` is what follows `SF` at cursor `+`. Upload days come from a second table, and a video
 * missing there fails like a broken lookup.
 */
import { expect, test } from 'vitest';
import type { SharedPage, SharedSong } from '../../../../catalog/community/shared-answers.ts';
import { type BatchSelection, type PlanPorts, planBatch } from './batch-plan.ts';

const song = (youtubeId: string, title: string, uploadDate: string | null, artist = 'Lo'): SharedSong => ({
  ...{ youtubeId, title, artist, uploadDate, brandSlug: '' },
});
const page = (items: readonly SharedSong[], change: Partial<SharedPage> = {}): SharedPage => ({
  ...{ items, nextCursor: null, revision: '7', lastSuccess: null, lastAttempt: null },
  ...change,
});

type Pages = Readonly<Record<string, Awaited<ReturnType<PlanPorts['browse']>>>>;

async function plan(selection: Partial<BatchSelection>, pages: Pages, days: Readonly<Record<string, string>> = {}) {
  const asked: string[] = [];
  const found = await planBatch(
    { brands: [], artists: [], ...selection },
    {
      async browse(filter, cursor) {
        const name = `${Object.values(filter)}${cursor ?? ''}`;
        asked.push(name);
        // A name without a page gets an empty one of revision 7, which is how the catalog answers
        // for an unknown brand or artist.
        return pages[name] ?? page([]);
      },
      async uploadDay(videoId) {
        asked.push(videoId);
        const day = days[videoId];
        // `planBatch` must survive this: the song just stays without a date.
        if (day === undefined) throw new Error('yt-dlp failed.');
        return day;
      },
      signal: new AbortController().signal,
      pauseMs: 0,
    },
  );
  return { ...found, songs: found.songs.map(({ youtubeId }) => youtubeId), asked };
}

// `SF` and `Sunfly` are one brand and are read once. The three spellings of Moon are one song:
// `a3` and `a4` share the latest day and the smaller id wins, while `a4` is there only through the
// brand. Tide goes to `d1` once its day is known, Fog stays unresolved because `u1` has none, and
// `only` needs no date as the single recording.
test('a brand gives all its recordings, an artist the newest of each song', async () => {
  const pages = {
    SF: page([song('b2', 'Sun', null)], { nextCursor: '+' }),
    'SF+': page([song('b1', 'Rain', null), song('a4', 'Moon', '2021-05-05')]),
    Lo: page([
      song('a3', 'Moon', '2021-05-05'),
      song('a4', ' MOON', '2021-05-05'),
      song('a5', 'Moon ', '2019-01-01'),
      song('only', 'Alone', null),
      song('d1', 'Tide', null),
      song('d2', 'Tide', '2020-01-01'),
      song('u1', 'Fog', null),
      song('u2', 'Fog', '2020-01-01'),
    ]),
  };
  expect(await plan({ brands: ['SF', 'Sunfly'], artists: ['Lo', 'Nobody'] }, pages, { d1: '2022-02-02' })).toEqual({
    songs: ['b2', 'b1', 'a4', 'only', 'a3', 'd1'],
    unresolved: 1,
    unmatched: 1,
    asked: ['SF', 'SF+', 'Lo', 'Nobody', 'd1', 'u1'],
  });
});

// Asking stops at the first name that has songs: `Odd Key` needs one request, `Mr Entertainer`
// three.
test('a brand that the catalog doesn’t know by its code is asked for as it was written, then by its slug', async () => {
  const pages = { 'Odd Key': page([song('o1', 'Sun', null)]), 'mr-entertainer': page([song('m1', 'Rain', null)]) };
  expect(await plan({ brands: ['Odd Key', 'Mr Entertainer', 'Nobody'] }, pages)).toMatchObject({
    songs: ['o1', 'm1'],
    unmatched: 1,
    asked: ['Odd Key', 'MR', 'Mr Entertainer', 'mr-entertainer', 'Nobody', 'nobody'],
  });
});

// Artist `a` is read before `b`, so a changed revision shows only on the second artist's page.
test.each<[string, Pages, string]>([
  ['is away', { a: 'unavailable' }, 'The shared Karaoke Nerds catalog is unavailable.'],
  ['has no revision', { a: page([], { revision: null }) }, 'The shared Karaoke Nerds catalog is unavailable.'],
  ['changes', { a: page([]), b: page([], { revision: '8' }) }, 'The Karaoke Nerds catalog changed during planning.'],
  ['leads to nothing', { a: page([], { nextCursor: '+' }) }, 'The Karaoke Nerds catalog returned an incomplete page.'],
  [
    'goes round in a circle',
    {
      a: page([song('1', 'Sun', null)], { nextCursor: '+' }),
      'a+': page([song('1', 'Sun', null)], { nextCursor: '+' }),
    },
    'The Karaoke Nerds catalog returned an incomplete page.',
  ],
  ['has a song without a name', { a: page([song('1', ' ', null)]) }, 'Video ID, artist and title are required.'],
])('there is no plan when the catalog %s', async (_, pages, sentence) => {
  await expect(plan({ artists: ['a', 'b'] }, pages)).rejects.toThrow(sentence);
});

// Each artist costs one empty page and the count runs across all of them, so the 251st request is
// refused.
test('a plan ends with its 250th page', async () => {
  const artists = Array.from({ length: 251 }, (_, number) => String(number));
  await expect(plan({ artists }, {})).rejects.toThrow('This batch is too large.');
});
