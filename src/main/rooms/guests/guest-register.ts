/*
 * Reads and writes the tables of invitations, guests and sessions, and holds no guest in memory.
 * The caller brings a digest, which is looked up together with show, scope and time in one query,
 * so unknown, revoked and expired all look the same to him. Scopes of named rooms lie in side
 * tables, and a lacking row there is read as the empty scope. A session counts only while its
 * guest does too, and only for the register instance that added it.
 */
import { randomUUID } from 'node:crypto';
import type { DatabaseSync, SQLOutputValue, SQLTagStore } from 'node:sqlite';
import type { RemoteGuestEntry } from '../../../bridges/remote-guest-entry.ts';
import { numberOf, textOf } from '../../store/row-values.ts';
import type { AuthenticatedGuest } from './guest-access.ts';

/** A guest with what his phone said when it joined. */
export interface RegisteredGuest extends AuthenticatedGuest {
  readonly joinId: string;
  readonly name: string;
  readonly revision: number;
}

export interface NewGuest extends RegisteredGuest {
  readonly resumeHash: string;
  /**
   * Ends the guest himself, not a session: it is stored as `resume_expires`, which
   * `guestInSession` checks as well.
   */
  readonly expires: number;
}

/** One room of one show at this moment. */
export interface RoomNow {
  readonly showId: string;
  readonly scope: string;
  /**
   * Compared strictly with each expiry, in the same unit: a row that expires at 5000 counts at
   * 4999 and no longer at 5000.
   */
  readonly now: number;
}

/**
 * Invitations, guests and sessions, as the show's database keeps them: of a secret only its digest, and nothing is ever
 * deleted. A row without a scope of its own belongs to the room of the local network.
 */
export class GuestRegister {
  readonly #sql: SQLTagStore;
  /** After a restart every phone has to resume. */
  readonly #runId = randomUUID();

  constructor(db: DatabaseSync) {
    this.#sql = db.createTagStore();
  }

  invite(tokenHash: string, { showId, scope }: RoomNow, expires: number): void {
    this.#sql
      .run`INSERT INTO remote_invitations (token_hash, show_id, expires) VALUES (${tokenHash}, ${showId}, ${expires})`;
    // The empty scope gets no row of its own; the lookups turn the lacking row back into '' with
    // coalesce.
    if (scope === '') return;
    this.#sql.run`INSERT INTO remote_invitation_scopes (token_hash, scope_id) VALUES (${tokenHash}, ${scope})`;
  }

  /**
   * Nothing marks an invitation as used, so it lets in one guest after another until it is revoked
   * or expires.
   */
  isInvited(tokenHash: string, { showId, scope, now }: RoomNow): boolean {
    // The LEFT JOIN keeps invitations without a scope row; an inner join would lose all those of
    // the local network.
    const invitation = this.#sql.get`SELECT 1
      FROM remote_invitations LEFT JOIN remote_invitation_scopes USING (token_hash)
      WHERE token_hash = ${tokenHash} AND revoked = 0 AND expires > ${now}
        AND show_id = ${showId} AND coalesce(scope_id, '') = ${scope}`;
    return invitation !== undefined;
  }

  revokeInvitations({ showId, scope }: RoomNow): void {
    // The time isn't looked at, so expired invitations are marked too.
    this.#sql.run`UPDATE remote_invitations SET revoked = 1
      WHERE revoked = 0 AND show_id = ${showId} AND ${scope} = coalesce((
        SELECT scope_id FROM remote_invitation_scopes AS named WHERE named.token_hash = remote_invitations.token_hash
      ), '')`;
  }

  add({ id, singerId, showId, resumeHash, expires, joinId, name, revision }: NewGuest, scope: string): void {
    this.#sql.run`INSERT INTO remote_guests
        (id, singer_id, show_id, resume_hash, resume_expires, join_id, join_name, join_revision)
      VALUES (${id}, ${singerId}, ${showId}, ${resumeHash}, ${expires}, ${joinId}, ${name}, ${revision})`;
    if (scope !== '') this.#sql.run`INSERT INTO remote_guest_scopes (guest_id, scope_id) VALUES (${id}, ${scope})`;
  }

  /** In whatever room or show, and also when it no longer counts: both can be used only once. */
  hasUsed(joinId: string, resumeHash: string): boolean {
    const guest = this.#sql.get`SELECT 1 FROM remote_guests WHERE join_id = ${joinId} OR resume_hash = ${resumeHash}`;
    return guest !== undefined;
  }

  /**
   * Besides the identity it gives back join id, name and revision as stored, so that a repeated
   * join can be compared with the first.
   */
  guestWithSecret(resumeHash: string, { showId, scope, now }: RoomNow): RegisteredGuest | null {
    const row = this.#sql.get`SELECT id, singer_id, show_id, join_id, join_name, join_revision
      FROM remote_guests LEFT JOIN remote_guest_scopes ON guest_id = id
      WHERE resume_hash = ${resumeHash} AND revoked = 0 AND resume_expires > ${now}
        AND show_id = ${showId} AND coalesce(scope_id, '') = ${scope}`;
    if (row === undefined) return null;
    return {
      ...guestOf(row),
      joinId: textOf(row.join_id),
      name: textOf(row.join_name),
      revision: numberOf(row.join_revision),
    };
  }

  /** In the order in which they joined. */
  guests({ showId, scope, now }: RoomNow): readonly RemoteGuestEntry[] {
    // Without deletions the rowid grows with each insert, which is why it can stand for the order
    // of joining.
    const rows = this.#sql.all`SELECT singer_id, join_name
      FROM remote_guests LEFT JOIN remote_guest_scopes ON guest_id = id
      WHERE show_id = ${showId} AND revoked = 0 AND resume_expires > ${now} AND coalesce(scope_id, '') = ${scope}
      ORDER BY remote_guests.rowid`;
    return rows.map((row) => ({ singerId: textOf(row.singer_id), name: textOf(row.join_name) }));
  }

  /**
   * Goes by singer, not by guest id. His sessions keep their own flag, yet stop counting at once,
   * because `guestInSession` also asks for an unrevoked guest.
   */
  revokeGuest(singerId: string, { showId, scope }: RoomNow): void {
    this.#sql.run`UPDATE remote_guests SET revoked = 1
      WHERE singer_id = ${singerId} AND show_id = ${showId}
        AND ${scope} = coalesce((SELECT scope_id FROM remote_guest_scopes WHERE guest_id = id), '')`;
  }

  /**
   * The run id ties the session to this instance: after a restart its row is still there, but the
   * same token finds nothing.
   */
  addSession(tokenHash: string, guestId: string, expires: number): void {
    this.#sql.run`INSERT INTO remote_sessions (token_hash, guest_id, run_id, expires)
      VALUES (${tokenHash}, ${guestId}, ${this.#runId}, ${expires})`;
  }

  guestInSession(tokenHash: string, { showId, scope, now }: RoomNow): AuthenticatedGuest | null {
    // Both expiries have to lie ahead: with a session until 9000 and a guest until 5000, access
    // ends at 5000.
    const row = this.#sql.get`SELECT id, singer_id, show_id
      FROM remote_sessions AS session JOIN remote_guests AS guest ON id = session.guest_id
        LEFT JOIN remote_guest_scopes AS named ON named.guest_id = id
      WHERE token_hash = ${tokenHash} AND run_id = ${this.#runId} AND expires > ${now} AND session.revoked = 0
        AND guest.revoked = 0 AND resume_expires > ${now} AND show_id = ${showId} AND coalesce(scope_id, '') = ${scope}`;
    return row === undefined ? null : guestOf(row);
  }

  /** Takes back all that let anybody into a room. */
  revokeRoom(room: RoomNow): void {
    const { showId, scope } = room;
    this.revokeInvitations(room);
    // Guests are picked whatever their own flag says, so sessions of somebody already put out are
    // marked too. Calling again after a failure changes only rows that are still at 0.
    this.#sql.run`UPDATE remote_sessions SET revoked = 1
      WHERE revoked = 0 AND guest_id IN (
        SELECT id FROM remote_guests LEFT JOIN remote_guest_scopes ON guest_id = id
        WHERE show_id = ${showId} AND coalesce(scope_id, '') = ${scope}
      )`;
    this.#sql.run`UPDATE remote_guests SET revoked = 1
      WHERE revoked = 0 AND show_id = ${showId}
        AND ${scope} = coalesce((SELECT scope_id FROM remote_guest_scopes WHERE guest_id = id), '')`;
  }

  /** The rooms other than the local network's that somebody could still get into. */
  relayScopes(showId: string): readonly string[] {
    // The inner joins leave out the local network, which has no scope rows. UNION drops
    // duplicates: a room with one invitation and three guests comes up once.
    const rows = this.#sql.all`
      SELECT scope_id FROM remote_invitation_scopes JOIN remote_invitations USING (token_hash)
        WHERE show_id = ${showId} AND revoked = 0
      UNION SELECT scope_id FROM remote_guest_scopes JOIN remote_guests ON id = guest_id
        WHERE show_id = ${showId} AND revoked = 0`;
    return rows.map((row) => textOf(row.scope_id));
  }
}

/**
 * Needs a row whose query selected `id`, `singer_id` and `show_id` under just these names.
 */
function guestOf(row: Readonly<Record<string, SQLOutputValue>>): AuthenticatedGuest {
  return { id: textOf(row.id), singerId: textOf(row.singer_id), showId: textOf(row.show_id) };
}
