import type {
  GuestAdmission,
  GuestCatalogPage,
  GuestOutcome,
  GuestSessionGrant,
  GuestSnapshot,
} from '../../../remote/guest-records.ts';

/**
 * All that guests can do in one room. What they send comes unparsed. Whoever may not, or sends nonsense, gets an exception,
 * and never reads what it says.
 */
export interface GuestAuthority {
  admissionInfo(invitation: unknown): GuestAdmission;
  /** Throws `JoinRevisionConflict` when the show changed since the admission. */
  join(
    invitation: unknown,
    joinId: unknown,
    resumeSecret: unknown,
    name: unknown,
    expectedRevision: unknown,
  ): GuestSessionGrant;
  resume(resumeSecret: unknown): GuestSessionGrant;
  snapshot(session: unknown): GuestSnapshot;
  /** The songs of the library. */
  catalog(session: unknown, offset: unknown, limit: unknown, query: unknown): GuestCatalogPage;
  /** With what the other sources have. */
  searchCatalog(session: unknown, offset: unknown, limit: unknown, query: unknown): Promise<GuestCatalogPage>;
  /** Null: the room knows no such command of this guest. */
  outcome(session: unknown, commandId: unknown): GuestOutcome | null;
  /** Before `submit`: resolves when it is known whether the host has the song as a file of his own, or after a moment. */
  ownFilesChecked(session: unknown, command: unknown): Promise<void>;
  submit(session: unknown, command: unknown): GuestOutcome;
  withdraw(session: unknown, command: unknown): GuestOutcome;
  setAvailability(session: unknown, command: unknown): GuestOutcome;
  submitMissing(session: unknown, command: unknown): GuestOutcome;
  applaud(session: unknown, command: unknown): Promise<GuestOutcome>;
  submitPhoto(session: unknown, command: unknown): Promise<GuestOutcome>;
}

export class JoinRevisionConflict extends Error {
  constructor() {
    super('The show changed before registration.');
    this.name = 'JoinRevisionConflict';
  }
}
