/*
 * Runs one batch of downloads at a time and publishes its progress through the ports. `configure`,
 * `start` and the daily timer lead to `#go`, which opens a fresh status and starts `#run`; that
 * plans the songs and hands them to `#bringAll` in order. Stopping only aborts the signal, so
 * `#running` stays set until the run has come to its end, and a start asked for meanwhile waits in
 * `#isWanted`. Status objects are replaced, not changed in place.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { VideoBatch } from '../../../../bridges/youtube-downloads.ts';
import type { SharedSong } from '../../../../catalog/community/shared-answers.ts';
import { reasonOf } from '../../../../shared/failure.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import type { BatchPlan, BatchSelection } from './batch-plan.ts';

/**
 * Each word is also the name of a counter in the status, which `#count` raises by it. A new
 * outcome therefore needs a counter there and a zero in `#go`.
 */
export type BatchOutcome = 'saved' | 'reused' | 'skipped' | 'failed';

export interface BatchPorts {
  plan(selection: BatchSelection, signal: AbortSignal): Promise<BatchPlan>;
  /** Throws a `Refusal` when no other song could be brought either. */
  bring(song: SharedSong, signal: AbortSignal): Promise<BatchOutcome>;
  /** Nothing is downloaded until there is a connection. */
  isHeld(): boolean;
  changed(): void;
  reportFault(error: unknown): void;
}

const NOTHING = '';
const AGAIN_MS = 24 * 60 * 60 * 1000;
const MOST_FAILURES_IN_A_ROW = 5;
const TELL_MS = 250;
const HELD = 'Waiting for a connection. The batch goes on by itself.';

/** Downloads what the host has chosen ahead, one video after the other: at once, when he asks, and every day. */
export class VideoBatches {
  readonly #ports: BatchPorts;
  #basis = NOTHING;
  #selection: BatchSelection | null = null;
  #running: AbortController | null = null;
  #isWanted = false;
  #again: NodeJS.Timeout | undefined;
  #status: VideoBatch | null = null;
  #toldAt = 0;

  constructor(ports: BatchPorts) {
    this.#ports = ports;
  }

  /** The last one; null before the first. */
  get status(): VideoBatch | null {
    // The hint is laid over a copy and not stored, so the message of the batch itself shows again
    // as soon as the connection is back.
    const isHeld = this.#status?.phase === 'caching' && this.#ports.isHeld();
    return this.#status && isHeld ? { ...this.#status, message: HELD } : this.#status;
  }

  get isAvailable(): boolean {
    return this.#selection !== null;
  }

  /** `others`: all else on which it hangs what a batch brings. `selection`: null when the host wants none. */
  configure(selection: BatchSelection | null, others: readonly unknown[]): void {
    // Compared as text, so the order of brands and artists counts as well. An equal basis leaves a
    // running batch alone; a different one stops it and starts anew.
    const basis = selection ? JSON.stringify([selection, others]) : NOTHING;
    if (basis === this.#basis) return;
    this.#basis = basis;
    this.#selection = selection;
    this.stop();
    if (!this.start()) this.#ports.changed();
  }

  /** False: nothing is chosen, or a batch runs. One that is stopping comes to its end first. */
  start(): boolean {
    if (!this.#selection || (this.#running && !this.#running.signal.aborted)) return false;
    this.#isWanted = true;
    this.#go();
    return true;
  }

  /** False: none runs. */
  stop(): boolean {
    this.#isWanted = false;
    // Also ends the daily repetition when no batch runs; the next `start` brings it back.
    clearTimeout(this.#again);
    if (!this.#running || this.#running.signal.aborted) return false;
    this.#tell({ phase: 'stopping', message: 'Stopping the batch. The active download may finish.' });
    this.#running.abort();
    return true;
  }

  #go(): void {
    if (!this.#isWanted || !this.#selection || this.#running) return;
    this.#isWanted = false;
    clearTimeout(this.#again);
    const running = new AbortController();
    this.#running = running;
    // The id goes up by one with each run, from 1, while the counters begin at zero again.
    this.#status = {
      id: (this.#status?.id ?? 0) + 1,
      phase: 'planning',
      ...{ selected: 0, processed: 0, saved: 0, reused: 0, failed: 0, skipped: 0, unresolved: 0 },
      message: 'Checking the shared Karaoke Nerds catalog…',
    };
    this.#ports.changed();
    void this.#run(this.#selection, running.signal).then((end) => {
      // Has to come before `#go` below, which does nothing while `#running` is set.
      this.#running = null;
      this.#tell(end);
      if (!running.signal.aborted && this.#selection) {
        // A day counted from the end of this run, also after a failed one. `unref` keeps the timer
        // from holding the process open.
        this.#again = setTimeout(() => this.start(), AGAIN_MS).unref();
      }
      this.#go();
    });
  }

  async #run(selection: BatchSelection, signal: AbortSignal): Promise<Partial<VideoBatch>> {
    try {
      const { songs, unresolved, unmatched } = await this.#ports.plan(selection, signal);
      signal.throwIfAborted();
      this.#tell({ phase: 'caching', selected: songs.length, unresolved, message: 'Caching Karaoke Nerds videos…' });
      await this.#bringAll(songs, signal);
      const message =
        unmatched > 0
          ? `Batch finished. ${unmatched} brand or artist selections had no matches.`
          : 'Karaoke Nerds cache batch finished.';
      return { phase: 'finished', message };
    } catch (error) {
      // Asked first, because after a stop whatever was thrown, even a `Refusal`, counts as the
      // stop.
      if (signal.aborted) return { phase: 'stopped', message: 'Karaoke Nerds cache batch stopped.' };
      if (error instanceof Refusal) return { phase: 'failed', message: reasonOf(error) };
      this.#ports.reportFault(error);
      return { phase: 'failed', message: 'The Karaoke Nerds cache batch could not finish.' };
    }
  }

  async #bringAll(songs: readonly SharedSong[], signal: AbortSignal): Promise<void> {
    let failures = 0;
    for (const song of songs) {
      // Most of them are often there, and looking at thousands must hold up nobody.
      await nextTurn();
      signal.throwIfAborted();
      const outcome = await this.#ports.bring(song, signal);
      // What is brought after a stop is no longer counted.
      signal.throwIfAborted();
      if (this.#status) this.#count(this.#status, outcome);
      // Four failures, one reused and one more failure give 1, not 5.
      failures = outcome === 'failed' ? failures + 1 : 0;
      if (failures === MOST_FAILURES_IN_A_ROW) {
        throw new Refusal('Five downloads failed in a row. Check the download errors and run the batch again.');
      }
    }
  }

  #count(status: VideoBatch, outcome: BatchOutcome): void {
    this.#status = { ...status, processed: status.processed + 1, [outcome]: status[outcome] + 1 };
    // Counts within 250 ms of the last telling wait for the next one; the last of them go out with
    // the `#tell` that ends the run.
    if (performance.now() - this.#toldAt < TELL_MS) return;
    this.#toldAt = performance.now();
    this.#ports.changed();
  }

  #tell(news: Partial<VideoBatch>): void {
    if (this.#status) this.#status = { ...this.#status, ...news };
    this.#ports.changed();
  }
}
