interface Kept<Answer> {
  readonly answer: Promise<Answer>;
  until: number;
}

/** Answers that hold for a while. Who asks for the same meanwhile waits for the same one. */
export class KeptAnswers<Answer> {
  readonly #most: number;
  readonly #lifetimeOf: (answer: Answer) => number;
  /** What was used last comes last. */
  readonly #kept = new Map<string, Kept<Answer>>();

  constructor(most: number, lifetimeOf: (answer: Answer) => number) {
    this.#most = most;
    this.#lifetimeOf = lifetimeOf;
  }

  /** `find` never fails. */
  get(key: string, find: () => Promise<Answer>): Promise<Answer> {
    const known = this.#kept.get(key);
    this.#kept.delete(key);
    const kept = known && known.until > performance.now() ? known : this.#keep(find);
    this.#kept.set(key, kept);
    for (const oldest of this.#kept.keys()) if (this.#kept.size > this.#most) this.#kept.delete(oldest);
    return kept.answer;
  }

  #keep(find: () => Promise<Answer>): Kept<Answer> {
    const kept = { answer: find(), until: Number.POSITIVE_INFINITY };
    void kept.answer.then((answer) => {
      kept.until = performance.now() + this.#lifetimeOf(answer);
    });
    return kept;
  }
}
