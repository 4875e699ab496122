/*
 * Answers one call of a phone with a status and a body. The call's shape is checked first; then
 * `ask` picks the authority's method for the operation and hands on the fields, still of unknown
 * type. What that returns becomes the body of a 200, and what it throws becomes one of two fixed
 * replies.
 */
import { reportFault } from '../../../platform/faults.ts';
import type { GuestOperation } from '../../../remote/guest-operations.ts';
import { isWellFormedCall } from '../../../remote/guest-operations.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { guestDenied } from './guest-access.ts';
import { type GuestAuthority, JoinRevisionConflict } from './guest-authority.ts';

/** One question of a phone, whatever way it came. `payload` and `session` are unparsed. */
export interface GuestCall {
  readonly operation: GuestOperation;
  readonly payload: unknown;
  /** Null: the phone sent none. */
  readonly session: string | null;
}

export interface GuestReply {
  readonly status: 200 | 400 | 409;
  readonly body: unknown;
}

export const REFUSED: GuestReply = { status: 400, body: { error: 'Request could not be completed.' } };
const CONFLICT: GuestReply = { status: 409, body: { error: 'REVISION_CONFLICT' } };

/** Never fails: a phone learns that it was refused, and not why. */
export async function answerGuestCall(authority: GuestAuthority, call: GuestCall): Promise<GuestReply> {
  const { operation, payload, session } = call;
  if (!isWellFormedCall(operation, payload, session)) return REFUSED;
  try {
    // The `await` has to stay inside the `try`: without it a rejected promise would get past the
    // `catch` and fail the caller.
    return { status: 200, body: await ask(authority, operation, payload, session) };
  } catch (error) {
    // The same conflict from an operation other than `join` goes on to `REFUSED`.
    if (error instanceof JoinRevisionConflict && operation === 'join') return CONFLICT;
    // A `Refusal` is an expected no. Anything else is reported here, because the reply doesn't
    // tell of it.
    if (!(error instanceof Refusal)) reportFault(error);
    return REFUSED;
  }
}

type Payload = Readonly<Record<string, unknown>>;

function ask(authority: GuestAuthority, operation: GuestOperation, payload: Payload, session: string | null): unknown {
  const { command } = payload;
  switch (operation) {
    case 'admission':
      return authority.admissionInfo(payload.invitation);
    case 'join':
      return authority.join(
        payload.invitation,
        payload.joinId,
        payload.resumeSecret,
        payload.name,
        payload.expectedRevision,
      );
    case 'resume':
      return authority.resume(payload.resumeSecret);
    case 'snapshot':
      return authority.snapshot(session);
    case 'catalog':
      return askCatalog(authority, payload, session);
    case 'outcome':
      return authority.outcome(session, payload.commandId);
    case 'request':
      // `submit` runs only after the check has resolved. If the check rejects, nothing is
      // submitted and the phone is refused.
      return authority.ownFilesChecked(session, command).then(() => authority.submit(session, command));
    case 'withdraw':
      return authority.withdraw(session, command);
    case 'availability':
      return authority.setAvailability(session, command);
    case 'missing-request':
      return authority.submitMissing(session, command);
    case 'applause':
      return authority.applaud(session, command);
    case 'photo':
      return authority.submitPhoto(session, command);
  }
}

function askCatalog(authority: GuestAuthority, { offset, limit, query = '' }: Payload, session: string | null) {
  // The default stands in only for a missing query; null is refused here.
  if (typeof query !== 'string') throw guestDenied();
  // Nothing is trimmed yet, so a query of blanks alone takes the way of the search.
  return query === ''
    ? authority.catalog(session, offset, limit, query)
    : authority.searchCatalog(session, offset, limit, query);
}
