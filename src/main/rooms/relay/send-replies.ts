/*
 * Splits the replies into parts that fit one request and sends them in order: a part leaves once
 * the one before was taken or refused. A failure worth a retry is tried again after a pause. An
 * aborted session or any other failure ends the whole sending, and the parts behind it stay
 * unsent.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { jsonBytes, type RelayedReply } from './answer-relayed-call.ts';
import { RelayFailure } from './relay-requests.ts';
import type { RoomOnRelay } from './room-on-relay.ts';

const REPLY_MS = 10_000;
const MOST_ATTEMPTS = 3;
const RETRY_PAUSE_MS = 250;
/** 2 MiB, less what stands around the replies. */
const MOST_BYTES = 2_097_152 - 256;

/** Hears how it goes. */
export interface SendingReplies {
  sent(): void;
  retrying(): void;
  /** The relay doesn't want some of them. */
  refused(): void;
}

/** Fails with the first replies that the relay doesn't get. What it no longer wants isn't missed. */
export async function sendReplies(
  room: RoomOnRelay,
  replies: readonly RelayedReply[],
  session: AbortSignal,
  { sent, retrying, refused }: SendingReplies,
): Promise<void> {
  for (const responses of inParts(replies)) {
    for (let attempt = 1; ; attempt += 1) {
      try {
        const answer = await room.ask('reply', { responses }, REPLY_MS, session);
        // Thrown inside the `try`, so an odd answer passes through the same checks below as a
        // failed request.
        if (!isRecord(answer) || !hasExactKeys(answer, ['ok']) || answer.ok !== true) throw new RelayFailure(false, 0);
        sent();
        break;
      } catch (error) {
        if (session.aborted || !(error instanceof RelayFailure)) throw error;
        if (error.code === 409) {
          refused();
          break;
        }
        // Attempts 1 and 2 may be followed by a pause; the third failure is thrown, so a part
        // waits twice at most.
        if (!error.retryable || attempt === MOST_ATTEMPTS) throw error;
        retrying();
        await wait(RETRY_PAUSE_MS, null, { signal: session });
      }
    }
  }
}

function* inParts(replies: readonly RelayedReply[]): Generator<readonly RelayedReply[]> {
  let part: RelayedReply[] = [];
  let bytes = 0;
  for (const reply of replies) {
    // The 1 is for the comma between replies. A reply above the limit still goes out, alone,
    // because an empty part isn't closed.
    const more = jsonBytes(reply) + 1;
    if (part.length > 0 && bytes + more > MOST_BYTES) {
      yield part;
      [part, bytes] = [[], 0];
    }
    part.push(reply);
    bytes += more;
  }
  if (part.length > 0) yield part;
}
