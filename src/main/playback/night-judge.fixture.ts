import { queueFromNext } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { isQueued } from '../../domain/show/request-status.ts';
import { isHeld, requestAvailable } from '../../domain/show/singer-availability.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { SongTrial } from './song.fixture.ts';

const SECOND_MS = 1_000;
const MINUTE_MS = 60 * SECOND_MS;

/** The screens need a moment, too. */
const LONGEST_MISNAMING_MS = 2 * SECOND_MS;
/** So long a song that was refused for its own sake stays refused, when nothing about it is different. */
const REFUSED_MS = 9.5 * MINUTE_MS;

/** Knows who may be called, and who may be named. */
export interface NightJudge {
  wishes(requestId: string, singerId: string): void;
  /** A hand was on this singer's turn: from here on nobody can say when it is. */
  touches(singerId: string | null): void;
  begins(request: QueueRequest): void;
  /** After each change of the screens. */
  hears(): void;
  refuses(versionId: string): void;
  /** The songs that were refused may be tried again. */
  forgives(provider: string | null): void;
}

interface Guest {
  readonly cameAt: number;
  /** When his songs began, the last one first. */
  readonly sangAt: number[];
  /** All his songs lie on this computer, and nobody has touched his turns. */
  isOrdinary: boolean;
}

export function openNightJudge(
  { running, services }: SongTrial,
  /** It can be brought back by the host alone. */
  isHopeless: (request: QueueRequest) => boolean,
  isLocal: (request: QueueRequest) => boolean,
  fail: (sentence: string) => void,
): NightJudge {
  const guests = new Map<string, Guest>();
  const wishedAt = new Map<string, number>();
  const refusedAt = new Map<string, number>();
  let lastRound = 0;
  let named: { readonly id: string | null; readonly since: number } = { id: null, since: Date.now() };

  const queue = () => running.state.requests.filter(({ status }) => isQueued(status));
  const nameOf = (id: string | null) => byId.find(running.state.requests, id ?? '')?.singerId ?? 'nobody';

  /** Others pass by somebody who comes back by himself: his round stays open, and who comes late has a turn in it. */
  const isRoundOpen = () => {
    const { state } = running;
    return queue().some((request) => {
      if ((request.round ?? 0) >= lastRound || isHopeless(request) || isHeld(state, request.singerId ?? ''))
        return false;
      return !isLocal(request) || !requestAvailable(state, request, Date.now());
    });
  };

  /** Nobody sings twice while somebody else waits all the time for a turn that he can take. */
  const judgeTurn = ({ singerId }: QueueRequest) => {
    const singer = guests.get(singerId ?? '');
    const last = singer?.sangAt[0];
    if (!singer?.isOrdinary || last === undefined || running.settings.rotationMode !== 'singer') return;
    const before = singer.sangAt[1] ?? singer.cameAt;
    for (const request of queue()) {
      const other = guests.get(request.singerId ?? '');
      if (request.singerId === singerId || !other?.isOrdinary) continue;
      const hasWaited = (wishedAt.get(request.id) ?? Number.POSITIVE_INFINITY) < last;
      if (hasWaited && (other.sangAt[0] ?? 0) < before) {
        fail(`${singerId} sings twice while ${request.singerId} waits for his turn.`);
      }
    }
  };

  return {
    wishes(requestId, singerId) {
      const request = byId.find(running.state.requests, requestId);
      if (!request) return;
      wishedAt.set(requestId, Date.now());
      const guest = guests.get(singerId) ?? { cameAt: Date.now(), sangAt: [], isOrdinary: true };
      guest.isOrdinary &&= isLocal(request) && !isRoundOpen();
      guests.set(singerId, guest);
    },
    touches(singerId) {
      const guest = guests.get(singerId ?? '');
      if (guest) guest.isOrdinary = false;
    },
    begins(request) {
      judgeTurn(request);
      lastRound = Math.max(lastRound, request.round ?? 0);
      guests.get(request.singerId ?? '')?.sangAt.unshift(Date.now());
      const misnamedMs = Date.now() - named.since;
      if (named.id !== request.id && misnamedMs > LONGEST_MISNAMING_MS) {
        const seconds = Math.round(misnamedMs / SECOND_MS);
        fail(`${request.singerId} is called, and the screens have named ${nameOf(named.id)} for ${seconds} s.`);
      }
    },
    hears() {
      const { state, settings } = running;
      const next = queueFromNext(state, settings, Date.now(), services.preparation.missingSongs)[0];
      if (next?.id !== named.id) named = { id: next?.id ?? null, since: Date.now() };
      const refused = refusedAt.get(next?.versionId ?? '') ?? Number.POSITIVE_INFINITY;
      if (Date.now() - refused > LONGEST_MISNAMING_MS)
        fail(`The screens name ${nameOf(named.id)}, whose song was refused.`);
    },
    refuses(versionId) {
      const last = refusedAt.get(versionId);
      if (last !== undefined && Date.now() - last < REFUSED_MS) fail(`${versionId} was refused, and is tried again.`);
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
