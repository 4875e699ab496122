import type { PhotoRequest } from '../../bridges/display-photo.ts';
import { Refusal } from '../../shared/refusal.ts';
import { DisplayAnswers } from '../displays/display-answers.ts';

const PATIENCE_MS = 8_000;
const SHOWN_MS = 10_000;

/** Photos on the singer display, one after the other. */
export class PhotoDisplayOutput {
  readonly #answers = new DisplayAnswers(PATIENCE_MS);
  readonly #send: (request: PhotoRequest) => void;
  readonly #normalize: (dataUrl: string) => Promise<string>;
  #isComing = false;
  #busyUntil = 0;

  /** `send` throws when no page listens. */
  constructor(send: (request: PhotoRequest) => void, normalize: (dataUrl: string) => Promise<string>) {
    this.#send = send;
    this.#normalize = normalize;
  }

  readonly hear = this.#answers.hear;

  /** Resolves when it is seen. `dataUrl`: as the guest sent it. */
  async show(dataUrl: string): Promise<void> {
    if (this.#isComing || performance.now() < this.#busyUntil) {
      throw new Refusal('A photo is already being shown. Try again shortly.');
    }
    // Also while it is being read: the next one would come first otherwise.
    this.#isComing = true;
    try {
      const normalized = await this.#normalize(dataUrl);
      const { ok } = await this.#answers.ask(
        (id) => this.#send({ id, dataUrl: normalized }),
        'The singer display did not confirm the photo.',
      );
      if (!ok) throw new Refusal('The singer display could not show the photo.');
      this.#busyUntil = performance.now() + SHOWN_MS;
    } finally {
      this.#isComing = false;
    }
  }

  clear(): void {
    this.#busyUntil = 0;
    this.#answers.failAll('The singer display closed.');
  }
}
