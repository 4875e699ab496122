/*
 * Holds one provider's song list in memory and answers orders about it. A `load` order fills the
 * list, and `search` and `duets` read from it, so before the first successful load they find
 * nothing. A failed load comes back as an answer with its trouble instead of an error.
 */
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { answerOrders } from '../../machine/ready-thread.ts';
import { troubleOf } from '../../machine/service-trouble.ts';
import type { ServiceTrouble } from '../../shared/service-trouble.ts';
import { loadKaraFunList } from './karafun-list.ts';
import type { LoadedList } from './listed-song.ts';
import { loadPartyTymeList } from './party-tyme-list.ts';
import { loadSunflyList } from './sunfly-list.ts';

export type ListPlace =
  | { readonly list: 'karafun' | 'partytyme'; readonly origin: string }
  | { readonly list: 'sunfly'; readonly origin: string; readonly accessKey: string };

export type ListOrder =
  | { readonly type: 'load'; readonly place: ListPlace }
  /** `words` are folded. `id`: only the song with this id. */
  | { readonly type: 'search'; readonly words: readonly string[]; readonly id: string | null; readonly most: number }
  | { readonly type: 'duets'; readonly ids: readonly string[] };

export type ListAnswer =
  /** Null: it is loaded. */
  | { readonly trouble: ServiceTrouble | null }
  | { readonly songs: readonly ProviderCatalogSong[] }
  | { readonly duets: Readonly<Record<string, boolean>> };

/**
 * Replaced as a whole and only once a load has succeeded; after a failed one the former list goes
 * on answering.
 */
let songs: LoadedList = [];
/**
 * Belongs to `songs` and has to change together with it.
 */
let ranksByName = false;

answerOrders(async (order: ListOrder): Promise<ListAnswer> => {
  switch (order.type) {
    case 'load':
      return { trouble: await load(order.place) };
    case 'search':
      return { songs: search(order) };
    case 'duets':
      return { duets: duetsAmong(new Set(order.ids)) };
  }
});

async function load(place: ListPlace): Promise<ServiceTrouble | null> {
  try {
    // No `await` stands between this assignment and the next, so no search can meet the new list
    // with the old ranking.
    songs = await loadFrom(place);
    ranksByName = place.list === 'partytyme';
    return null;
  } catch (error) {
    return troubleOf(error);
  }
}

function loadFrom(place: ListPlace): Promise<LoadedList> {
  // Only the Sunfly place has an `accessKey`, which is what tells the types apart.
  if ('accessKey' in place) return loadSunflyList(place.origin, place.accessKey);
  return place.list === 'karafun' ? loadKaraFunList(place.origin) : loadPartyTymeList(place.origin);
}

function search({ words, id, most }: Extract<ListOrder, { type: 'search' }>): readonly ProviderCatalogSong[] {
  const found: ProviderCatalogSong[] = [];
  for (const { song, text } of songs) {
    // With an `id` the words don't matter for finding. Without one, each word must occur somewhere
    // in the song's text, also inside a longer word.
    if (id === null ? !words.every((word) => text.includes(word)) : song.id !== id) continue;
    found.push(song);
    // A ranked search has to see all the matches, since the best may come last; otherwise it stops
    // as soon as it has enough.
    if (found.length === most && !ranksByName) break;
  }
  return ranksByName ? nearestFirst(found, words.join(' ')).slice(0, most) : found;
}

/** Whoever types a whole name means that one. */
function nearestFirst(found: readonly ProviderCatalogSong[], query: string): readonly ProviderCatalogSong[] {
  // The base sensitivity ignores case and accents, so "FÓG" equals "fog".
  const order = new Intl.Collator('en', { sensitivity: 'base' });
  const isSame = (text: string | null) => text !== null && order.compare(text, query) === 0;
  // For "fog", a song with that id comes first, then the title "Fog", then the artist "Fog", then
  // "Foghorn", then the other matches.
  const rankOf = ({ id, title, artist }: ProviderCatalogSong) => {
    if (isSame(id)) return 0;
    if (isSame(title)) return 1;
    if (isSame(artist)) return 2;
    return isSame(title.slice(0, query.length)) ? 3 : 4;
  };
  // Each rank is worked out once before the sorting, and equal ranks go by title.
  return found
    .map((song) => ({ song, rank: rankOf(song) }))
    .sort((one, other) => one.rank - other.rank || order.compare(one.song.title, other.song.title))
    .map(({ song }) => song);
}

function duetsAmong(ids: ReadonlySet<string>): Readonly<Record<string, boolean>> {
  // Songs whose list doesn't say are left out of the answer, so a missing id means unknown and not
  // false.
  const known = songs.filter(({ song }) => song.isDuet !== undefined && ids.has(song.id));
  return Object.fromEntries(known.map(({ song }) => [song.id, song.isDuet === true]));
}
