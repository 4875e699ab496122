import type { RemoteGuestEntry } from '../../../bridges/remote-guest-entry.ts';
import type {
  GuestAdmission,
  GuestCatalogPage,
  GuestOutcome,
  GuestSessionGrant,
  GuestSnapshot,
} from '../../../remote/guest-records.ts';

/**
 * The one place where guests change the show. Its rooms are told apart by their scope, '' for the one in the local network.
 * Nobody else needs it: a room works through its `GuestRoom`.
 */
export interface RemoteQueue {
  readonly admissions: GuestAdmissions;
  readonly commands: GuestCommands;
  readonly reading: GuestReading;
}

/** Who may take part. */
export interface GuestAdmissions {
  /** The scope of a new room that guests reach over the internet. */
  beginRelayScope(): string;
  createInvitation(ttlMs: number, scope: string): string;
  revokeInvitations(scope: string): void;
  listGuests(scope: string): readonly RemoteGuestEntry[];
  revokeGuest(singerId: unknown, scope: string): void;
  closeRoom(scope: string): void;
  admissionInfo(invitation: unknown, scope: string): GuestAdmission;
  join(
    invitation: unknown,
    joinId: unknown,
    resumeSecret: unknown,
    name: unknown,
    expectedRevision: unknown,
    scope: string,
  ): GuestSessionGrant;
  resume(resumeSecret: unknown, scope: string): GuestSessionGrant;
}

/** What guests do to the show. Each command works once, and whoever repeats it gets the first answer. */
export interface GuestCommands {
  outcome(session: unknown, commandId: unknown, scope: string): GuestOutcome | null;
  submit(session: unknown, command: unknown, scope: string): GuestOutcome;
  withdraw(session: unknown, command: unknown, scope: string): GuestOutcome;
  setAvailability(session: unknown, command: unknown, scope: string): GuestOutcome;
  submitMissing(session: unknown, command: unknown, scope: string): GuestOutcome;
  applaud(session: unknown, command: unknown, scope: string): Promise<GuestOutcome>;
  submitPhoto(session: unknown, command: unknown, scope: string): Promise<GuestOutcome>;
}

/** What guests see. */
export interface GuestReading {
  snapshot(session: unknown, scope: string): GuestSnapshot;
  catalog(session: unknown, offset: unknown, limit: unknown, query: unknown, scope: string): GuestCatalogPage;
  searchCatalog(
    session: unknown,
    offset: unknown,
    limit: unknown,
    query: unknown,
    scope: string,
  ): Promise<GuestCatalogPage>;
}
