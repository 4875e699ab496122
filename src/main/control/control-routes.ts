/*
 * Takes an HTTP request to the one read or change route that its path names and gives back
 * whatever that route returns. `addressOf` comes first and turns the raw target into a URL;
 * `followRoute` then settles route, method, parameters and body in that order. A refusal is thrown
 * as a `ControlError`, whose code the server turns into the HTTP status. A body is read and parsed
 * only once the cheaper checks have passed.
 */
import type { IncomingMessage } from 'node:http';
import { CONTROL_LIMITS, ControlError } from '../../control/protocol.ts';
import { readRequestBody } from '../../machine/request-body.ts';

export interface ReadRoute {
  /** Without it, parameters in the address are refused. */
  readonly takesQuery?: true;
  read(query: URLSearchParams): unknown;
}

export interface ChangeRoute {
  /** What is sent to it, as the sentences name it. */
  readonly name: string;
  /** May refuse before the body is read. */
  readonly check?: () => void;
  /** `body`: unparsed. */
  change(body: unknown, signal: AbortSignal): unknown;
}

/** By the path of their address. */
export interface ControlRoutes {
  readonly reads: Readonly<Record<string, ReadRoute>>;
  readonly changes: Readonly<Record<string, ChangeRoute>>;
}

export function addressOf({ url = '' }: IncomingMessage): URL {
  // `//name/x` would be resolved as a host called `name` with the path `/x`, so it is refused
  // before it is parsed.
  const isPath = url.length <= 2048 && url.startsWith('/') && !url.startsWith('//');
  const address = isPath ? URL.parse(url, 'http://127.0.0.1') : null;
  if (!address) throw new ControlError('invalid-request', 'Invalid control API path.');
  return address;
}

export async function followRoute(
  request: IncomingMessage,
  { pathname, search, searchParams }: URL,
  { reads, changes }: ControlRoutes,
  signal: AbortSignal,
): Promise<unknown> {
  const { method, headers } = request;
  const readRoute = Object.hasOwn(reads, pathname) ? reads[pathname] : undefined;
  const changeRoute = Object.hasOwn(changes, pathname) ? changes[pathname] : undefined;

  // `/v1/settings` is in both tables: POST goes to the change, GET falls through to the read. A
  // path that only has a change comes in here with other methods too, so that GET on
  // `/v1/queue/commands` hears that it needs POST, not that nothing is there.
  if (changeRoute && (method === 'POST' || !readRoute)) {
    const { name, check, change } = changeRoute;
    if (method !== 'POST') throw new ControlError('method-not-allowed', `Use POST for ${name.toLowerCase()}.`);
    if (search !== '') throw new ControlError('invalid-request', `${name} do not accept URL parameters.`);
    check?.();
    const { settingsRequestBytes, requestBytes } = CONTROL_LIMITS;
    const body = await readJson(request, pathname === '/v1/settings' ? settingsRequestBytes : requestBytes);
    // The deadline may have passed, or the server stopped, while the body came. A change must not
    // begin for a request that has already been given up.
    signal.throwIfAborted();
    return change(body, signal);
  }

  if (method !== 'GET') throw new ControlError('method-not-allowed', 'This control resource is read-only.');
  if (headers['transfer-encoding'] !== undefined || (headers['content-length'] ?? '0') !== '0') {
    throw new ControlError('invalid-request', 'Read-only requests do not accept a body.');
  }
  if (search !== '' && !readRoute?.takesQuery) {
    throw new ControlError('invalid-request', 'This control resource does not accept URL parameters.');
  }
  // Comes last, so an unknown path with POST is answered as read-only, and one with parameters as
  // not accepting them.
  if (!readRoute) throw new ControlError('not-found', 'This control resource does not exist.');
  return readRoute.read(searchParams);
}

const MOST_VALUES = 100_000;
const [COMMA, BRACKET] = Buffer.from(',[');

/** No preference has as many values, and to read millions would hold the show. */
function holdsTooMuch(body: Uint8Array): boolean {
  let values = 0;
  for (let place = 0; place < body.length && values < MOST_VALUES; place += 1) {
    // Commas inside strings count as well, so this can overestimate. `[1,2,3]` gives 3: one
    // bracket and two commas.
    if (body[place] === COMMA || body[place] === BRACKET) values += 1;
  }
  return values === MOST_VALUES;
}

async function readJson(request: IncomingMessage, mostBytes: number): Promise<unknown> {
  const { 'content-type': type = '', 'content-encoding': encoding = 'identity' } = request.headers;
  if (!/^application\/json\s*(;|$)/i.test(type) || encoding !== 'identity') {
    throw new ControlError('invalid-request', 'Actions require an uncompressed JSON body.');
  }
  const body = await readRequestBody(request, mostBytes);
  if (body === 'too-long' || (body !== 'broken-off' && holdsTooMuch(body)))
    throw new ControlError('body-too-large', 'The control action body is too large.');
  if (body === 'broken-off') throw new ControlError('timed-out', 'The local control request timed out.');
  try {
    // `fatal` makes malformed UTF-8 throw instead of turning into replacement characters. An empty
    // body ends in the same refusal, as it is no JSON.
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(body));
  } catch (cause) {
    throw new ControlError('invalid-request', 'Provide a valid UTF-8 JSON body.', { cause });
  }
}
