/*
 * Serves page files, media and one kind of WebSocket connection to the windows of our own browser,
 * on a local port that the system picks. Plain requests and upgrades pass the same check of host,
 * origin and cookie, which also takes their socket off the list of strangers; only the start page
 * is given out before it. A window's connection is then tied to its end in the main process by a
 * secret, which has to be its first message.
 */
import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { WebSocketServer } from 'ws';
import { reportFault } from './faults.ts';
import { sendPageFile } from './page-files.ts';
import type { ServeMedia } from './platform.ts';
import { MEDIA_PATH, sendMedia } from './private-media.ts';

export const PAGE_HOST = 'app.melvane.localhost';
/**
 * Without a port, although the server listens on one: the headers are compared as whole texts, so
 * a Host that names the port is refused.
 */
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;
export const CONNECTION_ADDRESS = `ws://${PAGE_HOST}/connection`;

/** Any program on this computer can connect. Of the connections that haven't shown our cookie, the latest stay. */
const MAX_STRANGERS = 32;

/** The empty page with which each window begins. */
export interface StartPage {
  readonly title: string;
  readonly background: string;
}

/** What stands behind one connection of a window. It gets the texts that arrive and throws at nonsense. */
export interface ConnectionEnd {
  /**
   * Comes once, before any `receive`.
   */
  opened(transmit: (text: string) => void): void;
  receive(text: string): void;
  /**
   * Comes only after the secret was accepted, but even if `opened` threw.
   */
  closed(): void;
}

export interface PageServer {
  readonly port: number;
  /** Requests without it are refused. Only our own browser gets it. */
  readonly cookie: { readonly name: string; readonly value: string };
  /** Expects a window to open a connection; the secret that it has to send for it works once. */
  expectConnection(end: ConnectionEnd): { readonly secret: string; close(): void };
  serveMedia(route: string, serve: ServeMedia): void;
  close(): Promise<void>;
}

export async function startPageServer(pagesFolder: string): Promise<PageServer> {
  // New with each start, so a cookie from an earlier run opens nothing.
  const cookie = { name: 'run', value: randomBytes(32).toString('base64url') };
  const expected = new Map<string, { readonly end: ConnectionEnd; close(): void }>();
  // A set keeps the order of insertion, so its first socket is the oldest.
  const strangers = new Set<Socket>();
  const mediaRoutes = new Map<string, ServeMedia>();

  const comesFromOurPages = (request: IncomingMessage): boolean => {
    const { host, origin, cookie: cookies = '' } = request.headers;
    const isOurs =
      host === PAGE_HOST &&
      (origin === undefined || origin === PAGE_ORIGIN) &&
      cookies.split('; ').includes(`${cookie.name}=${cookie.value}`);
    // From now on newcomers can't push this socket out, whatever it is asked for later.
    if (isOurs) strangers.delete(request.socket);
    return isOurs;
  };

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    // Gives null for an unreadable address instead of throwing, and resolves dot segments.
    const address = URL.parse(request.url ?? '/', PAGE_ORIGIN);
    if (address?.pathname === '/start' && request.headers.host === PAGE_HOST) return sendStartPage(address, response);
    if (!address || !comesFromOurPages(request)) return void response.writeHead(403).end('Forbidden');
    if (!address.pathname.startsWith(MEDIA_PATH)) return sendPageFile(pagesFolder, address.pathname, request, response);
    return sendMedia(mediaRoutes, address, request, response);
  };

  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      reportFault(error);
      // Once the headers are out, the status can't change; the answer can only be ended.
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });

  server.on('connection', (socket) => {
    strangers.add(socket);
    socket.once('close', () => strangers.delete(socket));
    // Read after the new one was added: with 32 standing, the next makes 33, and the oldest goes.
    // Its "close" event then takes it out of the set.
    const [oldest] = strangers;
    if (strangers.size > MAX_STRANGERS) oldest?.destroy();
  });

  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 256 * 1024 * 1024 });
  server.on('upgrade', (request, socket, head) => {
    // Needed before anything else, since an error without a listener would end the process.
    socket.on('error', () => socket.destroy());
    // Stricter than for plain requests: here the origin must be present.
    const known = comesFromOurPages(request) && request.headers.origin === PAGE_ORIGIN;
    if (!known || request.url !== '/connection') return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    sockets.handleUpgrade(request, socket, head, (channel) => {
      // Null until the secret has come, which decides how a message is read.
      let end: ConnectionEnd | null = null;
      channel.on('error', () => channel.terminate());
      channel.on('close', () => end?.closed());
      channel.on('message', (data) => {
        const text = String(data);
        try {
          if (end) return end.receive(text);
          const entry = expected.get(text);
          // Deleted before anything else happens, so a second connection with the same secret
          // finds nothing.
          expected.delete(text);
          if (!entry) return channel.terminate();
          end = entry.end;
          // Until now closing meant withdrawing the secret; from here it cuts the connection.
          entry.close = () => channel.terminate();
          end.opened((message) => channel.send(message));
        } catch (error) {
          reportFault(error);
          // Leads to the "close" event, and so to `closed` if there is an end.
          channel.terminate();
        }
      });
    });
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    // Port 0 lets the system choose a free one, and the address keeps other computers out.
    server.listen(0, '127.0.0.1', resolve);
  });

  return {
    port: (server.address() as AddressInfo).port,
    cookie,
    expectConnection(end) {
      const secret = randomBytes(32).toString('base64url');
      const entry = { end, close: () => void expected.delete(secret) };
      expected.set(secret, entry);
      // Looks `close` up at the time of the call, because it is replaced when the window connects.
      return { secret, close: () => entry.close() };
    },
    serveMedia(route, serve) {
      mediaRoutes.set(route, serve);
    },
    async close() {
      // Upgraded sockets no longer belong to the HTTP server's own connections, so
      // `closeAllConnections` would miss them and the wait for `closed` could go on.
      for (const channel of sockets.clients) channel.terminate();
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      await closed;
    },
  };
}

export function startPageAddress({ title, background }: StartPage): string {
  // The encoding matters: "#102030" travels as "%23102030", or the colour would be cut off as a
  // fragment.
  return `${PAGE_ORIGIN}/start?${new URLSearchParams({ title, colour: background })}`;
}

/** It holds nothing, so other programs may have it too. */
function sendStartPage(address: URL, response: ServerResponse): void {
  const colour = address.searchParams.get('colour') ?? '';
  // Both values come from the address, which anyone can write. Without these signs the title can't
  // begin a tag, and a colour other than "#" with six hex digits, such as "red", becomes black.
  const title = (address.searchParams.get('title') ?? '').replace(/[&<>]/g, '');
  response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' });
  response.end(
    `<!doctype html><title>${title}</title><body style="background:${/^#[0-9a-f]{6}$/i.test(colour) ? colour : '#000000'}">`,
  );
}
