import { karaokeProviders as channel } from '../../bridges/karaoke-providers.ts';
import { isRecord } from '../../shared/record.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveKaraokeProviders(
  channels: WindowChannels,
  { karaokeProviders, foundSongs }: Uses<'karaokeProviders' | 'foundSongs'>,
): void {
  const { partyTyme } = karaokeProviders;
  channels.answer('host', channel, {
    partyTyme: {
      status: () => partyTyme.account.status,
      signIn: () => partyTyme.signIn(),
      retrySavedSignIn: () => partyTyme.account.restore(),
      signOut: () => partyTyme.account.disconnect(),
      search: (query) => partyTyme.search.search(query),
      request(input) {
        const { searchId, videoId } = isRecord(input) ? input : {};
        if (
          typeof searchId !== 'string' ||
          typeof videoId !== 'string' ||
          !partyTyme.search.version(searchId, videoId, '')
        ) {
          return refused('Connect Party Tyme Premium and search again before queueing this recording.');
        }
        const answer = foundSongs.requestFind({ kind: 'partytyme', searchId, videoId }, input);
        return answer.ok ? { ...answer, notice: QUEUED } : answer;
      },
    },
  });
}

const QUEUED = 'Added to the queue. Party Tyme video preparation is running in the background.';
