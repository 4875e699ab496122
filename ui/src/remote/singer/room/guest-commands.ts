import type { GuestOutcome, GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import { isRecord } from '../../../../../src/shared/record.ts';
import type { CommandOperation } from './guest-transport.ts';

interface CommandTexts {
  readonly done: string;
  /** Begins the sentence that says what became uncertain. */
  readonly subject: string;
}

export const COMMAND_TEXTS: Readonly<Record<CommandOperation, CommandTexts>> = {
  request: { done: 'Request received.', subject: 'The request' },
  withdraw: { done: 'Request withdrawn.', subject: 'Withdrawal' },
  availability: { done: 'Availability updated.', subject: 'Availability' },
  applause: { done: 'Applause sent.', subject: 'The request' },
  photo: { done: 'Photo sent to the host.', subject: 'The request' },
  'missing-request': { done: 'Missing-song request sent to the host.', subject: 'The request' },
};

/** What a guest wants, before it has an id. */
export interface GuestWish {
  readonly operation: CommandOperation;
  readonly content: Readonly<Record<string, unknown>>;
  /** The key of the song that is asked for; null: it's no request. */
  readonly song: string | null;
}

/** Sent again only as it is: by its id the room knows whether it was done already. */
export interface PendingCommand {
  readonly wish: GuestWish;
  readonly command: Readonly<Record<string, unknown>> & { readonly commandId: string };
}

export function commandFor(wish: GuestWish, snapshot: GuestSnapshot, commandId: string): PendingCommand {
  const { showId, hostEpoch, revision } = snapshot;
  // A song that the library lacks changes nothing in the show, whatever state that is in.
  const moment = wish.operation === 'missing-request' ? {} : { showId, hostEpoch, expectedRevision: revision };
  return { wish, command: { commandId, ...moment, ...wish.content } };
}

export function isCommandOutcome(value: unknown): value is GuestOutcome {
  if (!isRecord(value) || !Number.isSafeInteger(value.revision) || Number(value.revision) < 0) return false;
  const { ok, code, message } = value;
  return ok === true || (ok === false && typeof code === 'string' && code !== '' && typeof message === 'string');
}

/** Refused only because the show had moved on: the same wish can still be granted. */
export function cameTooLate(outcome: GuestOutcome): boolean {
  return !outcome.ok && (outcome.code === 'REVISION_CONFLICT' || outcome.code === 'STALE_SHOW');
}
