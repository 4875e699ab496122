import { Refusal } from '../../../shared/refusal.ts';
import { dropOldest } from './drop-oldest.ts';

const MOST_WAITING = 200;
const MOST_KEPT = 400;

/**
 * Asks one source for all guests together. What has begun ends, also when nobody waits for it any more: phones ask again,
 * and then the answer is there.
 */
export class SharedSearches<Answer> {
  readonly #mostAtOnce: number;
  readonly #lifetimeOf: (answer: Answer) => number;
  readonly #now: () => number;
  readonly #answers = new Map<string, { readonly answer: Promise<Answer>; expiresAt: number }>();
  readonly #running = new Set<Promise<unknown>>();
  #waiting = 0;

  /** `lifetimeOf`: so many milliseconds an answer counts. What failed never does. */
  constructor(mostAtOnce: number, lifetimeOf: (answer: Answer) => number, now: () => number) {
    this.#mostAtOnce = mostAtOnce;
    this.#lifetimeOf = lifetimeOf;
    this.#now = now;
  }

  ask(question: string, search: () => Promise<Answer>): Promise<Answer> {
    const known = this.#answers.get(question);
    if (known && known.expiresAt > this.#now()) return known.answer;
    const asked = { answer: this.#inTurn(search), expiresAt: Number.POSITIVE_INFINITY };
    this.#answers.delete(question);
    this.#answers.set(question, asked);
    dropOldest(this.#answers, MOST_KEPT);
    asked.answer.then(
      (answer) => {
        asked.expiresAt = this.#now() + this.#lifetimeOf(answer);
      },
      () => {
        asked.expiresAt = 0;
      },
    );
    return asked.answer;
  }

  async #inTurn(search: () => Promise<Answer>): Promise<Answer> {
    if (this.#waiting >= MOST_WAITING) throw new Refusal('The search is busy. Try again.');
    this.#waiting += 1;
    while (this.#running.size >= this.#mostAtOnce) await Promise.race(this.#running);
    this.#waiting -= 1;
    const answer = search();
    const ended = answer.then(
      () => {},
      () => {},
    );
    this.#running.add(ended);
    void ended.then(() => this.#running.delete(ended));
    return answer;
  }
}
