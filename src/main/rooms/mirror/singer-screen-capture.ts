import { createHash } from 'node:crypto';
import type { SingerScreenFrameHub, SingerScreenPicture } from './frame-hub.ts';

const CAPTURE_EVERY_MS = 125;

export interface CaptureOptions {
  /** Somebody watches. */
  hasDemand(): boolean;
  /** Null: there is nothing to see. */
  capture(): Promise<SingerScreenPicture | null>;
  /** No other picture is wanted for now, or the next one has nothing to do with the last. */
  rest(): void;
}

/** Pictures the singer display while somebody watches it, one picture at a time. */
export class SingerScreenCapture {
  readonly #hub: SingerScreenFrameHub;
  readonly #options: CaptureOptions;
  #running = false;
  /** Raised when a picture that is being taken no longer counts. */
  #epoch = 0;
  #inFlight = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #hadDemand: boolean | null = null;
  /** Of the last picture published here. */
  #last: { readonly digest: string; readonly sequence: number } | null = null;

  constructor(hub: SingerScreenFrameHub, options: CaptureOptions) {
    this.#hub = hub;
    this.#options = options;
  }

  start(): void {
    if (this.#running) return;
    this.#running = true;
    this.#epoch += 1;
    this.#hadDemand = null;
    this.#schedule(0);
  }

  /** The display closes, is replaced, or no longer shows what it should. */
  invalidate(): void {
    this.#epoch += 1;
    this.#clear();
    if (this.#running && !this.#inFlight) this.#schedule(0);
  }

  stop(): void {
    this.#running = false;
    this.#epoch += 1;
    clearTimeout(this.#timer);
    this.#clear();
  }

  #schedule(delayMs: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      if (this.#hasDemand() && !this.#inFlight) void this.#capture(this.#epoch);
      this.#schedule(CAPTURE_EVERY_MS);
    }, delayMs).unref();
  }

  #hasDemand(): boolean {
    const hasDemand = this.#options.hasDemand();
    if (!hasDemand && this.#hadDemand !== false) {
      this.#epoch += 1;
      this.#clear();
    }
    this.#hadDemand = hasDemand;
    return hasDemand;
  }

  async #capture(epoch: number): Promise<void> {
    const isCurrent = () => this.#running && this.#epoch === epoch;
    this.#inFlight = true;
    try {
      const picture = await this.#options.capture();
      if (!isCurrent() || !this.#hasDemand()) return;
      if (picture) this.#publish(picture);
      else this.#clear();
    } catch {
      // A picture that can't be taken is none; the next one is tried all the same.
      if (isCurrent()) this.#clear();
    } finally {
      this.#inFlight = false;
      if (!isCurrent()) {
        // What it began in the meantime goes on for nobody.
        this.#options.rest();
        if (this.#running) this.#schedule(0);
      }
    }
  }

  #publish(picture: SingerScreenPicture): void {
    const { jpeg, width, height } = picture;
    const digest = createHash('sha256').update(`${width}x${height}:`).update(jpeg).digest('hex');
    if (digest === this.#last?.digest && this.#hub.sequence === this.#last.sequence) return;
    this.#hub.publish(picture);
    this.#last = { digest, sequence: this.#hub.sequence };
  }

  #clear(): void {
    this.#options.rest();
    this.#last = null;
    if (this.#hub.current) this.#hub.clear();
  }
}
