/*
 * Sends guest operations through the relay to one particular opening of a room and checks each
 * reply with readReply. Requests are tested before they leave: the room must still be open, the
 * body within its limit and the session well formed. Once the relay reports the room gone, the
 * transport stays ended, and its owner is told through onEnded.
 */
import { isSecret, isUuid } from '../../../../../src/remote/credentials.ts';
import { GUEST_OPERATIONS } from '../../../../../src/remote/guest-operations.ts';
import { hasOnlyKeys, isRecord } from '../../../../../src/shared/record.ts';
import { validateSessionSlug } from '../../../../../src/shared/session-link.ts';
import { postJson } from '../../ask-own-origin.ts';
import { withRequestTimeout } from '../../request-timeout.ts';
import { discard, readBoundedJson } from './bounded-json.ts';
import { failureOf, GuestJoinConflict, type GuestTransport, REQUEST_DEADLINE_MS } from './guest-transport.ts';
import { readReply } from './read-replies.ts';
import type { RelayRoomLookup } from './relay-lookup.ts';

/** The room was closed, or opened anew: this page can't reach it any more. */
export class RelaySessionEnded extends Error {
  override readonly name = 'RelaySessionEnded';
}

const MOST_REPLY_BYTES = 2 * 1024 * 1024;
const MOST_CONFLICT_BYTES = 8192;

/** Through the relay that served the page, to one opening of a room. */
export function createRelayGuestTransport(origin: string, room: RelayRoomLookup, onEnded: () => void): GuestTransport {
  const { roomId, generation, slug, expiresAt } = room;
  // These values come from a lookup, but two of them are put into the address, so they are checked
  // again where that is built.
  if (!isUuid(roomId) || !isUuid(generation) || validateSessionSlug(slug) !== null) throw new Error('That is no room.');
  const address = `${origin}/v1/relay/rooms/${roomId}/${generation}/guest`;
  // Goes from false to true once and never back. Later calls then fail without touching the
  // network.
  let hasEnded = false;

  // The invitation is taken out of the body here, whatever the operation. The remainder is both
  // what is sent and what the reply is measured against.
  return async (operation, { invitation: _, ...asked }, session) => {
    // When only the time has run out, the call fails but onEnded isn't called.
    if (hasEnded || expiresAt <= Date.now()) throw new RelaySessionEnded();
    const body = JSON.stringify(asked);
    // The limit counts bytes, not characters: "é" has a length of 1 but takes 2 bytes.
    if (new TextEncoder().encode(body).length > GUEST_OPERATIONS[operation].mostBytes) throw new Error('Too long.');
    if (session !== undefined && !isSecret(session)) throw new Error('That is no session.');
    return withRequestTimeout(async (signal) => {
      const showsSources = operation === 'snapshot' || operation === 'catalog';
      const reply = await postJson(`${address}/${operation}`, {
        body,
        token: session ?? null,
        headers: { Accept: 'application/json', ...(showsSources && { 'x-qmr-guest-catalog': 'sources' }) },
        signal,
      });
      if (reply.ok) return readReply(operation, await readBoundedJson(reply, MOST_REPLY_BYTES), asked);
      // The body is read only for a join with the status 409, since it can be read just once.
      if (operation === 'join' && reply.status === 409 && (await saysConflict(reply))) throw new GuestJoinConflict();
      discard(reply);
      if (reply.status === 410) {
        // Set before the callback, so that a call made from within it already finds the room
        // ended.
        hasEnded = true;
        onEnded();
        throw new RelaySessionEnded();
      }
      throw failureOf(reply);
    }, REQUEST_DEADLINE_MS);
  };
}

/**
 * A conflict is recognised only when the error is the single key. Any other 409 goes on as an
 * ordinary failure.
 */
async function saysConflict(reply: Response): Promise<boolean> {
  const refusal = await readBoundedJson(reply, MOST_CONFLICT_BYTES);
  return isRecord(refusal) && hasOnlyKeys(refusal, ['error']) && refusal.error === 'REVISION_CONFLICT';
}
