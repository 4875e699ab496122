/*
 * Adapts Party Tyme access to what the account search expects: questions go straight to the access
 * object, and a found song becomes a version whose source keeps the video id, from which the song
 * side later gets an address.
 */
import type { PartyTymeSong } from '../../../domain/library/online-songs.ts';
import type { SearchService } from '../account-search.ts';
import type { PartyTymeAccess } from './party-tyme-access.ts';

export function partyTymeSearch(access: PartyTymeAccess): SearchService<PartyTymeSong> {
  return {
    provider: 'partytyme',
    label: 'Party Tyme',
    ask: (query, signal) => access.search(query, signal),
    idOf: ({ videoId }) => videoId,
    isForAllAges: null,
    toVersion: ({ title, artist, videoId }, id) => {
      return { id, title, artist, rating: 'unrated', source: { provider: 'partytyme', catalog: 'consumer', videoId } };
    },
  };
}
