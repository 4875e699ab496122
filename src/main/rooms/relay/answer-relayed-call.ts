import { isSecret } from '../../../remote/credentials.ts';
import { GUEST_OPERATIONS, isGuestOperation } from '../../../remote/guest-operations.ts';
import { hasOnlyKeys, isRecord } from '../../../shared/record.ts';
import { answerGuestCall, type GuestReply, REFUSED } from '../guests/answer-guest-call.ts';
import type { GuestAuthority } from '../guests/guest-authority.ts';
import type { RelayedCall } from './relay-records.ts';

/** Of the body, as JSON text in bytes. */
const LARGEST_REPLY = 2 * 1024 * 1024 - 1024;

export interface RelayedReply extends GuestReply {
  readonly requestId: string;
}

/**
 * Never fails. Whoever comes through the relay needs no invitation: he has the room's code, and `invitation` gives the one
 * that the room keeps for them all.
 */
export async function answerRelayedCall(
  guests: GuestAuthority,
  call: RelayedCall,
  invitation: () => string,
): Promise<RelayedReply> {
  const reply = await answer(guests, call, invitation).catch(() => REFUSED);
  const { status, body } = jsonBytes(reply.body) > LARGEST_REPLY ? REFUSED : reply;
  return { requestId: call.requestId, status, body };
}

async function answer(guests: GuestAuthority, call: RelayedCall, invitation: () => string): Promise<GuestReply> {
  const { operation, payload, session = null } = call;
  if (!hasOnlyKeys(call, ['requestId', 'operation', 'payload', 'session'])) return REFUSED;
  if (!isGuestOperation(operation) || !isRecord(payload) || Object.hasOwn(payload, 'invitation')) return REFUSED;
  const { keys, mostBytes }: { readonly keys: readonly string[]; readonly mostBytes: number } =
    GUEST_OPERATIONS[operation];
  if (jsonBytes(payload) > mostBytes || (session !== null && !isSecret(session))) return REFUSED;
  const isInvited = keys.includes('invitation');
  return answerGuestCall(guests, {
    operation,
    payload: isInvited ? { ...payload, invitation: invitation() } : payload,
    session,
  });
}

export function jsonBytes(value: unknown): number {
  return Buffer.byteLength(JSON.stringify(value));
}
