const WINDOW_MS = 60_000;
const MOST_ADDRESSES = 2048;

/** Counts the requests of each address, or of each guest, in windows that begin with its first request and last a minute. */
export class RequestRates {
  readonly #most: number;
  /** The oldest comes first. */
  readonly #windows = new Map<string, { readonly startedAt: number; count: number }>();

  constructor(most: number) {
    this.#most = most;
  }

  /** False: it is one too many. */
  allows(address: string, now: number): boolean {
    for (const [known, { startedAt }] of this.#windows) {
      if (now - startedAt < WINDOW_MS) break;
      this.#windows.delete(known);
    }
    let window = this.#windows.get(address);
    if (!window) {
      if (this.#windows.size >= MOST_ADDRESSES) return false;
      window = { startedAt: now, count: 0 };
      this.#windows.set(address, window);
    }
    window.count += 1;
    return window.count <= this.#most;
  }
}
