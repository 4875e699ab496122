/*
 * Fits KaraFun into the general song search: questions go through the host's sign-in, missing duet
 * marks are looked up in a second step, and songs become versions of the library's shape.
 */
import { searchSongs } from '../../../catalog/karafun/songs.ts';
import { ratingOf } from '../../../domain/library/found-rows.ts';
import type { KaraFunSong } from '../../../domain/library/online-songs.ts';
import type { Uses } from '../../services.ts';
import type { SearchService } from '../account-search.ts';
import type { KaraFunAccess } from './karafun-access.ts';

export function karaFunSearch(access: KaraFunAccess, services: Uses<'providerCatalogs'>): SearchService<KaraFunSong> {
  return {
    provider: 'karafun',
    label: 'KaraFun',
    ask: (query, signal) => access.ask(signal, (ask) => searchSongs(ask, query)),
    async complete(songs, signal) {
      // False is an answer too, so only songs without a mark are looked up.
      const unclear = songs.filter(({ isDuet }) => isDuet === undefined).map(({ songId }) => songId);
      const duets = await services.providerCatalogs.karaFunDuets(unclear, signal);
      return songs.map((song) => {
        // The song's own mark wins, even if false. Without one from either source the song stays
        // as it was.
        const isDuet = song.isDuet ?? duets[song.songId];
        return isDuet === undefined ? song : { ...song, isDuet };
      });
    },
    idOf: ({ songId }) => songId,
    // An unknown mark doesn't count as suitable.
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
