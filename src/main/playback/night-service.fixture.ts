import { createHash } from 'node:crypto';
import { existsSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Chance } from '../../../test/fixtures/chance.ts';
import { karaokeProviders } from '../../bridges/karaoke-providers.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import { ServiceError } from '../../machine/ask-service.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import { Account, type Attempt, SIGNED_OUT, type SignIn } from '../providers/account.ts';
import { AccountSongs } from '../providers/account-songs.ts';
import { ProviderSubscription } from '../providers/provider-subscription.ts';
import { secretsInMemory } from '../providers/secrets.fixture.ts';
import { VaultKey } from '../providers/vault-key.ts';
import type { RunningTrial } from '../running.fixture.ts';

const TROUBLES = ['slow', 'silent', 'cut off', 'busy', 'signed out'] as const;
type Mood = 'well' | (typeof TROUBLES)[number];

/** A service with an account of the host's, whose songs come, and play, as its mood lets them. */
export interface NightService {
  readonly songs: AccountSongs<Subscription, object>;
  /** For so long its songs could come and play. 0: they can't. */
  readonly wellForMs: number;
  become(mood: Mood): void;
  /** Another mood than before, which it tells. */
  change(): Mood;
}

interface Listener {
  /** This song was to begin, and may not be played. */
  refuses(versionId: string): void;
  /** Something about the account or the service is different, so that its songs may be tried again. */
  changes(): void;
}

/** So long a service may keep somebody waiting who has set no time of his own. */
const LONGEST_SILENCE_MS = 30_000;
const UNAVAILABLE = 'The service doesn’t answer.';
/** The number of a song that the service has lost: it never comes. */
export const LOST_SONG = '990404';
/** So begin the numbers of songs that come, and may not be played. */
export const REFUSED_SONG = '990403';

export function openNightService(
  { running, services }: RunningTrial,
  provider: Subscription,
  chance: Chance,
  { refuses, changes }: Listener,
): NightService {
  let mood: Mood = 'well';
  let wellSince = Date.now();

  const failure = (reason: ServiceError['reason']) => new Refusal(UNAVAILABLE, { cause: new ServiceError(reason) });
  const answer = async (signal: AbortSignal) => {
    const isSlow = mood === 'slow';
    if (mood === 'silent') await wait(LONGEST_SILENCE_MS, null, { signal });
    else await wait(isSlow ? 3_000 + chance.below(8_000) : 100 + chance.below(1_500), null, { signal });
    if (mood === 'silent') throw failure('too-long');
    if (mood === 'cut off') throw failure('unreachable');
    if (mood === 'busy') throw failure('status');
    if (mood === 'signed out') throw new Refusal('Sign in again.');
  };

  const account = new Account(running, new VaultKey(secretsInMemory()), provider, SIGNED_OUT, 'The account is left.');
  const attempt: Attempt<SignIn, typeof SIGNED_OUT> = {
    async work(signal) {
      await answer(signal).finally(changes);
      return { signIn: { accountScope: 'scope', mayPlay: true, isRemembered: true }, status: {} };
    },
    failed: () => ({ message: UNAVAILABLE }),
    isUnanswered: () => mood !== 'signed out',
  };

  const songs = new AccountSongs<Subscription, object>(running, services, account as Account, {
    provider,
    sentences: {
      signIn: `Sign in to ${provider}, then press Play.`,
      notReady: 'The account isn’t ready.',
      preparing: 'The song is being prepared.',
      failed: 'The song could not be saved.',
      unavailable: UNAVAILABLE,
      occupied: 'There is no place for it.',
    },
    isKnown: () => true,
    async offerOf(source, signal) {
      await answer(signal);
      if (songIdOf(source) === LOST_SONG) throw new Refusal('The service no longer has this song.');
      return {};
    },
    async bring({ source, folder, signal, report }) {
      report({ phase: 'downloading', received: 0, total: null });
      await wait(1_000 + chance.below(20_000), null, { signal });
      await answer(signal);
      const path = join(folder, `${songIdOf(source)}.mp4`);
      // One that is whole is left as it is.
      if (!existsSync(path)) writeFileSync(path, path);
      return { path, fingerprint: createHash('sha256').update(path).digest('hex') };
    },
    async rightTo({ versionId, media, signIn }) {
      if (!media) return 'The song is being prepared.';
      if (!basename(media.path).startsWith(REFUSED_SONG)) return { ended: signIn.ended };
      refuses(versionId);
      throw new Refusal(`The ${provider} subscription doesn’t include this song.`);
    },
  });
  const subscription = new ProviderSubscription(running, {
    provider,
    access: {
      account,
      connect: () => account.begin(attempt, 'new'),
      restore: () => account.begin(attempt, 'saved'),
    },
    search: null as never,
    songs,
    listener: karaokeProviders.karaFun.subscribe,
    title: '',
  });

  const become = (next: Mood) => {
    const before = mood;
    mood = next;
    changes();
    if (next === 'signed out') account.lose({ message: 'The service has ended the sign-in.' });
    // The host signs in again, or the session has to be renewed.
    else if (before === 'signed out' || !account.signIn || chance.below(4) === 0) void subscription.restore();
    if (next === 'well' && before !== 'well') wellSince = Date.now();
  };
  return {
    songs,
    get wellForMs() {
      return mood === 'well' ? Date.now() - wellSince : 0;
    },
    become,
    change() {
      become(mood === 'well' ? chance.oneOf(TROUBLES) : 'well');
      return mood;
    },
  };
}

const songIdOf = (source: StreamingSource) => ('songId' in source ? source.songId : source.videoId);
