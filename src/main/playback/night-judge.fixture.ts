import { firstFreeTurn, nextTurn } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { isHeld, requestAvailable } from '../../domain/show/singer-availability.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import type { NightGuests } from './night-guests.fixture.ts';
import type { SongTrial } from './song.fixture.ts';

const SECOND_MS = 1_000;
const MINUTE_MS = 60 * SECOND_MS;

/** While nobody sings, for whoever could. */
const LONGEST_WAIT_MS = MINUTE_MS;
/** Without song and music, while somebody waits. */
const LONGEST_SILENCE_MS = 40 * SECOND_MS;
/** Of the screens. */
const LONGEST_ERROR_MS = 2 * SECOND_MS;
/** So long a song stays refused, when nothing about it is different. */
const SHORTEST_REFUSAL_MS = 9.5 * MINUTE_MS;

/** Knows the rules of a night, and says what breaks them. */
export interface NightJudge {
  /** Somebody is called. */
  begins(request: QueueRequest): void;
  /** The screens tell something new. */
  hears(): void;
  /** The host has stopped the music: it stays off until another song is over. */
  hearsHost(): void;
  /** Each second. `askedFor`: the songs that wait for the host's Play. */
  looks(askedFor: ReadonlySet<string>): void;
  /** This song was to begin, and may not be played. */
  refuses(versionId: string): void;
  /** Refused songs may be tried again. Null: those of every provider. */
  forgives(provider: Subscription | null): void;
}

/** Somebody who has his turns in order. */
interface Regular {
  readonly cameAt: number;
  /** The last song first. */
  readonly sangAt: number[];
}

export function openNightJudge(
  { running, services }: SongTrial,
  guests: NightGuests,
  fail: (sentence: string) => void,
): NightJudge {
  const { nameOf } = guests;

  const wishedAt = new Map<string, number>();
  /** Null: his songs aren't always ready, or he came while an earlier round was open. */
  const regulars = new Map<string | null, Regular | null>();
  const regular = (singerId: string | null) =>
    singerId !== null && guests.isUntouched(singerId) ? regulars.get(singerId) : null;
  let lastRound = 0;

  /** Others pass by somebody who comes back by himself: whoever comes late still has a turn in his round. */
  const isEarlierRoundOpen = () => {
    const { state } = running;
    const isPassedBy = (request: QueueRequest) =>
      guests.kindOf(request) !== 'local' || !requestAvailable(state, request, Date.now());
    return guests.queue
      .filter(({ round, singerId }) => (round ?? 0) < lastRound && !isHeld(state, singerId ?? ''))
      .some((request) => !guests.isHopeless(request) && isPassedBy(request));
  };

  const noteWishes = () => {
    for (const request of guests.queue) {
      const { id, singerId } = request;
      if (wishedAt.has(id)) continue;
      wishedAt.set(id, Date.now());
      const known = regulars.get(singerId) ?? { cameAt: Date.now(), sangAt: [] };
      const isRegular = regulars.get(singerId) !== null && guests.kindOf(request) === 'local' && !isEarlierRoundOpen();
      regulars.set(singerId, isRegular ? known : null);
    }
  };

  /** Nobody sings twice while somebody else could have his turn. */
  const judgeTurn = ({ singerId }: QueueRequest) => {
    const singer = regular(singerId);
    const [last, before = singer?.cameAt ?? 0] = singer?.sangAt ?? [];
    if (last === undefined || running.settings.rotationMode !== 'singer') return;
    for (const { id, singerId: otherId } of guests.queue) {
      const other = otherId === singerId ? null : regular(otherId);
      if (!other || (wishedAt.get(id) ?? last) >= last || (other.sangAt[0] ?? 0) > before) continue;
      fail(`${singerId} sings twice, and ${otherId} could have his turn.`);
    }
  };

  const refusedAt = new Map<string, number>();
  const sinceRefusal = (versionId: string) => Date.now() - (refusedAt.get(versionId) ?? Number.NEGATIVE_INFINITY);

  /** Whom the screens name as the next. */
  let named: { readonly request: QueueRequest | undefined; readonly since: number } = {
    request: undefined,
    since: Date.now(),
  };

  let [heardAt, sungAt] = [Date.now(), Date.now()];
  let isHostHeard = false;
  return {
    begins(request) {
      isHostHeard = false;
      judgeTurn(request);
      lastRound = Math.max(lastRound, request.round ?? 0);
      regulars.get(request.singerId)?.sangAt.unshift(Date.now());
      const errorMs = named.request?.id === request.id ? 0 : Date.now() - named.since;
      if (errorMs <= LONGEST_ERROR_MS) return;
      const other = nameOf(named.request?.id ?? null);
      fail(`${nameOf(request.id)} is called. The screens have named ${other} for ${errorMs / SECOND_MS} s.`);
    },
    hears() {
      noteWishes();
      const given = [running.state, running.settings, Date.now(), services.preparation.missingSongs] as const;
      const next = nextTurn(...given) ?? firstFreeTurn(...given);
      if (next?.id !== named.request?.id) named = { request: next, since: Date.now() };
    },
    hearsHost() {
      isHostHeard = true;
    },
    looks(askedFor) {
      const now = Date.now();
      const isSung = running.state.playback !== null;
      const { playing: music } = services.bumperMusic;
      const waiting = guests.queue.find((request) => guests.canSing(request) && !askedFor.has(request.id));
      if (isSung || !waiting) sungAt = now;
      if (isSung || isHostHeard || music || guests.queue.length === 0) heardAt = now;
      if (isHostHeard && music) fail('The music comes back while the host talks to the room.');
      if (waiting && now - sungAt > LONGEST_WAIT_MS) fail(`Nobody sings, and ${nameOf(waiting.id)} could.`);
      if (now - heardAt > LONGEST_SILENCE_MS) fail('The room is silent.');
      const refusedFor = sinceRefusal(named.request?.versionId ?? '');
      if (named.request && refusedFor > LONGEST_ERROR_MS && refusedFor < SHORTEST_REFUSAL_MS) {
        fail(`The screens name ${nameOf(named.request.id)}, whose song was refused.`);
      }
    },
    refuses(versionId) {
      if (sinceRefusal(versionId) < SHORTEST_REFUSAL_MS) fail(`${versionId} was refused, and is tried again.`);
      refusedAt.set(versionId, Date.now());
    },
    forgives(provider) {
      for (const versionId of refusedAt.keys()) {
        const source = byId.find(running.state.versions, versionId)?.source;
        if (provider === null || source?.provider === provider) refusedAt.delete(versionId);
      }
    },
  };
}
