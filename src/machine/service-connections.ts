import type { ClientRequest, IncomingMessage } from 'node:http';
import { Agent, request } from 'node:https';
import { Readable } from 'node:stream';
import { errorCode } from '../shared/failure.ts';
import type { SendQuestion } from './ask-service.ts';
import { ownAddresses } from './own-addresses.ts';

/** After so long the system begins to ask whether the other side is still there. */
const LONGEST_SILENCE_MS = 5_000;
/** What has no answer by then is being held back, or is on a dead connection. */
const SOON_MS = 1_000;

/**
 * Connections to a service that holds its answers back for long. `fetch` can't be told that the computer has other
 * addresses, and would wait on in vain.
 */
export class ServiceConnections {
  readonly #agent = new Agent({ keepAlive: true, keepAliveMsecs: LONGEST_SILENCE_MS });
  /** What is under way, and since when. */
  readonly #asked = new Map<ClientRequest, number>();

  /** For `askService`. What fails with `NeverHeard` can be asked again. */
  readonly send: SendQuestion = (address, { method, headers, body, signal }) => {
    const { promise, resolve, reject } = Promise.withResolvers<Response>();
    const question = request(address, { agent: this.#agent, method, headers, signal });
    this.#asked.set(question, performance.now());
    question.on('close', () => this.#asked.delete(question));
    question.on('response', (message) => {
      try {
        resolve(responseOf(message));
      } catch (error) {
        message.destroy();
        reject(error);
      }
    });
    question.on('error', (error) => {
      // The other side had closed the resting connection just when it was taken up again.
      reject(question.reusedSocket && errorCode(error) === 'ECONNRESET' ? new NeverHeard() : error);
    });
    question.end(body ?? undefined);
    return promise;
  };

  /**
   * For a computer whose addresses have changed. Also connections from an address that it still has may be dead, as when a
   * telephone takes the place of the venue's network: what waits is asked again at once, on new ones.
   */
  connectAnew(): void {
    for (const resting of Object.values(this.#agent.freeSockets).flat()) resting?.destroy();
    const addresses = ownAddresses();
    for (const [question, since] of this.#asked) {
      const from = question.socket?.localAddress;
      const isGone = from !== undefined && !addresses.has(from);
      if (isGone || performance.now() - since > SOON_MS) question.destroy(new NeverHeard());
    }
  }

  close(): void {
    this.#agent.destroy();
  }
}

/** The service hasn't answered, and won't on that connection. */
export class NeverHeard extends Error {}

const WITHOUT_BODY = [204, 205, 304];

function responseOf(message: IncomingMessage): Response {
  const { statusCode: status = 0, headersDistinct } = message;
  const headers = Object.entries(headersDistinct).flatMap(([name, values = []]) =>
    values.map((value): [string, string] => [name, value]),
  );
  if (WITHOUT_BODY.includes(status)) {
    message.resume();
    return new Response(null, { status, headers });
  }
  return new Response(Readable.toWeb(message) as ReadableStream, { status, headers });
}
