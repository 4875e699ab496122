import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { realpath } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { finished } from 'node:stream';
import { type ControlDiscoveryRecord, profileIdentity } from '../../control/discovery.ts';
import { CONTROL_ERRORS, CONTROL_LIMITS, ControlError, INSTANCE_HEADERS } from '../../control/protocol.ts';
import { newSecret } from '../../machine/secrets.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import { Refusal } from '../../shared/refusal.ts';
import { publishDiscovery, withdrawDiscovery } from './publish-discovery.ts';

/** Gives the whole reply as JSON. It should end when the signal comes, and keeps its place until it does. */
export type AnswerControlRequest = (
  request: IncomingMessage,
  host: ControlDiscoveryRecord,
  signal: AbortSignal,
) => Promise<string>;

const MOST_CONNECTIONS = 32;
const BAD_REQUEST = 'HTTP/1.1 400 Bad Request\r\nConnection: close\r\nContent-Length: 0\r\n\r\n';

interface Listening {
  readonly server: Server;
  readonly host: ControlDiscoveryRecord;
}

/** Listens on this computer only, and lets in who knows the token that is published for this user. */
export class ControlServer {
  readonly #profileFolder: string;
  readonly #answer: AnswerControlRequest;
  readonly #reportFault: (error: unknown) => void;
  readonly #atWork = new Set<{ readonly ending: AbortController; readonly work: Promise<unknown> }>();
  #listening: Listening | null = null;

  constructor(profileFolder: string, answer: AnswerControlRequest, reportFault: (error: unknown) => void) {
    this.#profileFolder = profileFolder;
    this.#answer = answer;
    this.#reportFault = reportFault;
  }

  /** Null: it doesn't run. */
  get port(): number | null {
    return this.#listening?.host.port ?? null;
  }

  /** Not to be called while it runs, starts or stops. */
  async start(): Promise<void> {
    const profileDirectory = await realpath(this.#profileFolder);
    const server = createServer({
      maxHeaderSize: 8192,
      requestTimeout: CONTROL_LIMITS.deadlineMs,
      headersTimeout: CONTROL_LIMITS.deadlineMs,
      connectionsCheckingInterval: 1000,
      // Whoever leaves it out is refused like all who name another one.
      requireHostHeader: false,
    });
    server.maxConnections = MOST_CONNECTIONS;
    server.on('clientError', (_error, socket) => refuseConnection(socket as Socket));
    try {
      server.listen(0, '127.0.0.1');
      await once(server, 'listening');
      server.on('error', this.#reportFault);
      const host: ControlDiscoveryRecord = {
        format: 1,
        host: '127.0.0.1',
        port: (server.address() as AddressInfo).port,
        pid: process.pid,
        instanceId: randomBytes(16).toString('hex'),
        token: newSecret(),
        profileDirectory,
        profileId: profileIdentity(profileDirectory),
      };
      server.on('request', (request, response) => void this.#serve(request, response, host));
      // Whoever finds the file may ask at once.
      this.#listening = { server, host };
      await publishDiscovery(host);
    } catch (error) {
      this.#listening = null;
      server.close();
      server.closeAllConnections();
      throw error;
    }
  }

  /** Nobody gets in any more, nor an answer. Work that has begun may take longer. */
  async stop(): Promise<void> {
    const listening = this.#listening;
    if (!listening) return;
    this.#listening = null;
    for (const { ending } of this.#atWork) ending.abort(stopping());
    const { server, host } = listening;
    const closed = once(server, 'close');
    server.close();
    server.closeAllConnections();
    await closed;
    await withdrawDiscovery(host).catch(this.#reportFault);
  }

  /** Resolves when no work is left. */
  async idle(): Promise<void> {
    await Promise.allSettled([...this.#atWork].map(({ work }) => work));
  }

  async #serve(request: IncomingMessage, response: ServerResponse, host: ControlDiscoveryRecord): Promise<void> {
    let isKnown = false;
    try {
      if (this.#listening?.host !== host) throw stopping();
      admit(request, host);
      isKnown = true;
      reply(request, response, 200, await this.#work(request, host), host);
    } catch (error) {
      const { code, message } = this.#refusalOf(error);
      const text = JSON.stringify({ ok: false, error: { code, message } });
      reply(request, response, CONTROL_ERRORS[code], text, isKnown ? host : null);
    }
  }

  async #work(request: IncomingMessage, host: ControlDiscoveryRecord): Promise<string> {
    if (this.#atWork.size >= CONTROL_LIMITS.concurrent)
      throw new ControlError('busy', 'The local control API is busy.');
    const ending = new AbortController();
    const tooLong = () => ending.abort(new ControlError('timed-out', 'The local control request timed out.'));
    const timer = setTimeout(tooLong, CONTROL_LIMITS.deadlineMs);
    const work = this.#answer(request, host, ending.signal).catch((error: unknown) => {
      throw this.#refusalOf(error);
    });
    const place = { ending, work };
    this.#atWork.add(place);
    const leave = () => void this.#atWork.delete(place);
    work.then(leave, leave);
    try {
      return await beforeAbort(work, ending.signal);
    } finally {
      clearTimeout(timer);
      ending.abort();
    }
  }

  #refusalOf(error: unknown): ControlError {
    if (error instanceof ControlError) return error;
    if (!(error instanceof Refusal)) this.#reportFault(error);
    return new ControlError('adapter-failed', 'The host could not complete this control request.');
  }
}

const stopping = () => new ControlError('unavailable', 'The local control API is stopping.');

/** A page in a browser can reach this address too, and sends what gives it away. */
function admit(request: IncomingMessage, { port, token }: ControlDiscoveryRecord): void {
  const isLocal =
    request.socket.remoteAddress === '127.0.0.1' &&
    isOnly(valuesOf(request, 'host'), `127.0.0.1:${port}`) &&
    valuesOf(request, 'origin').length === 0 &&
    valuesOf(request, 'sec-fetch-site').length === 0;
  if (!isLocal) throw new ControlError('request-denied', 'This request is not an allowed local control client.');
  if (isOnly(valuesOf(request, 'authorization'), `Bearer ${token}`)) return;
  throw new ControlError('unauthorized', 'Local control authorization is required.');
}

/** Node itself hides a second one of most headers. */
function valuesOf({ rawHeaders }: IncomingMessage, name: string): readonly string[] {
  return rawHeaders.filter((_, place) => place % 2 === 1 && rawHeaders[place - 1]?.toLowerCase() === name);
}

/** How long it takes tells nothing of the text. */
function isOnly([value, ...others]: readonly string[], text: string): boolean {
  if (value === undefined || others.length > 0) return false;
  const [given, expected] = [Buffer.from(value), Buffer.from(text)];
  return given.length === expected.length && timingSafeEqual(given, expected);
}

/** `host`: null for who isn't known to be a client of it. */
function reply(
  request: IncomingMessage,
  response: ServerResponse,
  status: number,
  text: string,
  host: ControlDiscoveryRecord | null,
): void {
  if (response.destroyed || response.writableEnded) return;
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': Buffer.byteLength(text),
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    Connection: 'close',
    ...(host && {
      [INSTANCE_HEADERS.instance]: host.instanceId,
      [INSTANCE_HEADERS.profile]: host.profileId,
      [INSTANCE_HEADERS.pid]: host.pid,
    }),
  });
  if (request.complete) return void response.end(text);
  // Whoever still sends when the connection ends may lose the answer.
  response.write(text);
  finished(request.resume(), { writable: false }, () => response.end());
}

/** Too slow, too long or no HTTP at all. One that says nothing would otherwise hold its place for good. */
function refuseConnection(socket: Socket): void {
  if (!socket.writable || socket.bytesWritten > 0) return void socket.destroy();
  socket.end(BAD_REQUEST, () => socket.destroy());
}
