/*
 * Decides whether an HTTP request gets the mirror page, a status in JSON, the endless picture
 * stream or a refusal. The checks have a fixed order: first who asks and under which host name,
 * then the method, then the path, so a stranger gets the same 403 whatever it asks for. The page's
 * files are read once, when the module loads; port, status and viewer places come fresh from the
 * caller's callbacks. Only the stream leaves the response open, and the caller's function then
 * takes it over.
 */
import { readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { BlockList, isIPv4, isIPv6 } from 'node:net';
import { hostname } from 'node:os';
import { isPrivateSingerScreenIPv4 } from '../private-addresses.ts';

const HEADERS = {
  'Cache-Control': 'no-store, no-cache, must-revalidate',
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cross-Origin-Resource-Policy': 'same-origin',
  'Content-Security-Policy':
    "default-src 'none'; img-src 'self'; script-src 'self'; style-src 'self'; connect-src 'self'; frame-ancestors 'none'; base-uri 'none'; form-action 'none'",
};
const LONGEST_TARGET = 512;

/**
 * Loopback, the unique local addresses (fc00::/7) and the link-local ones (fe80::/10).
 */
const LOCAL_IPV6 = new BlockList();
LOCAL_IPV6.addAddress('::1', 'ipv6');
LOCAL_IPV6.addSubnet('fc00::', 7, 'ipv6');
LOCAL_IPV6.addSubnet('fe80::', 10, 'ipv6');

const pageFile = (name: string) => readFileSync(new URL(`page/${name}`, import.meta.url), 'utf8');
const PAGE_FILES: ReadonlyMap<string, readonly [type: string, body: string]> = new Map([
  ['/', ['text/html', pageFile('index.html')]],
  ['/screen.css', ['text/css', pageFile('screen.css')]],
  ['/screen.js', ['text/javascript', pageFile('screen.js')]],
]);

/** Where the mirror listens now. */
export interface MirrorPlace {
  readonly port: number | null;
  readonly addresses: readonly string[];
}

export interface MirrorAnswers {
  place(): MirrorPlace;
  status(): object;
  /** Null: there are as many viewers as there may be. */
  openStream(): ((response: ServerResponse) => void) | null;
  readonly streamType: string;
}

/** Answers browsers on the local network, and nobody else. They can only look. */
export function answerMirrorRequest(
  request: IncomingMessage,
  response: ServerResponse,
  answers: MirrorAnswers,
): ServerResponse | undefined {
  // HEAD gets the length that the body would have, but no body. From status 400 up the connection
  // closes, so a refused peer can't go on using it.
  const reply = (status: number, type: string, body: string, headers: Record<string, string> = {}) => {
    response.writeHead(status, {
      ...HEADERS,
      'Content-Type': `${type}; charset=utf-8`,
      'Content-Length': Buffer.byteLength(body),
      ...(status >= 400 && { Connection: 'close' }),
      ...headers,
    });
    return response.end(request.method === 'HEAD' ? undefined : body);
  };
  const refuse = (status: number, sentence: string, headers = {}) => reply(status, 'text/plain', sentence, headers);

  if (!isLanSingerScreenPeer(request.socket.remoteAddress) || !isForMirror(request, answers.place())) {
    return refuse(403, 'Singer display is available only on the local network.');
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return refuse(405, 'Read-only singer display.', { Allow: 'GET, HEAD' });
  }
  const path = readPath(request);
  if (path === null) return refuse(400, 'Invalid request.');
  const file = PAGE_FILES.get(path);
  if (file) return reply(200, ...file);
  if (path === '/status') return reply(200, 'application/json', JSON.stringify(answers.status()));
  if (path !== '/stream') return refuse(404, 'Not found.');

  const headers = { ...HEADERS, 'Content-Type': answers.streamType };
  // Answered before a place is asked for, so that HEAD never counts as a viewer.
  if (request.method === 'HEAD') return response.writeHead(200, headers).end();
  const begin = answers.openStream();
  if (!begin) return refuse(503, 'Singer display viewer limit reached.');
  // Node would hold the headers back until the first body data; flushing lets the browser know at
  // once that the stream is there.
  response.writeHead(200, { ...headers, Connection: 'keep-alive' }).flushHeaders();
  begin(response);
  return undefined;
}

/** Null: it asks for nothing that a browser would ask for here. */
function readPath({ headers, url = '' }: IncomingMessage): string | null {
  // A missing length counts as 0, so a plain GET passes, while a length of 1 or any transfer
  // encoding leads to a 400.
  const hasBody = headers['transfer-encoding'] !== undefined || (headers['content-length'] ?? '0') !== '0';
  // The target must start with exactly one slash: "//elsewhere/" would be parsed as another host.
  // The query is dropped later, so "/screen.js?new" finds "/screen.js".
  if (hasBody || url.length > LONGEST_TARGET || !/^\/(?!\/)[^\\]*$/.test(url)) return null;
  return URL.parse(url, 'http://mirror')?.pathname ?? null;
}

export function isLanSingerScreenPeer(remoteAddress: string | undefined): boolean {
  const address = (remoteAddress ?? '')
    .toLowerCase()
    .replace(/^::ffff:/, '')
    .replace(/%.*/, '');
  if (isIPv4(address)) return address.startsWith('127.') || isPrivateSingerScreenIPv4(address);
  return isIPv6(address) && LOCAL_IPV6.check(address, 'ipv6');
}

/** A page from elsewhere can't reach the mirror by a name of its own that leads to this computer. */
function isForMirror({ headers }: Pick<IncomingMessage, 'headers'>, { port, addresses }: MirrorPlace): boolean {
  const { host = '', origin } = headers;
  if (host === '' || host.length > 255 || /[\s\\/?#@]/.test(host)) return false;
  const address = URL.parse(`http://${host}`);
  if (!address) return false;
  // Parsing has already put the name in lower case. "[::1]:8080" becomes "::1" here, and
  // "PC.local." becomes "pc.local".
  const name = address.hostname.replace(/^\[|\]$/g, '').replace(/\.$/, '');
  const own = hostname().toLowerCase();
  const names = ['localhost', '127.0.0.1', '::1', own, `${own}.local`, ...addresses];
  // The parser leaves out port 80 for http, so an empty port stands for 80. While the server has
  // no port, null matches nothing. A request without an origin passes; one that has it must come
  // from the same address as its host header.
  return (
    names.includes(name) && Number(address.port || 80) === port && (origin === undefined || origin === address.origin)
  );
}
