import { randomUUID } from 'node:crypto';
import type { GuestOperation } from '../../src/remote/guest-operations.ts';
import { type Answer, json, Refused } from '../service/exchange.ts';

export interface RelayGuestCall {
  readonly requestId: string;
  readonly operation: GuestOperation;
  readonly payload: Readonly<Record<string, unknown>>;
  readonly session?: string;
}

export interface RelayGuestReply {
  readonly requestId: string;
  readonly status: number;
  readonly body: unknown;
}

const MOST_CALLS = 8;
/** Of a whole answer to a poll, less what stands around the calls. */
const MOST_BYTES = 524_288 - 256;
/** Phones wait no longer. */
const LONGEST_CALL_MS = 20_000;
/** A host that answers the calls of a poll, or tries to reconnect, counts as being there for so long. */
const AWAY_AFTER_MS = 10_000;

/** The calls of one room's phones, on their way to the host and back. */
export class GuestCalls {
  readonly #queue: RelayGuestCall[] = [];
  readonly #asking = new Map<string, PromiseWithResolvers<Answer>>();
  #polls = 0;
  #wakePoll: (() => void) | null = null;
  #lastHeard = 0;

  get hostIsThere(): boolean {
    return this.#wakePoll !== null || Date.now() - this.#lastHeard < AWAY_AFTER_MS;
  }

  async ask(call: Omit<RelayGuestCall, 'requestId'>, gone: AbortSignal): Promise<Answer> {
    const requestId = randomUUID();
    const asking = Promise.withResolvers<Answer>();
    const giveUp = () => asking.reject(new Refused(504, 'The host has not answered.'));
    const timer = setTimeout(giveUp, LONGEST_CALL_MS);
    gone.addEventListener('abort', giveUp);
    this.#asking.set(requestId, asking);
    this.#queue.push({ requestId, ...call });
    this.#wakePoll?.();
    try {
      return await asking.promise;
    } finally {
      clearTimeout(timer);
      this.#asking.delete(requestId);
      const place = this.#queue.findIndex((waiting) => waiting.requestId === requestId);
      if (place >= 0) this.#queue.splice(place, 1);
    }
  }

  /** What a poll is answered with, at once or when the first call comes. */
  async poll(longestMs: number, gone: AbortSignal): Promise<readonly RelayGuestCall[]> {
    this.#polls += 1;
    const poll = this.#polls;
    // The line of an earlier one may be dead: it gets nothing more.
    this.#wakePoll?.();
    if (this.#queue.length === 0) await this.#firstCall(longestMs, gone);
    this.#lastHeard = Date.now();
    return poll === this.#polls && !gone.aborted ? this.#takeBatch() : [];
  }

  async #firstCall(longestMs: number, gone: AbortSignal): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(resolve, longestMs);
    gone.addEventListener('abort', () => resolve());
    this.#wakePoll = resolve;
    await promise;
    clearTimeout(timer);
    if (this.#wakePoll === resolve) this.#wakePoll = null;
  }

  #takeBatch(): readonly RelayGuestCall[] {
    let bytes = 0;
    let count = 0;
    for (const call of this.#queue.slice(0, MOST_CALLS)) {
      bytes += Buffer.byteLength(JSON.stringify(call)) + 1;
      if (bytes > MOST_BYTES) break;
      count += 1;
    }
    return this.#queue.splice(0, count);
  }

  /** False when nobody waits for any of them, as when they come for the second time. */
  reply(replies: readonly RelayGuestReply[]): boolean {
    this.#lastHeard = Date.now();
    const awaited = replies.filter(({ requestId }) => this.#asking.has(requestId));
    for (const { requestId, status, body } of awaited) this.#asking.get(requestId)?.resolve(json(body, status));
    return awaited.length > 0;
  }

  /** Whose call the host has taken, but not answered, waits in vain. */
  giveUpTaken(): void {
    const queued = new Set(this.#queue.map(({ requestId }) => requestId));
    for (const [requestId, { reject }] of this.#asking) {
      if (!queued.has(requestId)) reject(new Refused(504, 'The host has not answered.'));
    }
  }

  end(): void {
    this.#wakePoll?.();
    for (const { reject } of this.#asking.values()) reject(new Refused(410, 'The room has ended.'));
  }
}
