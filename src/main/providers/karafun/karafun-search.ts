import { searchSongs } from '../../../catalog/karafun/songs.ts';
import { ratingOf } from '../../../domain/library/found-rows.ts';
import type { KaraFunSong } from '../../../domain/library/online-songs.ts';
import type { SearchedAccount } from '../account-search.ts';
import type { KaraFunAccount } from './karafun-account.ts';

export function searchedKaraFun(account: KaraFunAccount): SearchedAccount<KaraFunSong> {
  return {
    provider: 'karafun',
    label: 'KaraFun',
    signIn: () => account.signIn,
    isConnected: () => account.signIn !== null,
    maySing: () => account.signIn !== null,
    ask: (query, signal) => account.ask(signal, (ask) => searchSongs(ask, query)),
    idOf: ({ songId }) => songId,
    isForAllAges: ({ explicit }) => explicit === false,
    toVersion: ({ title, artist, isDuet, explicit, catalog, dateAdded, songId }, id) => ({
      id,
      title,
      artist,
      rating: ratingOf(explicit),
      source: { provider: 'karafun', catalog, songId },
      ...(isDuet !== undefined && { isDuet }),
      ...(dateAdded !== undefined && { releaseDate: dateAdded }),
    }),
  };
}
