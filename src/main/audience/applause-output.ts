/*
 * Asks a page to play applause and limits how many recordings run at once. A request first counts
 * as waiting for its answer, then as a timer in `#sounding` for as long as the page says the
 * recording lasts. `hear` takes in the answers that `play` waits for, and `clear` gives up both
 * kinds.
 */
import type { ApplauseRequest } from '../../bridges/display-sounds.ts';
import { Refusal } from '../../shared/refusal.ts';
import { DisplayAnswers } from '../displays/display-answers.ts';

const PATIENCE_MS = 8_000;
const MOST_AT_ONCE = 3;
const MAX_ERROR = 300;
const SHORTEST_MS = 3_000;
const LONGEST_MS = 15_000;

/** Applause on the singer display: three recordings at once, each counted until its own end. */
export class ApplauseOutput {
  readonly #answers = new DisplayAnswers(PATIENCE_MS);
  readonly #sounding = new Set<NodeJS.Timeout>();
  readonly #send: (request: ApplauseRequest) => void;

  /** `send` throws when no page listens. */
  constructor(send: (request: ApplauseRequest) => void) {
    this.#send = send;
  }

  readonly hear = this.#answers.hear;

  /** Resolves when it is heard. */
  async play(volume: number, outputId: string): Promise<void> {
    // Waiting requests count too, or several made before the first answer would all pass. With one
    // waiting and two sounding, 1 + 2 reaches the limit and the next is refused.
    if (this.#answers.waiting + this.#sounding.size >= MOST_AT_ONCE) {
      throw new Refusal('Three applause tracks are already playing.');
    }
    const { ok, error, durationMs } = await this.#answers.ask(
      (id) => this.#send({ id, volume, outputId }),
      'The singer player did not confirm applause playback.',
    );
    if (!ok) {
      throw new Refusal((typeof error === 'string' && error.slice(0, MAX_ERROR)) || 'Could not play applause.');
    }
    // Written as a negated range so that NaN, which fails both comparisons, is refused as well.
    if (typeof durationMs !== 'number' || !(durationMs >= SHORTEST_MS && durationMs <= LONGEST_MS)) {
      throw new Refusal('The applause player returned an invalid duration.');
    }
    const timer = setTimeout(() => this.#sounding.delete(timer), durationMs).unref();
    this.#sounding.add(timer);
  }

  /** Nothing of it is heard any more. */
  clear(): void {
    for (const timer of this.#sounding) clearTimeout(timer);
    this.#sounding.clear();
    this.#answers.failAll('The singer player closed.');
  }
}
