import { askService, ServiceError } from '../../../machine/ask-service.ts';
import { NeverHeard, ServiceConnections } from '../../../machine/service-connections.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** 512 KiB. */
const LARGEST_ANSWER = 524_288;
/** The answer is at fault, and would be the next time. */
const FOR_GOOD = ['type', 'length'];

export class RelayFailure extends Refusal {
  readonly retryable: boolean;
  /** The status of the answer; 0: there was none that counts. */
  readonly code: number;

  constructor(retryable: boolean, code: number, cause: unknown = null) {
    super('The internet session connection is unavailable.', { cause });
    this.retryable = retryable;
    this.code = code;
  }

  /** The relay doesn't know this computer, or no longer. */
  get isAccessRefused(): boolean {
    return this.code === 401 || this.code === 403;
  }
}

export interface RelayQuestion {
  readonly path: string;
  /** Null: we have no access yet, and say where we come from instead. */
  readonly ownerToken: string | null;
  /** As JSON text. */
  readonly body: string;
  readonly longestMs: number;
  readonly signal: AbortSignal | null;
  readonly largestAnswer?: number;
}

/** Asks the relay. Whatever goes wrong is a `RelayFailure`. */
export class RelayRequests {
  readonly origin: string;
  readonly #isDiscoverable: () => boolean;
  readonly #connections = new ServiceConnections();

  /** `isDiscoverable`: the relay may suggest the room to phones at the same internet connection. */
  constructor(origin: string, isDiscoverable: () => boolean) {
    this.origin = origin;
    this.#isDiscoverable = isDiscoverable;
  }

  /** Undefined: the relay had nothing to say. */
  async post(question: RelayQuestion): Promise<unknown> {
    while (true) {
      try {
        return await this.#ask(question);
      } catch (error) {
        if (error instanceof RelayFailure) throw error;
        const isService = error instanceof ServiceError;
        if (isService && error.cause instanceof NeverHeard) continue;
        throw new RelayFailure(!(isService && FOR_GOOD.includes(error.reason)), 0, error);
      }
    }
  }

  /** This computer has other addresses: what waits for an answer is asked anew. */
  followAddresses(): void {
    this.#connections.connectAnew();
  }

  close(): void {
    this.#connections.close();
  }

  async #ask({ path, ownerToken, largestAnswer = LARGEST_ANSWER, ...question }: RelayQuestion): Promise<unknown> {
    const headers = {
      ...(ownerToken === null ? { origin: this.origin } : { authorization: `Bearer ${ownerToken}` }),
      'content-type': 'application/json',
      accept: 'application/json',
      'x-qmr-room-discovery': this.#isDiscoverable() ? 'yes' : 'no',
    };
    await using reply = await askService(
      { ...question, address: this.origin + path, method: 'POST', headers, longestSilenceMs: null, redirects: null },
      this.#connections.send,
    );
    const { status } = reply;
    if (status < 200 || status > 299) throw new RelayFailure(status === 429 || status >= 500, status);
    return status === 204 ? undefined : await reply.json({ types: ['application/json'], largest: largestAnswer });
  }
}
