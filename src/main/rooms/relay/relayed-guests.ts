import type { RemoteGuestEntry } from '../../../bridges/remote-guest-entry.ts';
import type { GuestRoom } from '../guests/guest-room.ts';
import { answerRelayedCall, type RelayedReply } from './answer-relayed-call.ts';
import type { RelayedCall } from './relay-records.ts';

const INVITATION_MS = 60 * 60 * 1000;
const INVITATION_RENEWED_MS = 30 * 60 * 1000;

/** The guests of one session. */
export class RelayedGuests {
  readonly #room: GuestRoom;
  #invitation: { readonly token: string; readonly madeAt: number } | null = null;

  constructor(room: GuestRoom) {
    this.#room = room;
  }

  list(): readonly RemoteGuestEntry[] {
    return this.#room.guests();
  }

  revoke(singerId: string): void {
    this.#room.revokeGuest(singerId);
  }

  answer(call: RelayedCall): Promise<RelayedReply> {
    return answerRelayedCall(this.#room, call, () => this.#currentInvitation());
  }

  /** All of them are out at once. Fails when that can't be written down yet: then it has to be tried again. */
  close(): void {
    this.#room.close();
  }

  /** Guests never see it. */
  #currentInvitation(): string {
    const now = Date.now();
    if (this.#invitation === null || now - this.#invitation.madeAt >= INVITATION_RENEWED_MS) {
      this.#invitation = { token: this.#room.createInvitation(INVITATION_MS), madeAt: now };
    }
    return this.#invitation.token;
  }
}
