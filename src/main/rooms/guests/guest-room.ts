import type { RemoteGuestEntry } from '../../../bridges/remote-guest-entry.ts';
import { reportFault } from '../../../platform/faults.ts';
import type { GuestSessionGrant } from '../../../remote/guest-records.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { GuestAuthority } from './guest-authority.ts';
import type { RemoteQueue } from './remote-queue.ts';

/** The room of the local network. It begins without guests: those of the one before are out. */
export function openLanGuestRoom(queue: RemoteQueue, guestsChanged: () => void): GuestRoom {
  queue.admissions.closeRoom('');
  return new GuestRoom(queue, '', guestsChanged);
}

export function openRelayGuestRoom(queue: RemoteQueue, guestsChanged: () => void): GuestRoom {
  return new GuestRoom(queue, queue.admissions.beginRelayScope(), guestsChanged);
}

/**
 * One room, from its opening to its end: what its guests can do, and what the host can do with them. Nobody gets in before
 * there is an invitation. Songs that guests miss reach the host without the room's help.
 */
export class GuestRoom implements GuestAuthority {
  readonly #queue: RemoteQueue;
  readonly #scope: string;
  readonly #guestsChanged: () => void;
  #isOpen = true;
  #isRevoked = false;

  /** `guestsChanged`: called after `guests()` changed. */
  constructor(queue: RemoteQueue, scope: string, guestsChanged: () => void) {
    this.#queue = queue;
    this.#scope = scope;
    this.#guestsChanged = guestsChanged;
  }

  /** Those who are in, at most 200; nobody once the room has ended. */
  guests(): readonly RemoteGuestEntry[] {
    return this.#isOpen ? this.#queue.admissions.listGuests(this.#scope) : [];
  }

  /** Any number of guests can join with it, until it ends or the next one is made. From 1 second to 1 hour. */
  createInvitation(ttlMs: number): string {
    return this.#open().admissions.createInvitation(ttlMs, this.#scope);
  }

  revokeInvitations(): void {
    this.#open().admissions.revokeInvitations(this.#scope);
  }

  /** `singerId`: unparsed. */
  revokeGuest(singerId: unknown): void {
    this.#open().admissions.revokeGuest(singerId, this.#scope);
    this.#tellOfGuests();
  }

  /** From now on every guest is refused. It can't fail, and is the first thing to do when anything else has. */
  cutOff(): void {
    this.#isOpen = false;
  }

  /** Cuts the room off and takes back all that let guests in. When that fails, it can be tried again. */
  close(): void {
    this.cutOff();
    if (this.#isRevoked) return;
    this.#queue.admissions.closeRoom(this.#scope);
    this.#isRevoked = true;
  }

  admissionInfo(invitation: unknown) {
    return this.#open().admissions.admissionInfo(invitation, this.#scope);
  }

  join(
    invitation: unknown,
    joinId: unknown,
    resumeSecret: unknown,
    name: unknown,
    expectedRevision: unknown,
  ): GuestSessionGrant {
    const { admissions } = this.#open();
    const grant = admissions.join(invitation, joinId, resumeSecret, name, expectedRevision, this.#scope);
    this.#tellOfGuests();
    return grant;
  }

  resume(resumeSecret: unknown) {
    return this.#open().admissions.resume(resumeSecret, this.#scope);
  }

  snapshot(session: unknown) {
    return this.#open().snapshots.snapshot(session, this.#scope);
  }

  catalog(session: unknown, offset: unknown, limit: unknown, query: unknown) {
    return this.#open().catalog.catalog(session, offset, limit, query, this.#scope);
  }

  async searchCatalog(session: unknown, offset: unknown, limit: unknown, query: unknown) {
    return this.#stillOpen(this.#open().catalog.searchCatalog(session, offset, limit, query, this.#scope));
  }

  outcome(session: unknown, commandId: unknown) {
    return this.#open().commands.outcome(session, commandId, this.#scope);
  }

  async ownFilesChecked(session: unknown, command: unknown) {
    await this.#open().commands.ownFilesChecked(session, command, this.#scope);
  }

  submit(session: unknown, command: unknown) {
    return this.#open().commands.submit(session, command, this.#scope);
  }

  withdraw(session: unknown, command: unknown) {
    return this.#open().commands.withdraw(session, command, this.#scope);
  }

  setAvailability(session: unknown, command: unknown) {
    return this.#open().commands.setAvailability(session, command, this.#scope);
  }

  submitMissing(session: unknown, command: unknown) {
    return this.#open().commands.submitMissing(session, command, this.#scope);
  }

  async applaud(session: unknown, command: unknown) {
    return this.#stillOpen(this.#open().commands.applaud(session, command, this.#scope));
  }

  async submitPhoto(session: unknown, command: unknown) {
    return this.#stillOpen(this.#open().commands.submitPhoto(session, command, this.#scope));
  }

  /** Who has joined has joined, whatever becomes of the news. */
  #tellOfGuests(): void {
    try {
      this.#guestsChanged();
    } catch (error) {
      reportFault(error);
    }
  }

  #open(): RemoteQueue {
    if (!this.#isOpen) throw new Refusal('Remote room is closed.');
    return this.#queue;
  }

  async #stillOpen<Answer>(answer: Promise<Answer>): Promise<Answer> {
    const given = await answer;
    this.#open();
    return given;
  }
}
