/*
 * Moves the room in the local network between closed, opening, open, closing and failed, and hands
 * the host window a status whenever it differs from the last one. `open` checks the settings
 * against the present networks and the files chosen through `select`, then keeps the handle that
 * the provider returns. Closing, a failure and `shutdown` all end that handle through `#cleanUp`.
 * The phase, the handle and `#isPending` decide together which calls are admitted, and they are
 * checked before anything is awaited. `shutdown` is final, as nothing takes `#isEnding` back.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { LanRoomInvitation, LanRoomStatus, TlsFileSelection } from '../../../bridges/lan-room.ts';
import { isWholeNumber } from '../../../domain/settings/admissible.ts';
import { reportFault } from '../../../platform/faults.ts';
import { isWireId } from '../../../remote/credentials.ts';
import { Refusal } from '../../../shared/refusal.ts';
import {
  type LanHostProvider,
  type LanRoomHandle,
  RemoteRoomOpenError,
  type TlsFileKind,
} from './lan-host-provider.ts';
import { type ChosenTlsFiles, readLanSettings } from './read-lan-settings.ts';

/**
 * An invitation's end can be announced up to this much late. The link itself isn't given out any
 * longer, since `#currentInvitation` asks the clock each time.
 */
const LOOK_EVERY_MS = 2_000;
const LONGEST_END_MS = 5_000;

/**
 * What the host does with the room in the local network. One thing happens at a time; a room that couldn't be ended is kept
 * until that succeeds, and no other opens before.
 */
export class HostRemoteLifecycle {
  readonly #provider: LanHostProvider;
  readonly #publish: (status: LanRoomStatus) => void;
  readonly #invitationEnded: () => void;
  #selected: ChosenTlsFiles = {};
  #phase: LanRoomStatus['room'] = 'closed';
  /**
   * Becomes null only after a successful stop. A handle that stays here is what `close` or
   * `shutdown` tries to end again.
   */
  #room: LanRoomHandle | null = null;
  /**
   * Tells the callbacks of the current room from those of an earlier one. It keeps its value after
   * closing, but `status` shows it only while the room is open.
   */
  #roomId = '';
  /** The one in which the room opened. */
  #interfaceId = '';
  #invitation: LanRoomInvitation | null = null;
  /**
   * True while a choice, an opening, a closing or the cleanup after a failure is under way.
   */
  #isPending = false;
  /**
   * For `shutdown`: gives the opening up, and waits until its own cleanup is through. `settled`
   * never rejects.
   */
  #opening: { cancel(): void; readonly settled: Promise<void> } | null = null;
  #cleanup: Promise<boolean> | null = null;
  #isEnding = false;
  #end: Promise<boolean> | null = null;
  /** The status that the host window knows, as JSON. */
  #told = '';
  #watch: NodeJS.Timeout | undefined;

  /** `invitationEnded`: by itself, while the room is open. */
  constructor(provider: LanHostProvider, publish: (status: LanRoomStatus) => void, invitationEnded: () => void) {
    this.#provider = provider;
    this.#publish = publish;
    this.#invitationEnded = invitationEnded;
  }

  /** From now on the host window also hears what changes by itself: networks, singers, an invitation's end. */
  watch(): void {
    // A second call keeps the interval that runs. Unreferenced, it doesn't keep the process alive.
    this.#watch ??= setInterval(() => {
      this.changed();
      if (this.#phase !== 'open' || !this.#invitation || this.#currentInvitation()) return;
      // Cleared before the callback, so the next look doesn't announce the same end again.
      this.#invitation = null;
      this.#invitationEnded();
    }, LOOK_EVERY_MS).unref();
  }

  status(): LanRoomStatus {
    // A handle left over in another phase stays hidden: no origin, invitation or guests are shown
    // for it.
    const room = this.#phase === 'open' ? this.#room : null;
    return {
      available: !this.#isEnding,
      room: this.#phase,
      roomId: room && this.#roomId,
      lanOrigin: room?.origin ?? null,
      invitation: room && this.#currentInvitation(),
      guests: room ? room.guestRoom.guests() : [],
      interfaces: this.#provider.interfaces().map(({ id, label }) => ({ id, label })),
      message: this.#message(),
    };
  }

  /** `kind`: of the file that the host chooses now. Null: none. */
  async select(kind: TlsFileKind): Promise<TlsFileSelection | null> {
    this.#checkAvailable();
    if (this.#phase !== 'closed' || this.#isPending) throw new Refusal('Close the room first.');
    const file = await this.#alone(() => this.#provider.select(kind));
    // The application may have begun to quit while the host was choosing.
    if (!file || this.#isEnding) return null;
    const token = randomUUID();
    // Replaces the choice of this kind only. The token given out before for it stops matching.
    this.#selected = { ...this.#selected, [kind]: { token, path: file.path } };
    return { token, label: file.label };
  }

  /** The chosen files stay chosen until a room has opened with them. */
  async open(given: unknown): Promise<void> {
    this.#checkAvailable();
    if (this.#phase !== 'closed' || this.#isPending || this.#room) {
      throw new Refusal('A room is already active or needs recovery.');
    }
    // Throws before anything has changed, so refused settings leave the phase and the chosen files
    // as they were.
    const settings = readLanSettings(given, this.#provider.interfaces(), this.#selected);
    const cancellation = new AbortController();
    const opened = this.#alone(() => this.#open(settings, cancellation.signal));
    // The failure reaches the caller through `opened`; here it is swallowed, so that `shutdown`
    // can simply wait.
    this.#opening = { cancel: () => cancellation.abort(), settled: opened.catch(() => {}) };
    try {
      await opened;
    } finally {
      this.#opening = null;
    }
  }

  /** Ends the one before, and gives the link. */
  createInvitation(seconds: unknown): string {
    const room = this.#requireRoom();
    if (!isWholeNumber(60, 3600)(seconds)) throw new Refusal('Invalid invitation duration.');
    const lifetime = seconds * 1000;
    // The token stands in the fragment, which a browser doesn't send with its request.
    const link = `${room.origin}/singer/#invite=${room.guestRoom.createInvitation(lifetime)}`;
    this.#invitation = { link, endsAt: Date.now() + lifetime };
    this.changed();
    return link;
  }

  /** The link that admits guests at this moment. */
  invitationLink(): string {
    this.#requireRoom();
    const invitation = this.#currentInvitation();
    if (!invitation) throw new Refusal('The singer link is unavailable.');
    return invitation.link;
  }

  revokeInvitations(): void {
    this.#requireRoom().guestRoom.revokeInvitations();
    this.#invitation = null;
    this.changed();
  }

  /**
   * Publishes nothing itself. The shorter guest list is told by the next `changed`, from
   * `onGuestsChanged` or the interval.
   */
  revokeGuest(singerId: unknown): void {
    if (!isWireId(singerId)) throw new Refusal('Invalid singer.');
    this.#requireRoom().guestRoom.revokeGuest(singerId);
  }

  async close(): Promise<void> {
    this.#checkAvailable();
    // A failed room may be closed too: that is how the host tries the cleanup again. An opening
    // one can't be; only `shutdown` cancels it.
    if (this.#isPending || (this.#phase !== 'open' && this.#phase !== 'failed')) {
      throw new Refusal('Remote room is unavailable.');
    }
    await this.#alone(async () => {
      this.#enter('closing');
      const isEnded = await this.#cleanUp();
      this.#enter(isEnded ? 'closed' : 'failed');
      if (!isEnded) throw new Refusal('Remote room needs recovery.');
    });
  }

  /** Something of a room is there. */
  get isHeld(): boolean {
    return this.#opening !== null || this.#room !== null;
  }

  /** False: the room couldn't be ended in time. */
  shutdown(): Promise<boolean> {
    this.#isEnding = true;
    // Later calls share the first promise. After 5 seconds it gives false, though the cleanup
    // itself goes on.
    this.#end ??= Promise.race([this.#shutDown(), wait(LONGEST_END_MS, false, { ref: false })]);
    return this.#end;
  }

  /** Tells the host window what is new. */
  changed(): void {
    try {
      const status = this.status();
      const text = JSON.stringify(status);
      if (text === this.#told) return;
      // Remembered before publishing: if that throws, the fault is reported and the same status
      // isn't sent again.
      this.#told = text;
      this.#publish(status);
    } catch (error) {
      reportFault(error);
    }
  }

  async #shutDown(): Promise<boolean> {
    clearInterval(this.#watch);
    this.#opening?.cancel();
    if (this.#phase === 'open') this.#phase = 'closing';
    this.changed();
    // The opening cleans up after itself. Only then is it settled whether a handle is left for the
    // last attempt below.
    await this.#opening?.settled;
    return this.#cleanUp();
  }

  async #open(settings: ReturnType<typeof readLanSettings>, signal: AbortSignal): Promise<void> {
    const roomId = randomUUID();
    // Both parts are needed: the id shuts out callbacks of earlier rooms, the phase those that
    // come during opening or closing.
    const isOpen = () => this.#roomId === roomId && this.#phase === 'open';
    let hasFailed = false;
    this.#roomId = roomId;
    this.#interfaceId = settings.network.id;
    this.#invitation = null;
    this.#enter('opening');
    try {
      this.#room = await this.#provider.open({
        ...settings,
        signal,
        onGuestsChanged: () => void (isOpen() && this.changed()),
        onFailure: () => {
          hasFailed = true;
          if (isOpen()) void this.#fail();
        },
      });
      if (hasFailed) throw new Refusal('Remote listener failed during startup.');
      // The provider may return a room although it was cancelled. The handle is already stored, so
      // the cleanup below ends it.
      signal.throwIfAborted();
    } catch (error) {
      // The error carries the handle of what is left. Without keeping it, nobody could stop that
      // part later.
      if (error instanceof RemoteRoomOpenError) this.#room = error.room;
      const isEnded = await this.#cleanUp();
      this.#enter(isEnded ? 'closed' : 'failed');
      if (!isEnded) throw new Refusal('Remote room needs recovery.');
      throw signal.aborted ? new Refusal('Remote room startup was cancelled.') : error;
    }
    // Only now, so that after a failed attempt the host can try again without choosing the files
    // anew.
    this.#selected = {};
    this.#enter('open');
  }

  /** The host sees it until he closes the room. */
  async #fail(): Promise<void> {
    if (this.#isPending) return;
    await this.#alone(async () => {
      this.#enter('failed');
      // The result doesn't matter here: the phase stays failed either way, and a handle that
      // couldn't be stopped waits for `close`.
      await this.#cleanUp();
    });
    this.changed();
  }

  /** False: something of the room is left. */
  #cleanUp(): Promise<boolean> {
    // Callers that come at the same time share one attempt. It is forgotten when it ends, so a
    // later call can try again.
    this.#cleanup ??= this.#stopRoom().finally(() => {
      this.#cleanup = null;
    });
    return this.#cleanup;
  }

  async #stopRoom(): Promise<boolean> {
    try {
      // Without a handle there is nothing to stop, and the result is true. A rejection skips the
      // next line and keeps the handle.
      await this.#room?.stop();
      this.#room = null;
      return true;
    } catch (error) {
      reportFault(error);
      return false;
    }
  }

  async #alone<Result>(work: () => Promise<Result>): Promise<Result> {
    // Only marks the time of the work; refusing a second one is up to the callers, who check
    // first.
    this.#isPending = true;
    try {
      return await work();
    } finally {
      this.#isPending = false;
    }
  }

  #enter(phase: LanRoomStatus['room']): void {
    this.#phase = phase;
    this.changed();
  }

  #message(): string {
    // The order is the rank: quitting hides a failure, and a failure hides a missing network.
    if (this.#isEnding) return 'Remote queueing is shutting down.';
    if (this.#phase === 'failed') return 'The room needs recovery before it can be reopened.';
    const isCut = this.#phase === 'open' && !this.#provider.interfaces().some(({ id }) => id === this.#interfaceId);
    // The guests stay: all goes on when the address is back.
    return isCut ? 'The selected interface is no longer available.' : '';
  }

  #currentInvitation(): LanRoomInvitation | null {
    // With an end at 60,000 ms the invitation still counts at 59,999 and is over at 60,000.
    return this.#invitation && this.#invitation.endsAt > Date.now() ? this.#invitation : null;
  }

  #checkAvailable(): void {
    if (this.#isEnding) throw new Refusal('Remote queueing is not available yet.');
  }

  #requireRoom(): LanRoomHandle {
    if (!this.#room || this.#phase !== 'open' || this.#isPending || this.#isEnding) {
      throw new Refusal('Remote room is unavailable.');
    }
    return this.#room;
  }
}
