import { dropOldest } from './drop-oldest.ts';

const LIFETIME_MS = 10 * 60_000;

/** Things that guests still need, so many for each, until he hasn't looked at any for ten minutes. */
export class KeptForGuests<Thing> {
  readonly #mostOfEach: number;
  readonly #now: () => number;
  /** The latest look last. */
  readonly #guests = new Map<string, { readonly things: Map<string, Thing>; readonly expiresAt: number }>();

  constructor(mostOfEach: number, now: () => number) {
    this.#mostOfEach = mostOfEach;
    this.#now = now;
  }

  /** No look: the things get no older, and no younger. */
  all(guestId: string): ReadonlyMap<string, Thing> | null {
    const guest = this.#guests.get(guestId);
    return guest && guest.expiresAt > this.#now() ? guest.things : null;
  }

  /** A look: it keeps all things of this guest. */
  keep(guestId: string, name: string, thing: Thing): void {
    const now = this.#now();
    for (const [id, { expiresAt }] of this.#guests) {
      if (expiresAt > now) break;
      this.#guests.delete(id);
    }
    const things = this.#guests.get(guestId)?.things ?? new Map();
    things.delete(name);
    things.set(name, thing);
    dropOldest(things, this.#mostOfEach);
    this.#guests.delete(guestId);
    this.#guests.set(guestId, { things, expiresAt: now + LIFETIME_MS });
  }
}
