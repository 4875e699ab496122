/*
 * Lets guests into a room and recognizes them afterwards. The host's side creates an invitation; a
 * phone joins with it and a resume secret, which adds a singer to the show and a guest to the
 * register, and gets a session. Later `resume` gives a new session for the resume secret alone,
 * and `authenticate` finds the guest of a session. The register gets digests of these secrets, not
 * the secrets. Guests count only while the register knows them in the room and the show still has
 * their singer.
 */
import { randomUUID } from 'node:crypto';
import type { RemoteGuestEntry } from '../../../bridges/remote-guest-entry.ts';
import { isWholeNumber } from '../../../domain/show/field-checks.ts';
import { singerInShow } from '../../../domain/show/singer-availability.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import { digestOf, newSecret } from '../../../machine/secrets.ts';
import { isSecret, isWireId } from '../../../remote/credentials.ts';
import type { GuestAdmission, GuestSessionGrant } from '../../../remote/guest-records.ts';
import { isSingerName } from '../../../remote/guest-text.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { type AuthenticatedGuest, guestDenied } from './guest-access.ts';
import { JoinRevisionConflict } from './guest-authority.ts';
import type { GuestRegister, RegisteredGuest, RoomNow } from './guest-register.ts';
import { type GuestShow, withoutChange } from './guest-show.ts';

const MAX_ROOM_GUESTS = 200;
const ROOM_IS_FULL = 'The room is full, and a guest was refused. Remove Access in Dada Rorav frees places.';
const SECOND = 1_000;
const HOUR = 3_600 * SECOND;
const SESSION_LIFETIME = 8 * HOUR;
/** From the join: resuming gives no longer time. */
const GUEST_LIFETIME = 24 * HOUR;

/** Who may take part in which room. */
export class GuestAdmissions {
  readonly #show: GuestShow;
  readonly #register: GuestRegister;
  #areOldRelaysClosed = false;
  /** Those of which the host has heard. */
  readonly #fullRooms = new Set<string>();

  constructor(show: GuestShow, register: GuestRegister) {
    this.#show = show;
    this.#register = register;
  }

  /** The scope of a new room on the internet. Guests of an earlier run don't get into any. */
  beginRelayScope(): string {
    const state = this.#show.read();
    if (!this.#areOldRelaysClosed) {
      this.#show.transaction(() => {
        for (const scope of this.#register.relayScopes(state.showId)) this.#register.revokeRoom(roomOf(state, scope));
      });
      // Set only after the transaction: if that throws, the next new room tries again.
      this.#areOldRelaysClosed = true;
    }
    return `relay-${randomUUID()}`;
  }

  /** Ends the earlier ones of the room. */
  createInvitation(ttlMs: number, scope: string): string {
    if (!Number.isInteger(ttlMs) || ttlMs < SECOND || ttlMs > HOUR) throw new Refusal('Invalid invitation lifetime.');
    const room = roomOf(this.#show.read(), scope);
    const invitation = newSecret();
    // Ending the old invitations and storing the new one belong together, so that the room has one
    // valid invitation afterwards.
    this.#show.transaction(() => {
      this.#register.revokeInvitations(room);
      this.#register.invite(digestOf(invitation), room, room.now + ttlMs);
    });
    // The caller gets the only readable copy. The register has just the digest, so a lost
    // invitation can't be read again.
    return invitation;
  }

  revokeInvitations(scope: string): void {
    this.#register.revokeInvitations(roomOf(this.#show.read(), scope));
  }

  listGuests(scope: string): readonly RemoteGuestEntry[] {
    const guests = this.#guests(this.#show.read(), scope);
    // A full room of 200 is still listed. `join` stops at that number, so 201 means that something
    // else went wrong.
    if (guests.length > MAX_ROOM_GUESTS) throw new Refusal('Remote guest list needs recovery.');
    return guests;
  }

  revokeGuest(singerId: unknown, scope: string): void {
    if (!isWireId(singerId)) throw new Refusal('Invalid singer ID.');
    this.#register.revokeGuest(singerId, roomOf(this.#show.read(), scope));
  }

  /** Takes back all that let anybody into the room. */
  closeRoom(scope: string): void {
    const room = roomOf(this.#show.readToClose(), scope);
    this.#show.transaction(() => this.#register.revokeRoom(room));
  }

  admissionInfo(invitation: unknown, scope: string): GuestAdmission {
    const state = this.#show.read();
    this.#checkInvitation(invitation, roomOf(state, scope));
    // `join` takes such a revision as `expectedRevision` and refuses when the show has moved on
    // since.
    const { showId, hostEpoch, revision } = state;
    return { showId, hostEpoch, revision };
  }

  /** Each join makes a new singer; a phone that lost the answer gets in again with what it sent. */
  join(
    invitation: unknown,
    joinId: unknown,
    resumeSecret: unknown,
    givenName: unknown,
    expectedRevision: unknown,
    scope: string,
  ): GuestSessionGrant {
    // The trimmed name is stored and also compared on a repeat, so ' Ida ' and 'Ida' are the same
    // join.
    const name = typeof givenName === 'string' ? givenName.trim() : null;
    if (!isWireId(joinId) || !isSecret(resumeSecret) || !isSingerName(name) || !isWholeNumber(expectedRevision)) {
      throw guestDenied();
    }
    const resumeHash = digestOf(resumeSecret);
    // The state is read inside the change, so the checks of repeat and limit and the new singer go
    // by the same show.
    return this.#show.change(() => {
      const state = this.#show.read();
      const room = roomOf(state, scope);
      // This comes before the invitation and the limit are checked: a repeated join gets in even
      // if the invitation has ended or the room has filled up since.
      if (this.#register.hasUsed(joinId, resumeHash)) {
        const known = this.#guestWithSecret(resumeHash, state, scope);
        // All three have to match. A used join ID with another name or revision is denied, not
        // treated as a new guest.
        const isSame = known.joinId === joinId && known.name === name && known.revision === expectedRevision;
        if (!isSame) throw guestDenied();
        return withoutChange(this.#letIn(known));
      }
      this.#checkInvitation(invitation, room);
      if (this.#guests(state, scope).length >= MAX_ROOM_GUESTS) {
        // The host hears of a full room once. With 200 guests, the next two are both refused but
        // give one message; the scope is cleared when a later join finds a place.
        if (!this.#fullRooms.has(scope)) this.#show.tellHost(ROOM_IS_FULL);
        this.#fullRooms.add(scope);
        throw new Refusal('Guest limit reached.');
      }
      this.#fullRooms.delete(scope);
      const id = randomUUID();
      const singerId = randomUUID();
      const change = this.#show.apply(
        [
          {
            commandId: `remote-join-${id}`,
            expectedRevision,
            actor: REGISTRATION,
            command: { type: 'addSinger', singer: { id: singerId, name } },
          },
        ],
        null,
      );
      const { answer } = change;
      // Thrown before `add`, so the register gets no guest whose singer the show has refused.
      if (!answer.ok) throw answer.code === 'REVISION_CONFLICT' ? new JoinRevisionConflict() : new Refusal(answer.code);
      const guest = { id, singerId, showId: state.showId, joinId, name, revision: expectedRevision };
      this.#register.add({ ...guest, resumeHash, expires: room.now + GUEST_LIFETIME }, scope);
      // The session comes last because it belongs to a guest ID that the register has to know
      // first.
      return { ...change, answer: this.#letIn(guest) };
    });
  }

  resume(resumeSecret: unknown, scope: string): GuestSessionGrant {
    if (!isSecret(resumeSecret)) throw guestDenied();
    const guest = this.#guestWithSecret(digestOf(resumeSecret), this.#show.read(), scope);
    return this.#letIn(guest);
  }

  authenticate(session: unknown, scope: string): AuthenticatedGuest {
    if (!isSecret(session)) throw guestDenied();
    const state = this.#show.read();
    // Both the show and the register are asked on each call, so a session ends in effect as soon
    // as the singer is gone from the show.
    return present(state, this.#register.guestInSession(digestOf(session), roomOf(state, scope)));
  }

  #checkInvitation(invitation: unknown, room: RoomNow): void {
    if (!isSecret(invitation) || !this.#register.isInvited(digestOf(invitation), room)) throw guestDenied();
  }

  #guests(state: ShowState, scope: string): readonly RemoteGuestEntry[] {
    // Singers no longer in the show take no place: of 200 registered guests with five such, 195
    // count.
    return this.#register.guests(roomOf(state, scope)).filter(({ singerId }) => singerInShow(state, singerId));
  }

  #guestWithSecret(resumeHash: string, state: ShowState, scope: string): RegisteredGuest {
    return present(state, this.#register.guestWithSecret(resumeHash, roomOf(state, scope)));
  }

  #letIn({ id, singerId }: AuthenticatedGuest): GuestSessionGrant {
    const session = newSecret();
    // Adds a session and leaves the guest's earlier ones as they are.
    this.#register.addSession(digestOf(session), id, Date.now() + SESSION_LIFETIME);
    return { session, singerId };
  }
}

const REGISTRATION = { role: 'host', id: 'remote-registration' } as const;

function roomOf({ showId }: ShowState, scope: string): RoomNow {
  return { showId, scope, now: Date.now() };
}

/** Whom the host has removed from the show is out. */
function present<Guest extends AuthenticatedGuest>(state: ShowState, guest: Guest | null): Guest {
  // An unknown guest and one whose singer is gone get the same denial.
  if (guest === null || !singerInShow(state, guest.singerId)) throw guestDenied();
  return guest;
}
