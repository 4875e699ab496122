/*
 * Posts a guest's operation as JSON to the host's own API and hands back the parsed reply. One
 * deadline spans the whole exchange, so the repeats of a photo and the pauses between them must
 * fit into it too. Refusals turn into errors that a caller can tell apart by their class.
 */
import { isRecord } from '../../../../../src/shared/record.ts';
import { postJson } from '../../ask-own-origin.ts';
import { withRequestTimeout } from '../../request-timeout.ts';
import { pauseBeforeRepeat } from './attempts.ts';
import { failureOf, GuestJoinConflict, type GuestTransport, REQUEST_DEADLINE_MS } from './guest-transport.ts';

/** To the computer that served the page, over the venue's network. */
export function createLanGuestTransport(origin: string): GuestTransport {
  const address = new URL(origin);
  if (address.protocol !== 'https:' || address.origin !== origin) throw new Error('A room is reached over HTTPS only.');
  return (operation, body, session) =>
    withRequestTimeout(async (signal) => {
      const question = { body: JSON.stringify(body), token: session ?? null, headers: {}, signal };
      const ask = () => postJson(`${origin}/api/v1/${operation}`, question);
      let reply = await ask();
      // The host reads one photo after the other, and another guest's is still on its way.
      for (let repeat = 0; operation === 'photo' && reply.status === 429; repeat += 1) {
        await pauseBeforeRepeat(repeat);
        reply = await ask();
      }
      if (operation === 'join' && reply.status === 409) {
        // A body that is no JSON counts as no conflict, and the 409 then ends in failureOf.
        const refusal: unknown = await reply.json().catch(() => null);
        if (isRecord(refusal) && refusal.error === 'REVISION_CONFLICT') throw new GuestJoinConflict();
      }
      if (!reply.ok) throw failureOf(reply);
      return reply.json();
    }, REQUEST_DEADLINE_MS);
}
