/*
 * Decides who may open a room under a code, and finds rooms for the other routes. What must
 * outlast a crash is in the ledger; waiting calls and the shared screen are kept in memory, by
 * generation. Opening again gives a new generation, so traffic of an earlier opening cannot mix
 * with the new one.
 */
import { randomUUID } from 'node:crypto';
import { Refused } from '../service/exchange.ts';
import { GuestCalls } from './guest-calls.ts';
import type { Ledger, Room } from './ledger.ts';
import type { SharedScreen } from './shared-screen.ts';

const LEASE_MS = 24 * 60 * 60 * 1000;

/** Belongs to one opening of a room, and is gone after a crash. */
interface Traffic {
  readonly calls: GuestCalls;
  screen: SharedScreen | null;
}

export class Rooms {
  readonly #ledger: Ledger;
  readonly #traffic = new Map<string, Traffic>();

  constructor(ledger: Ledger) {
    this.#ledger = ledger;
  }

  /**
   * Worked out anew each time, so a lease runs out without any timer.
   */
  get open(): readonly Room[] {
    return this.#ledger.rooms.filter((room) => !room.hasEnded && room.expiresAt > Date.now());
  }

  openRoom(asked: Pick<Room, 'slug' | 'openId' | 'computer' | 'discoverable' | 'address'>): Room {
    const { slug, openId, computer } = asked;
    // A host that lost the answer asks again with the same openId and gets the same room, or 410
    // if that has ended. This comes first, since the steps below would end the room and open
    // another.
    const known = this.#ledger.rooms.find((room) => room.openId === openId && room.computer === computer);
    if (known) return this.opening(known.roomId, known.generation);
    if (this.open.some((room) => room.slug === slug && room.computer !== computer)) {
      throw new Refused(409, 'The code is in use.');
    }
    // A computer has one room: what it had before a crash ends here.
    for (const room of this.open) if (room.computer === computer) this.end(room);
    // Ended rooms count here too: the same computer with the same code keeps its roomId, and only
    // the generation changes.
    const earlier = this.#ledger.rooms.find((room) => room.slug === slug && room.computer === computer);
    const room: Room = {
      ...asked,
      roomId: earlier?.roomId ?? randomUUID(),
      generation: randomUUID(),
      expiresAt: Date.now() + LEASE_MS,
      hasEnded: false,
    };
    this.#ledger.addRoom(room);
    return room;
  }

  /**
   * Tells a room that never was (404) from one that has ended or expired (410).
   */
  opening(roomId: unknown, generation: unknown): Room {
    const room = this.#ledger.rooms.find((one) => one.roomId === roomId && one.generation === generation);
    if (!room) throw new Refused(404, 'There is no such room.');
    if (!this.open.includes(room)) throw new Refused(410, 'The room has ended.');
    return room;
  }

  withCode(slug: string): Room {
    const room = this.open.find((one) => one.slug === slug);
    if (!room) throw new Refused(404, 'No room is open under this code.');
    return room;
  }

  /**
   * Made at first use, so after a crash a room from the ledger starts with no calls and no screen.
   */
  traffic({ generation }: Room): Traffic {
    const traffic = this.#traffic.get(generation) ?? { calls: new GuestCalls(), screen: null };
    this.#traffic.set(generation, traffic);
    return traffic;
  }

  /**
   * Needs the very object that the ledger holds, as the ledger compares by identity. The room is
   * marked as ended before its waiting calls are released.
   */
  end(room: Room): void {
    this.#ledger.endRoom(room);
    this.traffic(room).calls.end();
    this.#traffic.delete(room.generation);
  }
}
