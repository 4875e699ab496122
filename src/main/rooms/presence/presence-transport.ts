/*
 * Speaks to the relay's three presence addresses. Enrolling proves who this computer is and yields
 * a writer; its token then authorises the heartbeats and the final close. Answers are checked
 * strictly before anything is handed on, and failures come in two kinds: an expired writer, which
 * calls for a new one, and everything else, after which the same writer may be tried again.
 */
import { askService } from '../../../machine/ask-service.ts';
import { isSecret } from '../../../remote/credentials.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';

const LONGEST_MS = 5_000;
const REPLY = { types: ['application/json'], largest: 512 };
/** The relay's clock and ours may differ by so much. */
const MAX_CLOCK_SKEW_MS = 5 * 60_000;
/**
 * Statuses that mean, for a heartbeat, that this token won't be accepted again.
 */
const EXPIRED = [401, 403, 410];

/** May tell of one show, for a while. */
export interface PresenceWriter {
  readonly token: string;
  /** In epoch milliseconds. */
  readonly expiresAt: number;
}

/** How this computer proves itself. */
export type PresenceIdentity = { readonly ownerToken: string } | { readonly deviceProof: string };

export interface PresenceTransport {
  enroll(signal: AbortSignal): Promise<PresenceWriter>;
  /** Gives until when the writer holds now. Fails with `PresenceWriterExpired` when there must be another one. */
  heartbeat(writer: PresenceWriter, signal: AbortSignal): Promise<number>;
  close(writer: PresenceWriter, signal: AbortSignal): Promise<void>;
}

/**
 * Has a class of its own because callers tell it from other failures by `instanceof`.
 */
export class PresenceWriterExpired extends Error {}

export function createPresenceTransport(
  relayOrigin: string,
  identity: () => Promise<PresenceIdentity>,
): PresenceTransport {
  const ask = async (
    action: 'enroll' | 'heartbeat' | 'close',
    token: string | null,
    body: object,
    signal: AbortSignal,
  ): Promise<Readonly<Record<string, unknown>>> => {
    // Checked before the request, so a malformed token never gets into the header.
    if (token !== null && !isSecret(token)) throw unavailable();
    await using reply = await askService({
      address: `${relayOrigin}/v1/presence/${action}`,
      method: 'POST',
      headers: {
        accept: 'application/json',
        'content-type': 'application/json',
        ...(token !== null && { authorization: `Bearer ${token}` }),
      },
      body: JSON.stringify(body),
      longestMs: LONGEST_MS,
      longestSilenceMs: null,
      signal,
      redirects: null,
    });
    // Must come before the general check of the status, which would turn a 401 into the plain
    // error and leave the caller with a dead writer. For the other two actions the same status is
    // an ordinary failure.
    if (action === 'heartbeat' && EXPIRED.includes(reply.status)) throw new PresenceWriterExpired();
    // The body is read only after a success. A redirect isn't followed, so a 307 ends here as a
    // failure too.
    const answer = reply.status >= 200 && reply.status <= 299 ? await reply.json(REPLY) : null;
    if (!isRecord(answer)) throw unavailable();
    return answer;
  };

  return {
    async enroll(signal) {
      // Asked anew at each enrolment, so a changed identity counts from the next writer on.
      const proof = await identity();
      const answer =
        'ownerToken' in proof
          ? await ask('enroll', proof.ownerToken, {}, signal)
          : await ask('enroll', null, proof, signal);
      const { token, expiresAt } = answer;
      // An additional key refuses the whole answer, even when the token and the time are good.
      if (!hasExactKeys(answer, ['token', 'expiresAt']) || !isSecret(token) || !isSoon(expiresAt)) throw unavailable();
      return { token, expiresAt };
    },
    async heartbeat({ token }, signal) {
      const answer = await ask('heartbeat', token, {}, signal);
      const { ok, expiresAt } = answer;
      if (!hasExactKeys(answer, ['ok', 'expiresAt']) || ok !== true || !isSoon(expiresAt)) throw unavailable();
      return expiresAt;
    },
    async close({ token }, signal) {
      // Waits for a valid JSON object but ignores what it says.
      await ask('close', token, {}, signal);
    },
  };
}

const unavailable = () => new Error('The show activity service is unavailable.');

/**
 * Accepts whole milliseconds later than now and at most 300,000 ahead: with now at 1,000,000, that
 * is 1,000,001 to 1,300,000. The integer check comes first, so a number sent as a string is
 * refused rather than converted.
 */
function isSoon(time: unknown): time is number {
  const now = Date.now();
  return Number.isSafeInteger(time) && Number(time) > now && Number(time) <= now + MAX_CLOCK_SKEW_MS;
}
