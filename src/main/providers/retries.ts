import { internetConnection } from '../../machine/internet-connection.ts';

const FIRST_PAUSE_MS = 1_000;
const LONGEST_PAUSE_MS = 60_000;

/** Tries something again until it is stopped: after growing pauses, and when the computer has other addresses. */
export class Retries {
  #end: (() => void) | null = null;

  get areRunning(): boolean {
    return this.#end !== null;
  }

  /** What is already tried again goes on as it does. */
  start(attempt: () => void): void {
    if (this.#end) return;
    let pauseMs = FIRST_PAUSE_MS;
    let timer: NodeJS.Timeout | undefined;
    const next = () => {
      timer = setTimeout(() => {
        next();
        attempt();
      }, pauseMs).unref();
      pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS);
    };
    const endWatch = internetConnection.watch(() => {
      clearTimeout(timer);
      pauseMs = FIRST_PAUSE_MS;
      next();
      attempt();
    });
    this.#end = () => {
      clearTimeout(timer);
      endWatch();
    };
    next();
  }

  stop(): void {
    this.#end?.();
    this.#end = null;
  }
}
