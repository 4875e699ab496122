import { randomUUID } from 'node:crypto';
import { NoNewAccess, type RelayAccess } from './relay-access.ts';
import { type RelayRoom, readRoom } from './relay-records.ts';
import { RelayFailure } from './relay-requests.ts';

const OPEN_MS = 10_000;
const END_MS = 5_000;
/** The relay has no such room, or doesn't know this computer any more: there is nothing that we could end. */
const GONE = [401, 403, 404, 410];

/** The room that the relay keeps for one session. */
export class RoomOnRelay {
  readonly #access: RelayAccess;
  readonly #relayOrigin: string;
  readonly #code: string;
  /** With the same one the relay opens no second room. */
  readonly #openId = randomUUID();
  /** We have asked for a room, and don't know whether there is one. */
  #isUncertain = false;
  #opened: RelayRoom | null = null;

  constructor(access: RelayAccess, relayOrigin: string, code: string) {
    this.#access = access;
    this.#relayOrigin = relayOrigin;
    this.#code = code;
  }

  /** Null: there is none, as far as we know. */
  get opened(): RelayRoom | null {
    return this.#opened;
  }

  get isUncertain(): boolean {
    return this.#isUncertain;
  }

  async open(signal: AbortSignal): Promise<void> {
    this.#isUncertain = true;
    try {
      await this.#open(OPEN_MS, signal);
    } catch (error) {
      const isRefused = error instanceof RelayFailure && !error.retryable && error.code >= 400;
      if (isRefused || error instanceof NoNewAccess) this.#isUncertain = false;
      throw error;
    }
  }

  /** Fails unless the relay still has it. Asked for the same room again, it answers at once and opens nothing. */
  async confirm(signal: AbortSignal): Promise<void> {
    const { generation } = await this.#askForRoom(OPEN_MS, signal);
    if (generation !== this.#opened?.generation) throw new RelayFailure(false, 0);
  }

  /** `more`: what the question has besides the room. */
  ask(action: string, more: object, longestMs: number, signal: AbortSignal | null): Promise<unknown> {
    if (!this.#opened) throw new RelayFailure(false, 0);
    const { roomId, generation } = this.#opened;
    return this.#access.ask(action, { roomId, generation, ...more }, longestMs, signal);
  }

  /** Fails when the relay hasn't confirmed it: then it has to be tried again. */
  async close(): Promise<void> {
    if (this.#isUncertain) {
      // The answer to the first question may have been lost. A code that is taken by now was never ours.
      await unless([...GONE, 409], this.#open(END_MS, null));
      this.#isUncertain = false;
    }
    if (this.#opened) await unless(GONE, this.ask('close', {}, END_MS, null));
    this.#opened = null;
  }

  async #open(longestMs: number, signal: AbortSignal | null): Promise<void> {
    this.#opened = await this.#askForRoom(longestMs, signal);
    this.#isUncertain = false;
  }

  async #askForRoom(longestMs: number, signal: AbortSignal | null): Promise<RelayRoom> {
    const asked = { slug: this.#code, openId: this.#openId };
    return readRoom(await this.#access.ask('open', asked, longestMs, signal), this.#code, this.#relayOrigin);
  }
}

async function unless(codes: readonly number[], asked: Promise<unknown>): Promise<void> {
  try {
    await asked;
  } catch (error) {
    if (!(error instanceof RelayFailure && codes.includes(error.code))) throw error;
  }
}
