/*
 * Asks the relay which room stands behind a code and returns its description, or throws. The code
 * is checked before it is sent, the size of the reply is bounded, and its fields are checked
 * before anyone uses them. The two ids found here later form the address of the relay transport.
 */
import { isUuid } from '../../../../../src/remote/credentials.ts';
import { isRecord } from '../../../../../src/shared/record.ts';
import { validateSessionSlug } from '../../../../../src/shared/session-link.ts';
import { OWN_ORIGIN_REQUEST } from '../../ask-own-origin.ts';
import { withRequestTimeout } from '../../request-timeout.ts';
import { discard, readBoundedJson } from './bounded-json.ts';

/** One opening of a host's internet room. */
export interface RelayRoomLookup {
  readonly roomId: string;
  readonly generation: string;
  readonly slug: string;
  readonly expiresAt: number;
  /** Whether the host is connected now. */
  readonly online: boolean;
}

const DEADLINE_MS = 10_000;
const MOST_BYTES = 8192;

/** Fails when there is no open room of that code. */
export function lookupRelayRoom(origin: string, code: string): Promise<RelayRoomLookup> {
  return withRequestTimeout(async (signal) => {
    // This comes before the request because the code becomes part of the path.
    if (validateSessionSlug(code) !== null) throw new Error('That is no room code.');
    const reply = await fetch(`${origin}/v1/relay/lookup/${code}`, {
      ...OWN_ORIGIN_REQUEST,
      referrerPolicy: 'no-referrer',
      signal,
    });
    if (!reply.ok) {
      discard(reply);
      throw new Error(`The relay answered with ${reply.status}.`);
    }
    return readRoom(await readBoundedJson(reply, MOST_BYTES), code);
  }, DEADLINE_MS);
}

function readRoom(value: unknown, code: string): RelayRoomLookup {
  if (isRecord(value)) {
    const { roomId, generation, slug, expiresAt, online } = value;
    // A room whose time has run out counts as none, judged by the phone's clock.
    const isOpen = typeof expiresAt === 'number' && Number.isSafeInteger(expiresAt) && expiresAt > Date.now();
    // The slug must be the code that was asked for, so a description of some other room is
    // refused.
    if (isUuid(roomId) && isUuid(generation) && slug === code && isOpen && typeof online === 'boolean') {
      return { roomId, generation, slug: code, expiresAt, online };
    }
  }
  throw new Error('The relay described no room.');
}
