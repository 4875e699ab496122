import { randomUUID } from 'node:crypto';
import type { BumperStatus } from '../../bridges/bumpers.ts';
import { inTurn } from '../../shared/in-turn.ts';
import type { BumperFile } from './bumper-list.ts';

export interface BumperControllerPorts {
  readonly output: {
    start(generation: string): Promise<void>;
    stop(): Promise<void>;
  };
  /** Those that may play now, in their order. */
  tracks(): readonly BumperFile[];
  publish(): void;
}

export const STOPPED: BumperStatus = { status: 'stopped', trackId: null, generation: null };

/**
 * Plays one track after the other until something stops it. What is wished counts at once, and what it takes is done step
 * by step: a start that waits for its turn finds that it is no longer wanted.
 */
export class BumperController {
  readonly #ports: BumperControllerPorts;
  #state = STOPPED;
  #wanted = false;
  #outputAvailable = false;
  #karaokeActive = false;
  #closed = false;
  readonly #inTurn = inTurn();
  /** Ends the wait for a track to be heard. */
  #giveUp = () => {};

  constructor(ports: BumperControllerPorts) {
    this.#ports = ports;
  }

  get state(): BumperStatus {
    return this.#state;
  }

  /** Music plays, or will in a moment: not while it falls silent. */
  get isWanted(): boolean {
    return this.#wanted;
  }

  get outputAvailable(): boolean {
    return this.#outputAvailable;
  }

  /** False: it doesn't play. Without `replace` any track that plays will do. */
  async start(trackId: string, replace: boolean): Promise<boolean> {
    const isKnown = this.#ports.tracks().some(({ id }) => id === trackId);
    if (this.#closed || this.#karaokeActive || !this.#outputAvailable || !isKnown) return false;
    this.#wanted = true;
    return this.#inTurn(async () => {
      const { status, trackId: current } = this.#state;
      if (status === 'playing' && (!replace || current === trackId)) return true;
      if (!this.#allowed) return false;
      // Also after a start that nobody confirmed: whatever became of it is silent first.
      await this.#silence();
      return this.#play((tracks) => tracks.find(({ id }) => id === trackId));
    });
  }

  stop(): Promise<void> {
    this.#wanted = false;
    this.#giveUp();
    return this.#inTurn(() => this.#silence());
  }

  /** Resolves at once when it is available; nothing starts by that. */
  async setOutputAvailable(available: boolean): Promise<void> {
    this.#outputAvailable = available;
    if (!available) await this.stop();
  }

  karaokeStarting(): Promise<void> {
    this.#karaokeActive = true;
    return this.stop();
  }

  karaokeEnded(): void {
    this.#karaokeActive = false;
  }

  /** The page has played the track to its end. */
  ended(generation: string): Promise<void> {
    return this.#inTurn(async () => {
      const { status, trackId, generation: current } = this.#state;
      if (status !== 'playing' || current !== generation) return;
      this.#become(STOPPED);
      await this.#play((tracks) => tracks[(tracks.findIndex(({ id }) => id === trackId) + 1) % tracks.length]);
    });
  }

  /** A track that is being removed stops first, and doesn't play again. */
  removeTrack(id: string, remove: () => Promise<void>): Promise<void> {
    return this.#inTurn(async () => {
      if (this.#state.trackId === id) {
        this.#wanted = false;
        await this.#silence();
      }
      await remove();
    });
  }

  close(): Promise<void> {
    this.#closed = true;
    return this.stop();
  }

  get #allowed(): boolean {
    return this.#wanted && this.#outputAvailable && !this.#karaokeActive && !this.#closed;
  }

  #become(state: BumperStatus): void {
    this.#state = state;
    this.#ports.publish();
  }

  async #silence(): Promise<void> {
    if (this.#state.status === 'stopped') return;
    await this.#ports.output.stop();
    this.#become(STOPPED);
  }

  async #play(choose: (tracks: readonly BumperFile[]) => BumperFile | undefined): Promise<boolean> {
    if (!this.#allowed) return false;
    const track = choose(this.#ports.tracks());
    if (!track) {
      this.#wanted = false;
      return false;
    }
    const started = { trackId: track.id, generation: randomUUID() };
    this.#become({ status: 'starting', ...started });
    const { promise: givenUp, resolve } = Promise.withResolvers<void>();
    this.#giveUp = resolve;
    try {
      await Promise.race([this.#ports.output.start(started.generation), givenUp]);
    } catch (error) {
      this.#wanted = false;
      await this.#silence();
      throw error;
    }
    if (!this.#allowed) {
      await this.#silence();
      return false;
    }
    this.#become({ status: 'playing', ...started });
    return true;
  }
}
