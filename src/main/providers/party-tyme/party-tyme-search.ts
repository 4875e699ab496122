import type { PartyTymeSong } from '../../../domain/library/online-songs.ts';
import type { SearchedAccount } from '../account-search.ts';
import type { PartyTymeAccount } from './party-tyme-account.ts';

export function searchedPartyTyme(account: PartyTymeAccount): SearchedAccount<PartyTymeSong> {
  return {
    provider: 'partytyme',
    label: 'Party Tyme',
    signIn: () => account.signIn,
    isConnected: () => account.status.state === 'connected',
    maySing: () => account.signIn?.isPremium === true,
    ask: (query, signal) => account.search(query, signal),
    idOf: ({ videoId }) => videoId,
    isForAllAges: null,
    toVersion: ({ title, artist, videoId }, id) => {
      return { id, title, artist, rating: 'unrated', source: { provider: 'partytyme', catalog: 'consumer', videoId } };
    },
  };
}
