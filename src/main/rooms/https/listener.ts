/*
 * Runs the HTTPS server: GET requests get files of the page, other methods go to the API. Place,
 * certificate and page are checked before the port is opened. Each request then passes the rate
 * limit, the Host and the Origin, in this order, before anything looks at its path or body. What
 * comes out is one kind of answer, which a single function sends, and which may also end the
 * connection.
 */
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { finished } from 'node:stream';
import { type AnswerRequest, type HttpAnswer, type JsonAnswer, refuse } from './https-api.ts';
import { addressOf, checkCertificate, checkPlace } from './listener-place.ts';
import { OpenConnections } from './open-connections.ts';
import type { PrivateHttpsOptions } from './private-https.ts';
import { openRemotePage, SAFE_HEADERS } from './remote-page.ts';
import { RequestRates } from './request-rates.ts';

/**
 * The options reach the thread as workerData, which can't carry a function.
 */
export type ListenerOptions = Omit<PrivateHttpsOptions, 'onError'>;

const LONGEST_ANSWER = 2 * 1024 * 1024;
const TOO_LONG: JsonAnswer = { status: 503, text: '{"error":"Response is unavailable."}' };
const IDLE_MS = 5_000;
const REQUESTS_PER_CONNECTION = 100;
/** How long a connection may be silent on which nothing more is wanted. */
const LAST_SILENCE_MS = 1_000;

const JSON_HEADERS = {
  ...SAFE_HEADERS,
  'Content-Type': 'application/json; charset=utf-8',
  'Content-Security-Policy': "default-src 'none'; frame-ancestors 'none'",
};

/** Listens for as long as its thread lives, and gives the origin. An error of the server ends the thread. */
export async function listen(options: ListenerOptions, answerApi: AnswerRequest): Promise<string> {
  const { address, hostname, cert, key, limits } = options;
  checkPlace(options);
  checkCertificate(cert, hostname, new Date());
  const findPage = openRemotePage(options.page);
  const { timeoutMs } = limits;
  const rates = new RequestRates(limits.requestsPerMinute);
  const connections = new OpenConnections(limits.connections);
  // Filled in at the end: with port 0, host and origin are known only once the server listens.
  let place = { host: '', origin: '' };

  const server = createServer({
    cert: Buffer.from(cert.buffer),
    key: Buffer.from(key.buffer),
    minVersion: 'TLSv1.2',
    handshakeTimeout: timeoutMs,
    requestTimeout: timeoutMs,
    headersTimeout: timeoutMs,
    connectionsCheckingInterval: Math.max(100, Math.min(1000, timeoutMs)),
    keepAliveTimeout: IDLE_MS,
    // A request without it gets the same answer as one with a wrong one.
    requireHostHeader: false,
  });
  server.maxRequestsPerSocket = REQUESTS_PER_CONNECTION;
  server.timeout = timeoutMs;
  server.on('connection', (socket) => connections.add(socket));
  // On a busy computer time may be up before the thread has read what came in time.
  server.on('timeout', (socket) => {
    // With a handler for timeouts Node no longer closes the socket itself. One more turn of the
    // loop lets waiting bytes be read; only if the count stays the same is the connection dropped.
    const { bytesRead } = socket;
    setImmediate(() => void (socket.bytesRead === bytesRead && socket.destroy()));
  });

  const send = (
    request: IncomingMessage,
    response: ServerResponse,
    { status, headers, body, endsConnection }: Answer,
  ): void => {
    // The phone may have gone while the main loop was still working on its answer.
    if (response.destroyed || response.writableEnded) return;
    request.socket.setTimeout(endsConnection ? LAST_SILENCE_MS : timeoutMs);
    response.writeHead(status, {
      ...headers,
      'Content-Length': Buffer.byteLength(body),
      ...(endsConnection && { Connection: 'close' }),
    });
    if (!endsConnection) return void response.end(body);
    // Whoever still sends when the connection ends may lose the answer.
    response.write(body);
    // The answer is already out; the rest of the request is read and thrown away, and only then
    // does the response end. The short timeout set above bounds the wait for a silent sender.
    finished(request.resume(), { writable: false }, () => response.end());
  };

  const answer = async (request: IncomingMessage): Promise<Answer> => {
    const { method, url = '', socket, headers } = request;
    const from = headers.origin;
    // Comes first so that refused requests count too. performance.now doesn't jump when the clock
    // is set.
    if (!rates.allows(socket.remoteAddress ?? '', performance.now())) return json(refuse(429));
    if (headers.host !== place.host) return json(refuse(403));
    // Here a missing Origin is refused as well. A GET may come without one, as browsers send none
    // when they simply open a page.
    if (method !== 'GET') return json(from === place.origin ? await answerApi(request) : refuse(403));
    if (from !== undefined && from !== place.origin) return json(refuse(403));
    if (hasBody(request)) return json({ ...refuse(400), endsConnection: true });
    return findPage(url) ?? json(refuse(404));
  };

  server.on('request', async (request, response) => {
    response.once('close', connections.expectAnswer(request.socket));
    try {
      send(request, response, await answer(request));
    } catch (error) {
      console.error(error);
      send(request, response, json(refuse(500)));
    }
  });

  server.listen(options.port, address);
  // Rejects if the server fails first, for example because the port is taken.
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const found = addressOf({ hostname, port });
  if (!found) throw new Error('The listener has no address.');
  // A URL leaves out port 443, as browsers do in Host and Origin, so the comparisons hold there
  // too.
  place = found;
  return found.origin;
}

interface Answer extends HttpAnswer {
  readonly endsConnection?: true;
}

function json({ status, text, ...others }: JsonAnswer): Answer {
  // Counted in bytes, not characters. The replacement is short, so this calls itself once at most.
  if (Buffer.byteLength(text) > LONGEST_ANSWER) return json(TOO_LONG);
  return { status, headers: JSON_HEADERS, body: text, ...others };
}

function hasBody({ headers }: IncomingMessage): boolean {
  // A length of 0 is no body; a transfer encoding counts as one, since its length isn't known
  // beforehand.
  return headers['transfer-encoding'] !== undefined || (headers['content-length'] ?? '0') !== '0';
}
