import type { SongProgress } from '../../bridges/preparation.ts';
import { type InternetConnection, internetConnection } from '../../machine/internet-connection.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';

/** Nobody could be reached: the song is tried again by itself. */
export class NoConnection extends Refusal {}

/** The service answers, and has trouble that passes: the song is tried again after a while. */
export class PassingTrouble extends Refusal {}

/** `withdrawn`: it was given up because the show no longer wants it, and comes again once it does. */
export type PreparationEnd = 'done' | 'withdrawn';

export interface PreparationPorts {
  /**
   * Brings one song, and reports once something of it comes. Throws a `Refusal` with the sentence for the host, also when
   * he cancelled it.
   */
  prepare(versionId: string, report: (progress: Reported) => void): Promise<PreparationEnd>;
  /** What the queue says of some song is different now. */
  changed(): void;
  reportFault(error: unknown): void;
}

/** The host no longer wants it in this run. */
export class Cancelled extends Refusal {
  constructor() {
    super('The download was cancelled.');
  }
}

/** `isStuck`: nothing comes any more, and nobody says that it has failed. */
export type Reported = Pick<SongProgress, 'phase' | 'received' | 'total' | 'isStuck'>;

const MOST_WAITING = 1000;
/** A line that is dead although the computer has an address. */
const TRY_AGAIN_MS = 15_000;
/** A service that is there, and has trouble. */
const TROUBLE_MS = 3 * 60_000;

const WAITING: SongProgress = { phase: 'waiting', received: 0, total: null, failure: null };
/** Nobody can be reached, and it comes by itself once somebody can. */
export const CUT_OFF: SongProgress = { ...WAITING, isStuck: true };
const FAILED = 'The song could not be downloaded.';

interface Failure {
  readonly progress: SongProgress;
  readonly sentence: string;
}

interface Background {
  readonly versionId: string;
  readonly finish: (end: PreparationEnd | 'failed' | null) => void;
}

/**
 * Brings the songs of one source, one after the other: those that wait in the show's queue in their order, those that
 * somebody wished for beside it, and one in the background when nothing else waits. What was tried in this run isn't tried
 * again by itself, so that no song fails without end; only a lost connection doesn't count as a try, and what failed for a
 * trouble of its service comes again after a while.
 */
export class PreparationQueue {
  readonly #ports: PreparationPorts;
  readonly #connection: InternetConnection;
  #queued: readonly string[] = [];
  readonly #wished = new Set<string>();
  #waiting: string[] = [];
  readonly #tried = new Set<string>();
  /** The oldest first, and all of them: a song that has lost its failure would seem to wait. */
  readonly #failures = new Map<string, Failure>();
  /** Failed for lack of a connection, and whether somebody wished for them. They come last when there is one. */
  readonly #unreached = new Map<string, boolean>();
  #running: { readonly versionId: string; progress: SongProgress } | null = null;
  #work: Promise<void> | null = null;
  #background: Background | null = null;
  #endHold: (() => void) | null = null;
  /** So many songs in a row have failed for a trouble of their service. */
  #troubles = 0;
  /** Nothing has come since the connection was lost. Each try would else look as if the songs came again. */
  #isCutOff = false;
  #isClosed = false;

  constructor(ports: PreparationPorts, connection: InternetConnection = internetConnection) {
    this.#ports = ports;
    this.#connection = connection;
  }

  get active(): string | null {
    return this.#running?.versionId ?? null;
  }

  /** Nothing is brought for now: there is no connection, or the service has trouble. */
  get isHeld(): boolean {
    return this.#endHold !== null;
  }

  /** In their order. */
  get waiting(): readonly string[] {
    return this.#waiting;
  }

  progress(versionId: string): SongProgress {
    if (this.#running?.versionId === versionId) return this.#running.progress;
    // What comes by itself once there is a connection still waits.
    return (!this.#unreached.has(versionId) && this.#failures.get(versionId)?.progress) || this.#waits;
  }

  get #waits(): SongProgress {
    return this.#isCutOff ? CUT_OFF : WAITING;
  }

  /** The sentence of its last failure in this run. */
  failureOf(versionId: string): string | null {
    return this.#failures.get(versionId)?.sentence ?? null;
  }

  /** Those that failed, the oldest first; without those that the host has cancelled. */
  get failures(): readonly { readonly versionId: string; readonly message: string }[] {
    return [...this.#failures]
      .filter(([, { progress }]) => !progress.isCancelled)
      .map(([versionId, { sentence }]) => ({ versionId, message: sentence }));
  }

  /** It failed, and comes only when somebody wishes for it again. */
  hasGivenUp(versionId: string): boolean {
    const failure = this.#failures.get(versionId);
    return failure !== undefined && !failure.progress.comesAgain && !this.#unreached.has(versionId);
  }

  /**
   * The songs that the show wants now, in their order. Those that it no longer wants stop waiting. `newcomers`: songs that
   * somebody has just asked for, whatever has become of them before.
   */
  follow(versionIds: readonly string[], newcomers: ReadonlySet<string> = new Set()): void {
    if (this.#isClosed) return;
    for (const id of newcomers) if (this.#failures.has(id)) this.forget(id);
    this.#queued = versionIds.slice(0, MOST_WAITING);
    this.#lineUp();
  }

  /** The host asks for one, also after a failure. */
  wish(versionId: string): void {
    if (this.#isClosed) throw new Refusal('Video downloads are closing.');
    if (this.active === versionId) return;
    this.forget(versionId);
    this.#unreached.delete(versionId);
    this.#wished.add(versionId);
    this.#endHold?.();
    this.#lineUp();
  }

  /**
   * Brings one when nothing else waits. Null: it was tried before in this run, another one has this place already, or
   * `signal` came first.
   */
  bringInBackground(versionId: string, signal: AbortSignal): Promise<PreparationEnd | 'failed' | null> {
    if (this.#isClosed || signal.aborted || this.#background) return Promise.resolve(null);
    if (this.#tried.has(versionId) && this.active !== versionId) {
      if (!this.#failures.has(versionId)) return Promise.resolve(null);
      this.forget(versionId);
    }
    const { promise, resolve } = Promise.withResolvers<PreparationEnd | 'failed' | null>();
    const stop = () => {
      if (this.active !== versionId) this.#background?.finish(null);
    };
    this.#background = {
      versionId,
      finish: (end) => {
        this.#background = null;
        signal.removeEventListener('abort', stop);
        resolve(end);
      },
    };
    signal.addEventListener('abort', stop);
    this.#go();
    return promise;
  }

  /** False: it doesn't wait. A song that is on its way is the supplier's to cancel. */
  cancel(versionId: string): boolean {
    if (!this.#waiting.includes(versionId)) return false;
    this.#waiting = this.#waiting.filter((id) => id !== versionId);
    this.#wished.delete(versionId);
    this.#tried.add(versionId);
    this.#unreached.delete(versionId);
    this.#fail(versionId, new Cancelled());
    if (this.#background?.versionId === versionId) this.#background.finish(null);
    this.#ports.changed();
    return true;
  }

  /** Its file was taken away, or its account is another one: it may be brought again. */
  forget(versionId: string): void {
    if (this.active === versionId) return;
    this.#tried.delete(versionId);
    this.#failures.delete(versionId);
  }

  /** Whatever was tried may have another end now; what the host has cancelled stays so. */
  forgetAll(): void {
    for (const versionId of this.#tried) {
      if (!this.#failures.get(versionId)?.progress.isCancelled) this.forget(versionId);
    }
  }

  /** Nobody was reached when this song was to start: it tells when somebody can be. */
  cutOff(versionId: string): void {
    this.#unreached.set(versionId, true);
    this.#holdUntilConnected();
  }

  async idle(): Promise<void> {
    while (this.#work) await this.#work;
  }

  /** Resolves when the song that is on its way has come to its end. */
  async shutdown(): Promise<void> {
    this.#isClosed = true;
    this.#waiting = [];
    this.#wished.clear();
    if (this.#background?.versionId !== this.active) this.#background?.finish(null);
    this.#endHold?.();
    await this.#work;
  }

  #lineUp(): void {
    const wanted = new Set([...this.#queued, ...this.#wished]);
    const coming = [...wanted].filter((id) => id !== this.active && !this.#tried.has(id));
    const isLate = (id: string) => Number(this.#unreached.has(id));
    this.#waiting = coming.sort((one, other) => isLate(one) - isLate(other)).slice(0, MOST_WAITING);
    // Of those that were cut off nobody wants one any more, so none will tell that the connection is back.
    if (this.#waiting.length === 0 && !this.#running && !this.#endHold) this.#isCutOff = false;
    this.#go();
    this.#ports.changed();
  }

  #go(): void {
    if (this.#work || this.#endHold || this.#isClosed || (this.#waiting.length === 0 && !this.#background)) return;
    if (!this.#connection.isThere) {
      this.#holdUntilConnected();
      return;
    }
    this.#work = this.#bringAll().finally(() => {
      this.#work = null;
      this.#go();
    });
  }

  async #bringAll(): Promise<void> {
    while (!this.#isClosed && !this.#endHold && this.#connection.isThere) {
      const versionId = this.#waiting.shift() ?? this.#background?.versionId;
      if (versionId === undefined) return;
      const isWished = this.#wished.delete(versionId);
      this.#tried.add(versionId);
      this.#unreached.delete(versionId);
      this.#failures.delete(versionId);
      this.#running = { versionId, progress: { ...this.#waits, phase: 'authorizing' } };
      this.#ports.changed();
      const end = await this.#bring(versionId, isWished);
      this.#running = null;
      const comesAgain = this.#unreached.has(versionId);
      if (this.#background?.versionId === versionId && !comesAgain) this.#background.finish(end);
      if (end === 'withdrawn') {
        this.#tried.delete(versionId);
        // The show may want it again by now.
        this.#lineUp();
      }
      this.#ports.changed();
    }
  }

  async #bring(versionId: string, isWished: boolean): Promise<PreparationEnd | 'failed'> {
    try {
      const end = await this.#ports.prepare(versionId, (reported) => {
        if (this.#running?.versionId !== versionId) return;
        this.#isCutOff = reported.isStuck === true;
        this.#running.progress = { ...reported, failure: null };
        this.#ports.changed();
      });
      if (end === 'done') this.#isCutOff = false;
      this.#troubles = 0;
      return end;
    } catch (error) {
      if (!(error instanceof Cancelled)) this.#isCutOff = false;
      if (!(error instanceof Refusal)) this.#ports.reportFault(error);
      this.#fail(versionId, error);
      if (error instanceof NoConnection) {
        this.#unreached.set(versionId, isWished);
        this.#holdUntilConnected();
      }
      this.#troubles = error instanceof PassingTrouble ? this.#troubles + 1 : 0;
      if (this.#troubles > 0) this.#tryLater(versionId, isWished);
      // It isn't for the song: the others ask one at a time until the service is well.
      if (this.#troubles > 1) this.#hold();
      return 'failed';
    }
  }

  #fail(versionId: string, error: unknown): void {
    this.#failures.delete(versionId);
    const sentence = sentenceOf(error) || FAILED;
    const isCancelled = error instanceof Cancelled;
    const comesAgain = error instanceof PassingTrouble;
    const ended = { phase: 'failed', isCancelled, comesAgain, isStuck: comesAgain } as const;
    const progress = { ...ended, received: 0, total: null, failure: sentence };
    this.#failures.set(versionId, { progress, sentence });
  }

  #tryLater(versionId: string, isWished: boolean): void {
    const failure = this.#failures.get(versionId);
    setTimeout(() => {
      if (this.#isClosed || this.#failures.get(versionId) !== failure) return;
      this.forget(versionId);
      if (isWished) this.#wished.add(versionId);
      this.#lineUp();
    }, TROUBLE_MS).unref();
  }

  #holdUntilConnected(): void {
    if (this.#isClosed) return;
    this.#isCutOff = true;
    this.#hold();
  }

  /** The others wait on, in place of failing one after the other. */
  #hold(): void {
    if (this.#endHold || this.#isClosed) return;
    const endWatch = this.#connection.watch(() => this.#connection.isThere && this.#endHold?.());
    const timer = setInterval(() => this.#connection.isThere && this.#endHold?.(), TRY_AGAIN_MS).unref();
    this.#endHold = () => {
      endWatch();
      clearInterval(timer);
      this.#endHold = null;
      if (this.#isClosed) return;
      for (const [versionId, isWished] of this.#unreached) {
        this.forget(versionId);
        if (isWished) this.#wished.add(versionId);
      }
      this.#lineUp();
    };
    this.#ports.changed();
  }
}
