import { type PresenceTransport, type PresenceWriter, PresenceWriterExpired } from './presence-transport.ts';

const HEARTBEAT_MS = 20_000;
/** So long after the song has last moved on, the show still counts as active. */
const IDLE_GRACE_MS = 5 * 60_000;
const LONGEST_REQUEST_MS = 5_000;

/**
 * Tells the relay that a show is active on this computer, for as long as the host agrees and songs move on. What the relay
 * answers, or doesn't, is nobody's trouble: the next heartbeat tries again.
 */
export class PresenceHeartbeat {
  readonly #transport: PresenceTransport;
  #isEnabled = false;
  #internetIsActive = false;
  #hasEnded = false;
  /** Where a song was when the player last told. */
  #observation: { readonly generation: string; readonly position: number } | null = null;
  #activeUntil = 0;
  #nextHeartbeat = 0;
  #timer: NodeJS.Timeout | undefined;
  /** The heartbeat under way. */
  #heartbeat: AbortController | null = null;
  #lastHeartbeat: Promise<void> = Promise.resolve();
  #writer: PresenceWriter | null = null;
  readonly #closing = new Set<Promise<void>>();

  constructor(transport: PresenceTransport) {
    this.#transport = transport;
  }

  /** Off also ends the show. On counts from the next song that moves on. */
  setEnabled(isEnabled: boolean): void {
    if (this.#hasEnded || isEnabled === this.#isEnabled) return;
    this.#isEnabled = isEnabled;
    if (!isEnabled) this.stopShow();
  }

  /** Rooms of the internet are counted by themselves. */
  setInternetActive(isActive: boolean): void {
    if (this.#hasEnded || isActive === this.#internetIsActive) return;
    this.#internetIsActive = isActive;
    this.#reconcile();
  }

  /** `position`: in seconds. */
  observePlayback(generation: string, position: number): void {
    if (!this.#isEnabled || this.#hasEnded) return;
    const before = this.#observation;
    this.#observation = { generation, position };
    if (before?.generation !== generation || position <= before.position) return;
    this.#activeUntil = performance.now() + IDLE_GRACE_MS;
    this.#reconcile();
  }

  /** The next observation can't tell whether the song moves on. */
  resetObservation(): void {
    this.#observation = null;
  }

  stopShow(): void {
    this.#observation = null;
    this.#activeUntil = 0;
    this.#reconcile();
  }

  /** Resolves when everything that was under way has ended. */
  async shutdown(): Promise<void> {
    this.#hasEnded = true;
    this.stopShow();
    await this.#lastHeartbeat;
    await Promise.all(this.#closing);
  }

  #isActive(): boolean {
    return !this.#hasEnded && this.#isEnabled && !this.#internetIsActive && this.#activeUntil > performance.now();
  }

  #reconcile(): void {
    clearTimeout(this.#timer);
    if (!this.#isActive()) {
      this.#fallSilent();
      return;
    }
    const now = performance.now();
    if (!this.#heartbeat && this.#nextHeartbeat <= now) this.#startHeartbeat(now);
    const wakeUp = this.#heartbeat ? this.#activeUntil : Math.min(this.#nextHeartbeat, this.#activeUntil);
    this.#timer = setTimeout(() => this.#reconcile(), wakeUp - now).unref();
  }

  #fallSilent(): void {
    this.#heartbeat?.abort();
    this.#heartbeat = null;
    this.#nextHeartbeat = 0;
    if (this.#writer) this.#close(this.#writer);
    this.#writer = null;
  }

  #startHeartbeat(now: number): void {
    const heartbeat = new AbortController();
    this.#heartbeat = heartbeat;
    this.#nextHeartbeat = now + HEARTBEAT_MS;
    this.#lastHeartbeat = this.#beat(heartbeat)
      .catch(() => {})
      .then(() => {
        if (this.#heartbeat !== heartbeat) return;
        this.#heartbeat = null;
        this.#reconcile();
      });
  }

  async #beat(heartbeat: AbortController): Promise<void> {
    const signal = AbortSignal.any([heartbeat.signal, AbortSignal.timeout(LONGEST_REQUEST_MS)]);
    const writer = await this.#currentWriter(heartbeat, signal);
    if (!writer) return;
    try {
      const expiresAt = await this.#transport.heartbeat(writer, signal);
      if (this.#writer === writer) this.#writer = { ...writer, expiresAt };
    } catch (error) {
      if (error instanceof PresenceWriterExpired && this.#writer === writer) this.#writer = null;
    }
  }

  /** Null: it came too late, and is closed again. */
  async #currentWriter(heartbeat: AbortController, signal: AbortSignal): Promise<PresenceWriter | null> {
    if (this.#writer && this.#writer.expiresAt > Date.now()) return this.#writer;
    const writer = await this.#transport.enroll(signal);
    if (this.#heartbeat !== heartbeat || signal.aborted || !this.#isActive()) {
      this.#close(writer);
      return null;
    }
    this.#writer = writer;
    return writer;
  }

  #close(writer: PresenceWriter): void {
    const closing = this.#transport
      .close(writer, AbortSignal.timeout(LONGEST_REQUEST_MS))
      .catch(() => {})
      .finally(() => this.#closing.delete(closing));
    this.#closing.add(closing);
  }
}
