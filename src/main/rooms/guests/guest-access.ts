import type { Settings } from '../../../domain/settings/settings.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import { Refusal } from '../../../shared/refusal.ts';

export interface AuthenticatedGuest {
  readonly id: string;
  readonly singerId: string;
  readonly showId: string;
}

/**
 * How everything that guests read gets at the guest and at the show. Ask for both anew after every wait: access may have
 * been taken away, and the show may have changed.
 */
export interface GuestAccess {
  /** `scope`: the room, '' for the one in the local network. Throws `guestDenied()`. */
  authenticate(session: unknown, scope: string): AuthenticatedGuest;
  /** The last committed show. */
  state(): ShowState;
  settings(): Settings;
  now(): number;
}

/** The one answer to everybody who has no access or sends what no phone of ours would. */
export function guestDenied(): Refusal {
  return new Refusal('Guest access denied.');
}
