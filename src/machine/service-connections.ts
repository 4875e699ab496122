import type { IncomingMessage } from 'node:http';
import { Agent, request } from 'node:https';
import { Readable } from 'node:stream';
import { errorCode } from '../shared/failure.ts';
import type { SendQuestion } from './ask-service.ts';
import { ownAddresses } from './own-addresses.ts';

/** After so long the system begins to ask whether the other side is still there. */
const LONGEST_SILENCE_MS = 5_000;

/**
 * Connections to a service that holds its answers back for long. `fetch` can't be told that the computer has another
 * address, and would wait on in vain.
 */
export class ServiceConnections {
  readonly #agent = new Agent({ keepAlive: true, keepAliveMsecs: LONGEST_SILENCE_MS });
  readonly #stranded = new WeakSet<object>();

  /** For `askService`. */
  readonly send: SendQuestion = async (address, question) => {
    try {
      return await this.#send(address, question);
    } catch (error) {
      if (question.signal.aborted || !this.#wasNeverHeard(error)) throw error;
      return await this.#send(address, question);
    }
  };

  /** Ends those whose own address is gone. What was asked on them is asked again at once. */
  endStranded(): void {
    const addresses = ownAddresses();
    const connections = [this.#agent.sockets, this.#agent.freeSockets].flatMap((all) => Object.values(all));
    for (const connection of connections.flatMap((some) => some ?? [])) {
      if (connection.localAddress === undefined || addresses.has(connection.localAddress)) continue;
      const reason = new Error('The address of this connection is gone.');
      this.#stranded.add(reason);
      connection.destroy(reason);
    }
  }

  close(): void {
    this.#agent.destroy();
  }

  #wasNeverHeard(error: unknown): boolean {
    return error instanceof Error && (this.#stranded.has(error) || error instanceof ClosedMeanwhile);
  }

  #send(address: URL, { method, headers, body, signal }: Parameters<SendQuestion>[1]): Promise<Response> {
    const { promise, resolve, reject } = Promise.withResolvers<Response>();
    const question = request(address, { agent: this.#agent, method, headers, signal });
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
      reject(question.reusedSocket && errorCode(error) === 'ECONNRESET' ? new ClosedMeanwhile() : error);
    });
    question.end(body ?? undefined);
    return promise;
  }
}

class ClosedMeanwhile extends Error {}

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
