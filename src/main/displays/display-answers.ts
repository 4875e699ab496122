import { randomUUID } from 'node:crypto';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';

export interface DisplayAnswer {
  readonly id: string;
  readonly ok: boolean;
  /** Whatever else the page says, unparsed. */
  readonly [field: string]: unknown;
}

interface Waiting {
  answer(answer: DisplayAnswer): void;
  fail(error: Refusal): void;
}

/** Questions to the singer display's page, each of which it answers once by its id. */
export class DisplayAnswers {
  readonly #waiting = new Map<string, Waiting>();
  readonly #patienceMs: number;

  constructor(patienceMs: number) {
    this.#patienceMs = patienceMs;
  }

  get waiting(): number {
    return this.#waiting.size;
  }

  /** `late`: the sentence with which it fails when no answer comes. */
  async ask(send: (id: string) => void, late: string): Promise<DisplayAnswer> {
    const id = randomUUID();
    const { promise, resolve, reject } = Promise.withResolvers<DisplayAnswer>();
    this.#waiting.set(id, { answer: resolve, fail: reject });
    const timer = setTimeout(() => reject(new Refusal(late)), this.#patienceMs).unref();
    try {
      send(id);
      return await promise;
    } finally {
      clearTimeout(timer);
      this.#waiting.delete(id);
    }
  }

  /** `value`: as the page sent it. What nobody waits for is ignored. */
  readonly hear = (value: unknown): void => {
    if (!isRecord(value) || typeof value.id !== 'string' || typeof value.ok !== 'boolean') return;
    this.#waiting.get(value.id)?.answer({ ...value, id: value.id, ok: value.ok });
  };

  /** Nobody will answer any more. */
  failAll(sentence: string): void {
    for (const { fail } of this.#waiting.values()) fail(new Refusal(sentence));
  }
}
