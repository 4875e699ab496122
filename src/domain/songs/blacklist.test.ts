/*
 * Pins down what the two blacklist parsers accept and refuse, and what the matcher built from
 * their lists blocks. The refusal tables compare messages, so they also fix which check speaks
 * first. The last test guards the reuse of a compiled matcher and of each song's keys by measuring
 * processor time.
 */
import { expect, test } from 'vitest';
import { parseArtistBlacklist, parseSongBlacklist } from './blacklist.ts';
import { compileSongBlacklist } from './blacklist-matcher.ts';

const BAD_TEXT = 'use text of at most 500 characters without control characters.';

test('lists keep their order and lose only the spaces around a text', () => {
  expect(parseArtistBlacklist([' Zoë ', 'Ana'])).toEqual(['Zoë', 'Ana']);
  // The blank artist is trimmed to an empty one, which is allowed. The doubled space inside the
  // title stays, since only the comparison key folds it.
  expect(parseSongBlacklist([{ title: ' Up  Here ', artist: ' ' }])).toEqual([{ artist: '', title: 'Up  Here' }]);
});

// The 2001 nulls get the message about the array because its length is checked before any entry.
// The last two songs differ as text but share the key `["ana","up - here"]`: case, outer spaces,
// the dash and the doubled space are folded.
test.each([
  [{}, 'Invalid song blacklist: use an array of at most 2000 artist/title entries.'],
  [Array(2001).fill(null), 'Invalid song blacklist: use an array of at most 2000 artist/title entries.'],
  [[['Ana', 'Up']], 'Invalid song blacklist entry: provide only artist and title.'],
  [[{ artist: 'Ana', title: 'Up', year: 1 }], 'Invalid song blacklist entry: provide only artist and title.'],
  [[{ artist: 'a'.repeat(501), title: 'Up' }], `Invalid blacklisted song artist: ${BAD_TEXT}`],
  [[{ artist: '', title: 'U\tp' }], `Invalid blacklisted song title: ${BAD_TEXT}`],
  [[{ artist: 'Ana', title: '  ' }], 'Invalid blacklisted song title: enter a name.'],
  [
    [
      { artist: 'Ana', title: 'Up – Here' },
      { artist: ' ANA', title: 'up -  here' },
    ],
    'Duplicate song blacklist entry: the artist and title already occur in the list.',
  ],
])('song blacklist refused (%#)', (value, message) => {
  expect(() => parseSongBlacklist(value)).toThrow(message);
});

// The full-width name folds to `ana` as well, so it repeats the first one.
test.each([
  ['Ana', 'Invalid artist blacklist: use an array of at most 1000 names.'],
  [[7], `Invalid blacklisted artist: ${BAD_TEXT}`],
  [[''], 'Invalid blacklisted artist: enter a name.'],
  [['Ana', 'ＡＮＡ'], 'Duplicate artist blacklist entry: the artist already occurs in the list.'],
])('artist blacklist refused (%#)', (value, message) => {
  expect(() => parseArtistBlacklist(value)).toThrow(message);
});

// An artist match is reported ahead of a song match, and further artists that aren't text are
// skipped. A blank, null or absent artist gives an empty key, which meets the entry without an
// artist. That entry doesn't block the same title by Bo, and an empty title matches no song entry.
test.each([
  [{ artist: 'GUNS N’ roses', title: 'Anything' }, 'artist'],
  [{ artist: 'Ana', title: 'Duet', artists: [null, "guns n' Roses"] }, 'artist'],
  [{ artist: "Guns N' Roses" }, 'artist'],
  [{ artist: 'ana', title: 'UP' }, 'song'],
  [{ artist: ' ', title: 'nameless' }, 'song'],
  [{ artist: null, title: 'Nameless' }, 'song'],
  [{ title: 'Nameless' }, 'song'],
  [{ artist: 'Bo', title: 'Nameless' }, null],
  [{ artist: 'Bo', title: 'Up' }, null],
  [{ artist: '', title: '' }, null],
])('%o is blocked by %s', (song, verdict) => {
  const matcher = compileSongBlacklist({
    artistBlacklist: ["Guns N' Roses"],
    songBlacklist: [
      { artist: 'Ana', title: 'Up' },
      { artist: '', title: 'Nameless' },
    ],
  });
  expect(matcher.match(song)).toBe(verdict);
  expect(matcher.isBlocked(song)).toBe(verdict !== null);
});

test('the matcher refuses what the lists refuse, the artists first', () => {
  // Both lists are bad, so the message tells which one was parsed first. With the artist list
  // emptied, the song list gets its turn.
  const lists = { artistBlacklist: [''], songBlacklist: [{ artist: '', title: '' }] };
  expect(() => compileSongBlacklist(lists)).toThrow('Invalid blacklisted artist: enter a name.');
  expect(() => compileSongBlacklist({ ...lists, artistBlacklist: [] })).toThrow('Invalid blacklisted song title');
});

test('a full blacklist costs a library of 50,000 songs no noticeable time', () => {
  // Each tenth title has an accent and typographic quotation marks, so the slower folding is
  // measured too. The index in the title keeps all songs distinct.
  const library = Array.from({ length: 50_000 }, (_, index) => ({
    artist: `Artist ${index % 3000}`,
    title: index % 10 === 0 ? `Café “Zoë” ${index}` : `Song Title ${index}`,
  }));
  // As many entries as a list may have. They are the first songs of the library, so exactly 2000
  // are blocked.
  const songBlacklist = library.slice(0, 2000);
  const blocked = () => {
    // Processor time of this thread in microseconds, hence the division by 1000 below. Time spent
    // waiting for other processes doesn't count.
    const start = process.threadCpuUsage();
    let count = 0;
    // Commands ask with the same lists again and again, and write a missing one anew.
    for (const song of library) {
      // The empty artist list is a new object on each pass. The matcher is still found at once,
      // because empty lists are swapped for one shared list before the lookup.
      if (compileSongBlacklist({ songBlacklist, artistBlacklist: [] }).isBlocked(song)) count += 1;
    }
    return { count, milliseconds: process.threadCpuUsage(start).user / 1000 };
  };
  // This first run builds the matcher and fills the remembered song keys. The timed run after it
  // measures their reuse.
  expect(blocked().count).toBe(2000);
  // Some 10 ms. Building the matcher for each song would take minutes.
  expect(blocked().milliseconds).toBeLessThan(2000);
});
