/*
 * Announces a room by multicast DNS on each private IPv4 address of this computer, up to a limit.
 * `announce` sets what is told and starts two timers: one compares the open places with the
 * current addresses, the other repeats the records. Both these repeats and the answers to
 * questions go through `#tell`, which keeps the pause. Callbacks and lookups that come too late
 * are recognised by comparing objects: the announcement for a lookup, the place in the map for a
 * responder.
 */
import { discoverSingerScreenAddresses, isPrivateSingerScreenIPv4 } from '../private-addresses.ts';
import { announcedRecords, type RoomAnnouncement } from './announced-records.ts';
import { openResponder, type Responder } from './multicast-responder.ts';

/**
 * Well below the 30 seconds for which the records are valid, so that a few lost messages don't
 * make the room vanish.
 */
const ANNOUNCE_MS = 5_000;
const RECHECK_MS = 30_000;
const MOST_ADDRESSES = 16;
/** Between two answers on one address, however many ask. */
const SHORTEST_PAUSE_MS = 250;

export interface BeaconSurroundings {
  addresses(): Promise<readonly string[]>;
  readonly openResponder: typeof openResponder;
  /** In milliseconds; only grows. */
  now(): number;
}

interface Place {
  readonly responder: Responder;
  isReady: boolean;
  lastAnswerMs: number;
}

/** Lets devices in the venue's network find the room on the internet, without a code or a link. */
export class MobileRoomBeacon {
  readonly #surroundings: BeaconSurroundings;
  readonly #places = new Map<string, Place>();
  #announcement: RoomAnnouncement | null = null;
  #timers: readonly ReturnType<typeof setInterval>[] = [];

  constructor(
    surroundings: BeaconSurroundings = {
      addresses: discoverSingerScreenAddresses,
      openResponder,
      now: () => performance.now(),
    },
  ) {
    this.#surroundings = surroundings;
  }

  /** Null: nothing any more. The same again changes nothing. */
  announce(announcement: RoomAnnouncement | null): void {
    const current = this.#announcement;
    if (announcement?.url === current?.url && announcement?.name === current?.name) return;
    this.#announcement = announcement;
    for (const timer of this.#timers) clearInterval(timer);
    this.#timers = [];
    // The open places listen for names made from the old announcement, so they can't be kept for a
    // new one.
    for (const address of [...this.#places.keys()]) this.#retire(address);
    if (!announcement) return;
    // Unreferenced, so that neither timer keeps the process alive. The first records don't wait
    // for them: they go out when a responder is ready.
    this.#timers = [
      setInterval(() => void this.#findPlaces(announcement), RECHECK_MS).unref(),
      setInterval(() => this.#tellAll(), ANNOUNCE_MS).unref(),
    ];
    void this.#findPlaces(announcement);
  }

  async #findPlaces(announcement: RoomAnnouncement): Promise<void> {
    // A failed lookup counts as no address at all, which closes all places until a later one
    // succeeds.
    const found = await this.#surroundings.addresses().catch((): readonly string[] => []);
    // Another announcement, or none, may have taken over during the wait; its own lookup is then
    // the one that counts.
    if (this.#announcement !== announcement) return;
    // Filtered before it is cut, so that public addresses don't use up the sixteen places.
    const approved = new Set(found.filter(isPrivateSingerScreenIPv4).slice(0, MOST_ADDRESSES));
    for (const address of [...this.#places.keys()]) if (!approved.has(address)) this.#retire(address);
    for (const address of approved) if (!this.#places.has(address)) this.#open(address, announcement);
  }

  #open(address: string, announcement: RoomAnnouncement): void {
    // Names in the DNS don't distinguish case, so both sides are compared in lower case.
    const names = new Set(announcedRecords(address, announcement).map((record) => record.name.toLowerCase()));
    const isOpen = () => this.#places.get(address) === place;
    // The events may only fire after this call has returned: they use `place`, which is declared
    // below it.
    const responder = this.#surroundings.openResponder(address, {
      ready: () => {
        place.isReady = true;
        if (isOpen()) this.#tell(address, place);
      },
      asked: (questions) => {
        if (isOpen() && questions.some((name) => names.has(name.toLowerCase()))) this.#tell(address, place);
      },
      // One responder can report several failures, but its socket may be closed only once.
      failed: () => {
        if (isOpen()) this.#retire(address);
      },
    });
    // Minus infinity lets the first answer pass at whatever time the clock shows.
    const place: Place = { responder, isReady: false, lastAnswerMs: Number.NEGATIVE_INFINITY };
    this.#places.set(address, place);
  }

  #tellAll(): void {
    for (const [address, place] of this.#places) this.#tell(address, place);
  }

  #tell(address: string, place: Place): void {
    const now = this.#surroundings.now();
    // What comes within the pause is dropped, not put off. After an answer at 0, a question at 100
    // gets nothing and one at 260 is answered; the regular repeats count as answers too.
    if (!this.#announcement || !place.isReady || now - place.lastAnswerMs < SHORTEST_PAUSE_MS) return;
    place.lastAnswerMs = now;
    place.responder.send(announcedRecords(address, this.#announcement));
  }

  #retire(address: string): void {
    const place = this.#places.get(address);
    // Removed before it is closed, so that an event during the closing no longer finds it open.
    this.#places.delete(address);
    place?.responder.close();
  }
}
