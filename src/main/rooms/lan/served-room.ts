import { Refusal } from '../../../shared/refusal.ts';
import { type GuestRoom, openLanGuestRoom } from '../guests/guest-room.ts';
import type { RemoteAuthority } from '../guests/remote-authority.ts';
import { type LanTransportOptions, startLanTransport } from '../https/lan-transport.ts';
import type { PrivateHttps } from '../https/private-https.ts';

/** One room of the local network: its guests, and the listener through which they come. */
export class ServedRoom {
  readonly guestRoom: GuestRoom;
  readonly #onFailure: () => void;
  readonly #forgetFailures: () => void;
  #listener: PrivateHttps | null = null;
  #hasFailed = false;

  /** Takes back what guests of an earlier room still had. `onFailure`: it failed by itself, and its guests are cut off. */
  constructor(authority: RemoteAuthority, onGuestsChanged: () => void, onFailure: () => void) {
    this.guestRoom = openLanGuestRoom(authority.getAuthority(), onGuestsChanged);
    this.#onFailure = onFailure;
    this.#forgetFailures = authority.onFailure(() => this.#fail());
  }

  /** Empty until it listens. */
  get origin(): string {
    return this.#listener?.origin ?? '';
  }

  async listen(options: Omit<LanTransportOptions, 'authority' | 'onError'>): Promise<void> {
    this.#listener = await startLanTransport({
      ...options,
      authority: this.guestRoom,
      onError: () => this.#fail(),
    });
  }

  checkStands(): void {
    if (this.#hasFailed) throw new Refusal('Remote listener failed.');
  }

  /** Cuts the guests off at once, then takes back their access and frees the port. Where that fails, try it again. */
  async stop(): Promise<void> {
    this.guestRoom.cutOff();
    const ends = await Promise.allSettled([this.#listener?.close(), Promise.try(() => this.guestRoom.close())]);
    for (const end of ends) if (end.status === 'rejected') throw end.reason;
    this.#forgetFailures();
  }

  #fail(): void {
    this.guestRoom.cutOff();
    if (this.#hasFailed) return;
    this.#hasFailed = true;
    this.#onFailure();
  }
}
