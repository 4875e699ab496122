/*
 * Answers the bridge's calls about KaraFun and Party Tyme. `answersOf` gives what both have in
 * common, and each adds its own sign-in and `request`. A request comes as unknown input: its
 * fields are checked, the find is looked up in the provider's search, and only then does
 * `foundSongs` take it.
 */
import type { karaokeProviders as channel, ProviderAccountStatus } from '../../bridges/karaoke-providers.ts';
import type { Answers } from '../../bridges/members.ts';
import { isRecord } from '../../shared/record.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import type { FoundSong } from './account-search.ts';
import type { ProviderSubscription } from './provider-subscription.ts';

export function karaokeProvidersAnswers({
  karaokeProviders,
  foundSongs,
}: Uses<'karaokeProviders' | 'foundSongs'>): Answers<typeof channel> {
  const { karaFun, partyTyme } = karaokeProviders;
  return {
    karaFun: {
      ...answersOf(karaFun),
      signIn: () => karaFun.signIn(null),
      signInWithCredentials: () => karaFun.signInWithFile(),
      request(input) {
        // Input that isn't a record becomes an empty one, so the checks below refuse it instead of
        // throwing.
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
      ...answersOf(partyTyme),
      signIn: () => partyTyme.signInWithFile(),
      request(input) {
        const { searchId, videoId } = isRecord(input) ? input : {};
        // The version is made only to see whether the find still stands, and is then dropped. It
        // is null without Premium as well, hence the wording of the refusal.
        if (
          typeof searchId !== 'string' ||
          typeof videoId !== 'string' ||
          !partyTyme.search.version(searchId, videoId, '')
        ) {
          return refused('Connect Party Tyme Premium and search again before queueing this recording.');
        }
        const answer = foundSongs.requestFind({ kind: 'partytyme', searchId, videoId }, input);
        // Only an accepted request gets the notice; a refusal passes on as it is.
        return answer.ok ? { ...answer, notice: QUEUED } : answer;
      },
    },
  };
}

/** What both are asked alike. */
const answersOf = <Song extends FoundSong, Status extends ProviderAccountStatus, Page>(
  provider: ProviderSubscription<Song, Status, Page>,
) => ({
  // Read at each call, so that the answer is the status of that moment and not the one at start.
  status: () => provider.account.status,
  retrySavedSignIn: () => provider.restore(),
  signOut: () => provider.account.disconnect(),
  search: (query: unknown) => provider.search.search(query),
});

/**
 * These stand below the functions that use them, which works because they are read only when a
 * request comes in, after the module has loaded.
 */
const KARAFUN_QUEUED = 'Added to the QMR queue. KaraFun preparation runs in the background; press Play when ready.';
const QUEUED = 'Added to the queue. Party Tyme video preparation is running in the background.';
