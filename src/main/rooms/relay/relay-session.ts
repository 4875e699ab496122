import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import { watchOwnAddresses } from '../../../machine/own-addresses.ts';
import { reportFault } from '../../../platform/faults.ts';
import type { RelayedReply } from './answer-relayed-call.ts';
import type { RelayAccess } from './relay-access.ts';
import { type RelayedCall, readCalls } from './relay-records.ts';
import { RelayFailure, type RelayRequests } from './relay-requests.ts';
import type { RelayedGuests } from './relayed-guests.ts';
import { RoomOnRelay } from './room-on-relay.ts';
import { type SendingReplies, sendReplies } from './send-replies.ts';

/** The relay holds a poll for up to 25 s. */
const POLL_MS = 30_000;
/** A poll that isn't refused by then is being held. */
const REFUSAL_MS = 1_000;
const LEAST_PAUSE_MS = 100;
const LONGEST_RETRY_PAUSE_MS = 15_000;
/** An answer that is to reach the relay after the next poll starts so much later. */
const BEHIND_POLL_MS = 100;
const FIRST_TRY_PAUSE_MS = 10_000;
const LONGEST_TRY_PAUSE_MS = 10 * 60 * 1000;

export interface SessionNews {
  connected(): void;
  reconnecting(): void;
  /** It can't go on: its guests are out, and it has to be closed. */
  failed(failure: unknown): void;
}

/** The guests can't take part before the application starts anew. */
export class ShowRecoveryError extends Error {}

/** One session of the internet room, from the host's start until he ends it. */
export class RelaySession {
  readonly room: RoomOnRelay;
  readonly #relay: RelayRequests;
  readonly #access: RelayAccess;
  readonly #news: SessionNews;
  readonly #ending = new AbortController();
  #guests: RelayedGuests | null = null;
  #late: RelayedReply[] = [];
  #isSendingLate = false;
  /**
   * The relay has refused an answer. Either its phone has gone, or the relay wants all answers before the next poll. Until
   * that is known, only what is ready goes before: to wait for a search each time keeps a full house out.
   */
  #sendsFirst = false;
  #isTrying = false;
  /** In a row. After the first the relay gets all answers before the next poll, until it has taken a late one. */
  #refusedTries = 0;
  #nextTryAt = 0;
  #isAway = false;
  #retries = 0;
  #pause = new AbortController();

  constructor(relay: RelayRequests, access: RelayAccess, code: string, news: SessionNews) {
    this.room = new RoomOnRelay(access, relay.origin, code);
    this.#relay = relay;
    this.#access = access;
    this.#news = news;
  }

  /** Look at it after every wait: whatever goes on has to stop. */
  get isOver(): boolean {
    return this.#ending.signal.aborted;
  }

  get guests(): RelayedGuests | null {
    return this.#guests;
  }

  /** Something that `cutOff` and `close` have to end. */
  get holdsAnything(): boolean {
    return this.#guests !== null || this.room.opened !== null || this.room.isUncertain;
  }

  async open(admitGuests: () => RelayedGuests): Promise<void> {
    await this.#access.begin(this.#ending.signal);
    if (this.isOver) return;
    try {
      this.#guests = admitGuests();
    } catch (cause) {
      throw new ShowRecoveryError('The guests of the show are unavailable.', { cause });
    }
    await this.room.open(this.#ending.signal);
  }

  /** Answers the guests until the session is over. Never fails. */
  async serve(): Promise<void> {
    const stopWatching = watchOwnAddresses(() => {
      this.#relay.followAddresses();
      this.#retries = 0;
      this.#pause.abort();
    });
    await Promise.all([this.#answerGuests(), this.#access.keep(this.#ending.signal)]);
    stopWatching();
  }

  /** All guests are out at once, and everything stops. False: call it again, it isn't written down yet. */
  cutOff(): boolean {
    this.#ending.abort();
    try {
      this.#guests?.close();
      this.#guests = null;
      return true;
    } catch (error) {
      reportFault(error);
      return false;
    }
  }

  async #answerGuests(): Promise<void> {
    while (!this.isOver) {
      try {
        await this.#answerNextCalls();
        this.#retries = 0;
      } catch (error) {
        this.#tellOf(error);
        const pause = Math.min(1000 * 2 ** this.#retries, LONGEST_RETRY_PAUSE_MS);
        this.#retries += 1;
        await this.#rest(pause);
      }
    }
  }

  /** Ends the session when it can't go on. */
  #tellOf(failure: unknown): void {
    if (this.isOver) return;
    if (failure instanceof RelayFailure && (failure.retryable || failure.code === 409)) {
      this.#isAway = true;
      this.#news.reconnecting();
    } else {
      this.cutOff();
      this.#news.failed(failure);
    }
  }

  async #answerNextCalls(): Promise<void> {
    const { opened } = this.room;
    if (!opened || !this.#guests || opened.expiresAt <= Date.now()) throw new RelayFailure(false, 0);
    const calls = readCalls(await this.#poll(), opened);
    if (this.isOver) return;
    this.#isAway = false;
    this.#news.connected();
    if (calls.length === 0) return this.#rest(Math.max(opened.pollAfterMs, LEAST_PAUSE_MS));
    const tried = calls.find((call) => this.#canTryWith(call));
    let ready: RelayedReply[] | null = [];
    const answers: Promise<RelayedReply>[] = [];
    for (const call of calls) {
      if (call === tried) continue;
      const answer = this.#guests.answer(call);
      answers.push(answer);
      answer.then((reply) => {
        if (ready) ready.push(reply);
        else this.#sendLate(reply);
      }, reportFault);
      // The song and the host's clicks come between any two of them.
      await nextTurn();
      if (this.isOver) return;
    }
    const replies = this.#refusedTries === 0 ? ready : await Promise.all(answers);
    ready = null;
    const sending = this.#send(replies, {
      sent: this.#news.connected,
      retrying: this.#news.reconnecting,
      refused: () => {
        this.#sendsFirst = true;
      },
    });
    if (tried) this.#tryWith(tried, sending).catch(reportFault);
    if (this.#sendsFirst) return sending;
    // The next calls are on their way meanwhile: on a slow line everybody would wait for both.
    sending.catch((error: unknown) => this.#tellOf(error));
  }

  async #poll(): Promise<unknown> {
    const polled = new AbortController();
    if (this.#isAway) this.#findAgain(AbortSignal.any([this.#ending.signal, polled.signal])).catch(() => {});
    try {
      return await this.room.ask('poll', {}, POLL_MS, this.#ending.signal);
    } finally {
      polled.abort();
    }
  }

  /** As long as no guest asks for anything, no poll tells that the relay is back, and the room's code would stay away. */
  async #findAgain(polling: AbortSignal): Promise<void> {
    await wait(REFUSAL_MS, null, { signal: polling });
    await this.room.confirm(polling);
    if (!polling.aborted) this.#news.connected();
  }

  /** A search or a photo takes its time, and keeps nobody else waiting as long as the relay takes its answer. */
  #sendLate(reply: RelayedReply): void {
    this.#late.push(reply);
    if (!this.#isSendingLate) this.#sendAllLate().catch(reportFault);
  }

  async #sendAllLate(): Promise<void> {
    this.#isSendingLate = true;
    while (this.#late.length > 0 && !this.isOver) {
      const replies = this.#late;
      this.#late = [];
      await this.#sendAfterPoll(replies, () => {});
    }
    this.#isSendingLate = false;
  }

  /** Phones ask for the show again and again: that answer is missed least. */
  #canTryWith({ operation }: RelayedCall): boolean {
    return operation === 'snapshot' && this.#sendsFirst && !this.#isTrying && performance.now() >= this.#nextTryAt;
  }

  /** Who has only just asked is still there: when the relay refuses his answer after the next poll, it wants it before. */
  async #tryWith(call: RelayedCall, sendingOthers: Promise<void>): Promise<void> {
    this.#isTrying = true;
    await sendingOthers.catch(() => {});
    await wait(BEHIND_POLL_MS);
    if (!this.#guests) return;
    await this.#sendAfterPoll([await this.#guests.answer(call)], () => {
      // The phone may have gone in this very moment.
      this.#nextTryAt =
        performance.now() + Math.min(FIRST_TRY_PAUSE_MS * 2 ** this.#refusedTries, LONGEST_TRY_PAUSE_MS);
      this.#refusedTries += 1;
    });
    this.#isTrying = false;
  }

  /** Whether the room is connected shows in its polls. The phone asks what became of its wish. */
  async #sendAfterPoll(replies: readonly RelayedReply[], refused: () => void): Promise<void> {
    await this.#send(replies, {
      sent: () => {
        this.#sendsFirst = false;
        this.#refusedTries = 0;
        this.#nextTryAt = 0;
      },
      retrying() {},
      refused: () => {
        this.#sendsFirst = true;
        refused();
      },
    }).catch(() => {});
  }

  #send(replies: readonly RelayedReply[], sending: SendingReplies): Promise<void> {
    return sendReplies(this.room, replies, this.#ending.signal, sending);
  }

  /** Ends early with the session, and when the computer's addresses change. */
  async #rest(longestMs: number): Promise<void> {
    this.#pause = new AbortController();
    const signal = AbortSignal.any([this.#ending.signal, this.#pause.signal]);
    await wait(longestMs, null, { signal }).catch(() => {});
  }
}
