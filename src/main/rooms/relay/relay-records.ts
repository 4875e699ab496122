import { isUuid } from '../../../remote/credentials.ts';
import { fieldThat, type ReadField, readFields } from '../../../shared/read-fields.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { validSessionLink } from '../../../shared/session-link.ts';
import { RelayFailure } from './relay-requests.ts';

const MOST_CALLS = 8;
const LONGEST_PAUSE_MS = 20_000;

/** What the relay has opened for us. */
export interface RelayRoom {
  readonly roomId: string;
  /** Another one at each opening. */
  readonly generation: string;
  readonly slug: string;
  /** Where phones find it. */
  readonly publicUrl: string;
  /** In epoch milliseconds. */
  readonly expiresAt: number;
  /** The pause after a poll that brought nothing. */
  readonly pollAfterMs: number;
}

/** A phone's call as the relay hands it over. All but its id is unparsed. */
export interface RelayedCall extends Readonly<Record<string, unknown>> {
  readonly requestId: string;
}

const uuid = fieldThat(isUuid);

export function readRoom(answer: unknown, code: string, relayOrigin: string): RelayRoom {
  const room = readFields<RelayRoom>(answer, {
    roomId: uuid,
    generation: uuid,
    slug: (slug) => (slug === code ? code : undefined),
    publicUrl: (link) => (validSessionLink(link, code, relayOrigin) ? `${relayOrigin}/${code}` : undefined),
    expiresAt: wholeNumber(Date.now() + 1, Number.MAX_SAFE_INTEGER),
    pollAfterMs: wholeNumber(0, LONGEST_PAUSE_MS),
  });
  if (!room) throw new RelayFailure(false, 0);
  return room;
}

/**
 * The calls of one poll. One that no phone of ours would send is still a call, and its phone gets its answer: it must not
 * end the room for all others.
 */
export function readCalls(answer: unknown, { roomId, generation }: RelayRoom): readonly RelayedCall[] {
  const isOurs =
    isRecord(answer) &&
    hasExactKeys(answer, ['roomId', 'generation', 'requests']) &&
    answer.roomId === roomId &&
    answer.generation === generation;
  const calls = isOurs && Array.isArray(answer.requests) ? answer.requests : [null];
  const canBeAnswered = calls.length <= MOST_CALLS && calls.every(isCall);
  if (!canBeAnswered || new Set(calls.map(({ requestId }) => requestId)).size < calls.length) {
    throw new RelayFailure(false, 0);
  }
  return calls;
}

function isCall(value: unknown): value is RelayedCall {
  return isRecord(value) && isUuid(value.requestId);
}

function wholeNumber(least: number, most: number): ReadField<number> {
  return fieldThat(
    (value): value is number => Number.isSafeInteger(value) && Number(value) >= least && Number(value) <= most,
  );
}
