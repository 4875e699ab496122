import { karaokeProviders as channel } from '../../bridges/karaoke-providers.ts';
import { isRecord } from '../../shared/record.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveKaraokeProviders(
  channels: WindowChannels,
  { karaokeProviders, foundSongs }: Uses<'karaokeProviders' | 'foundSongs'>,
): void {
  const { karaFun, partyTyme } = karaokeProviders;
  channels.answer('host', channel, {
    karaFun: {
      status: () => karaFun.account.status,
      signIn: () => karaFun.signIn(),
      signInWithCredentials: () => karaFun.signInWithFile(),
      retrySavedSignIn: () => karaFun.account.restore(),
      signOut: () => karaFun.account.disconnect(),
      search: (query) => karaFun.search.search(query),
      request(input) {
        const { searchId, catalog, songId } = isRecord(input) ? input : {};
        if (
          typeof searchId !== 'string' ||
          typeof catalog !== 'string' ||
          typeof songId !== 'string' ||
          !karaFun.search.version(searchId, songId, '')
        ) {
          return refused('Search KaraFun again before requesting this recording.');
        }
        const answer = foundSongs.requestFind({ kind: 'karafun', searchId, catalog, songId }, input);
        return answer.ok ? { ...answer, notice: KARAFUN_QUEUED } : answer;
      },
    },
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

const KARAFUN_QUEUED = 'Added to the QMR queue. KaraFun preparation runs in the background; press Play when ready.';
const QUEUED = 'Added to the queue. Party Tyme video preparation is running in the background.';
