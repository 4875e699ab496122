import type { GuestOperation } from '../../../../../src/remote/guest-operations.ts';
import type {
  GuestAdmission,
  GuestCatalogPage,
  GuestOutcome,
  GuestSessionGrant,
  GuestSnapshot,
} from '../../../../../src/remote/guest-records.ts';

type AskingOperation = 'admission' | 'join' | 'resume' | 'snapshot' | 'catalog' | 'outcome';
export type CommandOperation = Exclude<GuestOperation, AskingOperation>;

export interface GuestReplies extends Readonly<Record<CommandOperation, GuestOutcome>> {
  readonly admission: GuestAdmission;
  readonly join: GuestSessionGrant;
  readonly resume: GuestSessionGrant;
  readonly snapshot: GuestSnapshot;
  readonly catalog: GuestCatalogPage;
  /** Null: the room knows no command of that id. */
  readonly outcome: GuestOutcome | null;
}

/** Asks the room something, whatever way leads there. Any failure may also mean that only the answer was lost. */
export type GuestTransport = <Operation extends GuestOperation>(
  operation: Operation,
  body: Readonly<Record<string, unknown>>,
  session?: string,
) => Promise<GuestReplies[Operation]>;

/** The room refused to let a guest in because the show changed after it was asked for admission. */
export class GuestJoinConflict extends Error {
  override readonly name = 'GuestJoinConflict';
}

/** The room answered, and refused. Where the phone only proves itself, its access or its invitation has ended. */
export class GuestRefused extends Error {
  override readonly name = 'GuestRefused';
}

/** Why there is no answer. */
export function failureOf({ status }: Response): Error {
  return status === 400 ? new GuestRefused() : new Error(`The answer had the status ${status}.`);
}

export const REQUEST_DEADLINE_MS = 20_000;
