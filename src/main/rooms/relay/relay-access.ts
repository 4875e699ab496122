import { setTimeout as wait } from 'node:timers/promises';
import { isSecret } from '../../../remote/credentials.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { ConnectionFileError, readConnection } from './connection-file.ts';
import { RelayFailure, type RelayRequests } from './relay-requests.ts';

const ACCESS_MS = 5_000;
const LARGEST_GRANT = 512;
/** So long before its end a grant is renewed, and a new session doesn't begin with it. */
const RENEWED_BEFORE_MS = 30_000;
const LEAST_PAUSE_MS = 10_000;
const LONGEST_PAUSE_MS = 60 * 60 * 1000;

const UNREADABLE_PROOF =
  'Could not open private room storage on this device. Check that your Melvane profile is writable.';

/** There is no new access: the relay has not heard what was to be asked with it. */
export class NoNewAccess extends RelayFailure {}

interface Grant {
  readonly token: string;
  readonly expiresAt: number;
}

export interface RelayAccessOptions {
  /** The path of the connection file. It counts more than access that the relay gives by itself. */
  readonly connectionFile: string;
  /** The secret of this installation. Null: only a connection file gives access. */
  readonly deviceProof: (() => Promise<string>) | null;
}

/** How this computer proves itself to the relay, also in a session that lasts longer than what the relay granted. */
export class RelayAccess {
  readonly #relay: RelayRequests;
  readonly #options: RelayAccessOptions;
  /** The token of the connection file. */
  #fileToken: string | null = null;
  #grant: Grant | null = null;

  constructor(relay: RelayRequests, options: RelayAccessOptions) {
    this.#relay = relay;
    this.#options = options;
  }

  /** False: it comes from a connection file, which only the host can renew. */
  get isAutomatic(): boolean {
    return this.#fileToken === null && this.#options.deviceProof !== null;
  }

  /** For a new session. */
  async begin(signal: AbortSignal): Promise<void> {
    this.#fileToken = null;
    try {
      const { ownerToken } = await readConnection(this.#options.connectionFile, this.#relay.origin);
      this.#fileToken = ownerToken;
    } catch (error) {
      if (!(error instanceof ConnectionFileError && error.missing) || !this.#options.deviceProof) throw error;
      if (this.#restMs() <= RENEWED_BEFORE_MS) await this.#renew(signal);
    }
  }

  /** Asks as the host of a room. `signal`: null when only the time may end it. */
  async ask(action: string, payload: object, longestMs: number, signal: AbortSignal | null): Promise<unknown> {
    const body = JSON.stringify(payload);
    const post = (ownerToken: string) =>
      this.#relay.post({ path: `/v1/relay/host/${action}`, ownerToken, body, longestMs, signal });
    const token = this.#fileToken ?? this.#grant?.token;
    if (token !== undefined) {
      try {
        return await post(token);
      } catch (error) {
        const isOver = error instanceof RelayFailure && error.isAccessRefused && this.#fileToken === null;
        if (!isOver) throw error;
      }
      // Another question may have renewed it meanwhile.
      if (this.#grant?.token === token) this.#grant = null;
    }
    return await post(this.#grant?.token ?? (await this.#renewOnTheWay(signal)));
  }

  /**
   * Renews what the relay granted until the session ends. Never fails: what is over is left to the next question, which
   * knows how long to wait for a relay that refuses.
   */
  async keep(session: AbortSignal): Promise<void> {
    while (this.#fileToken === null && !session.aborted) {
      const pause = Math.min(Math.max(this.#restMs() - RENEWED_BEFORE_MS, LEAST_PAUSE_MS), LONGEST_PAUSE_MS);
      await wait(pause, null, { signal: session }).catch(() => {});
      const restMs = this.#restMs();
      if (!session.aborted && restMs > 0 && restMs <= RENEWED_BEFORE_MS) await this.#renew(session).catch(() => {});
    }
  }

  #restMs(): number {
    return (this.#grant?.expiresAt ?? 0) - Date.now();
  }

  /** Only a relay that refuses ends a session: anything else may be over in a moment. */
  async #renewOnTheWay(signal: AbortSignal | null): Promise<string> {
    try {
      return await this.#renew(signal);
    } catch (error) {
      const { retryable, code } =
        error instanceof RelayFailure && error.code > 0 ? error : { retryable: true, code: 0 };
      throw new NoNewAccess(retryable, code, error);
    }
  }

  async #renew(signal: AbortSignal | null): Promise<string> {
    const { deviceProof } = this.#options;
    const proof = await deviceProof?.().catch(() => {
      throw new ConnectionFileError(UNREADABLE_PROOF);
    });
    if (!isSecret(proof)) throw new ConnectionFileError('Could not verify private room storage on this device.');
    const grant = readGrant(await this.#askForGrant(proof, signal));
    this.#grant = grant;
    return grant.token;
  }

  async #askForGrant(proof: string, signal: AbortSignal | null): Promise<unknown> {
    const post = (payload: object) =>
      this.#relay.post({
        path: '/v1/mobile/hosts',
        ownerToken: null,
        body: JSON.stringify(payload),
        longestMs: ACCESS_MS,
        signal,
        largestAnswer: LARGEST_GRANT,
      });
    try {
      return await post({ deviceProof: proof });
    } catch (error) {
      // Where no proof is taken, access comes without one.
      if (error instanceof RelayFailure && error.code === 400 && !signal?.aborted) return await post({});
      throw error;
    }
  }
}

function readGrant(answer: unknown): Grant {
  if (isRecord(answer) && hasExactKeys(answer, ['token', 'expiresAt'])) {
    const { token, expiresAt } = answer;
    const counts = typeof expiresAt === 'number' && Number.isSafeInteger(expiresAt) && expiresAt > Date.now();
    if (isSecret(token) && counts) return { token, expiresAt };
  }
  throw new RelayFailure(false, 0);
}
