/** The files that are being read for somebody who waits. Whatever stops playback, or the application, ends them all. */
export class MediaChecks {
  readonly #running = new Set<AbortController>();

  async run<Result>(check: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const controller = new AbortController();
    this.#running.add(controller);
    try {
      return await check(controller.signal);
    } finally {
      this.#running.delete(controller);
    }
  }

  cancelAll(): void {
    for (const controller of this.#running) controller.abort();
  }

  shutdown(): void {
    this.cancelAll();
  }
}
