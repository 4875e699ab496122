import { reportFault } from '../../../platform/faults.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { dropOldest } from './drop-oldest.ts';

const LIFETIME_MS = 10 * 60_000;
/** Phones look every 15 s: whoever hasn't for so long looks for something else, or has gone. */
const LONGEST_WAIT_MS = 20_000;
const SHORTEST_REST_MS = 2_000;
const LONGEST_REST_MS = 60_000;
const MOST_KEPT = 1_000;

/** What is known of an answer now. */
export interface Asked<Answer> {
  /** An old one counts until there is another. */
  readonly answer: Answer | null;
  /** Settles when the source has answered, or has failed. Null: nothing is to be waited for. */
  readonly coming: Promise<void> | null;
}

interface Question<Answer> {
  /** Who waits for its turn. */
  readonly guests: Set<string>;
  readonly search: () => Promise<Answer>;
  lookedAt: number;
  answer: Answer | null;
  /** Before that it isn't asked anew. */
  expiresAt: number;
  /** How many others had been answered when it failed; null: it hasn't. */
  failedAfter: number | null;
  /** After it alone has failed. */
  rest: Rest | null;
  /** Null: neither waiting for its turn nor under way. */
  asked: PromiseWithResolvers<void> | null;
}

/** After a failure nothing is asked for a while, longer each time. */
interface Rest {
  readonly until: number;
  readonly lengthMs: number;
}

/**
 * Asks one source for all guests together. What has begun ends, also when nobody waits for it any more: phones look again,
 * and then the answer is there. When there are more questions than the source can answer, whoever was served longest ago
 * comes first, with what he looked for last: neither one phone nor thirty can keep it from the others.
 */
export class SharedSearches<Answer> {
  readonly #mostAtOnce: number;
  readonly #now: () => number;
  /** The latest look last. */
  readonly #questions = new Map<string, Question<Answer>>();
  readonly #waiting = new Set<Question<Answer>>();
  #underWay = 0;
  #answered = 0;
  #rest: Rest | null = null;
  /** Counts the questions that were begun, and tells of each guest which was his last. */
  #turn = 0;
  readonly #turns = new Map<string, number>();

  constructor(mostAtOnce: number, now: () => number) {
    this.#mostAtOnce = mostAtOnce;
    this.#now = now;
  }

  /** A look of this guest: it keeps the question waiting. */
  ask(text: string, guestId: string, search: () => Promise<Answer>): Asked<Answer> {
    const now = this.#now();
    const question = this.#questions.get(text) ?? newQuestion(search);
    this.#questions.delete(text);
    this.#questions.set(text, question);
    dropOldest(this.#questions, MOST_KEPT);
    const isWaiting = this.#waiting.delete(question);
    if (isWaiting || (question.asked === null && question.expiresAt <= now)) {
      question.lookedAt = now;
      question.guests.add(guestId);
      question.asked ??= Promise.withResolvers();
      this.#waiting.add(question);
      this.#begin();
    }
    const isPutOff = this.#isResting && this.#waiting.has(question);
    return { answer: question.answer, coming: isPutOff ? null : (question.asked?.promise ?? null) };
  }

  /** The next look asks anew. Until then the answer counts. */
  expire(text: string): void {
    const question = this.#questions.get(text);
    if (question) question.expiresAt = 0;
  }

  get #isResting(): boolean {
    return this.#rest !== null && this.#rest.until > this.#now();
  }

  #begin(): void {
    while (this.#underWay < this.#mostAtOnce && !this.#isResting) {
      const next = this.#next();
      if (!next) return;
      this.#waiting.delete(next);
      void this.#search(next);
    }
  }

  #next(): Question<Answer> | null {
    const gone = this.#now() - LONGEST_WAIT_MS;
    let next: { readonly question: Question<Answer>; readonly turn: number } | null = null;
    for (const question of this.#waiting) {
      if (question.lookedAt <= gone) {
        this.#waiting.delete(question);
        question.guests.clear();
        question.asked = null;
        continue;
      }
      const turn = Math.min(...[...question.guests].map((guest) => this.#turns.get(guest) ?? 0));
      if (next === null || turn <= next.turn) next = { question, turn };
    }
    return next?.question ?? null;
  }

  async #search(question: Question<Answer>): Promise<void> {
    const rest = this.#rest;
    this.#underWay += 1;
    this.#turn += 1;
    for (const guest of question.guests) {
      this.#turns.delete(guest);
      this.#turns.set(guest, this.#turn);
    }
    dropOldest(this.#turns, MOST_KEPT);
    question.guests.clear();
    try {
      question.answer = await question.search();
      question.expiresAt = this.#now() + LIFETIME_MS;
      question.failedAfter = null;
      question.rest = null;
      this.#answered += 1;
      this.#rest = null;
    } catch (error) {
      if (!(error instanceof Refusal)) reportFault(error);
      this.#failed(question, rest);
    }
    this.#underWay -= 1;
    question.asked?.resolve();
    question.asked = null;
    this.#begin();
  }

  /** `rest`: the source's last one before the question began. */
  #failed(question: Question<Answer>, rest: Rest | null): void {
    const { failedAfter } = question;
    question.failedAfter = this.#answered;
    if (failedAfter !== null && failedAfter !== this.#answered) {
      // The source answers others: it is this question that it has trouble with.
      question.rest = this.#restAfter(question.rest);
      question.expiresAt = question.rest.until;
    } else if (this.#rest === rest) {
      // Those that fail together are one failure.
      this.#rest = this.#restAfter(rest);
    }
  }

  #restAfter(last: Rest | null): Rest {
    const lengthMs = last ? Math.min(2 * last.lengthMs, LONGEST_REST_MS) : SHORTEST_REST_MS;
    return { until: this.#now() + lengthMs, lengthMs };
  }
}

function newQuestion<Answer>(search: () => Promise<Answer>): Question<Answer> {
  return {
    guests: new Set(),
    search,
    lookedAt: 0,
    answer: null,
    expiresAt: 0,
    failedAfter: null,
    rest: null,
    asked: null,
  };
}
