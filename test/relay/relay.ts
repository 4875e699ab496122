// The meeting place of hosts and phones, as a process of its own. Tests start it with `start-relay.ts`.
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { type Answer, json, type Question, Refused } from './exchange.ts';
import { hostRoutes } from './host-routes.ts';
import { Ledger } from './ledger.ts';
import { pageAt } from './page-routes.ts';
import { answerPhone } from './phone-routes.ts';
import { presenceRoutes } from './presence-routes.ts';
import type { Order, RelayFacts, RelaySettings, Seen, Trouble } from './relay-orders.ts';
import { Rooms } from './rooms.ts';
import { showScreen } from './shared-screen.ts';

const MOST_BODY_BYTES = 4 * 1024 * 1024;
const YEAR_MS = 365 * 24 * 60 * 60 * 1000;

const settings: RelaySettings = JSON.parse(process.argv[2] ?? '');
const ledger = new Ledger(settings.ledger);
for (const token of settings.ownerTokens) ledger.extend(token, `computer ${token}`, YEAR_MS);
const rooms = new Rooms(ledger);
const seen: Seen[] = [];
const troubles = new Map<string, Trouble>();
const deadLines = new WeakSet<Socket>();

const server = createServer({ key: readFileSync(settings.key), cert: readFileSync(settings.certificate) });
const origin = () => `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
const routes = { ...hostRoutes(ledger, rooms, { ...settings, origin }), ...presenceRoutes(ledger) };

async function answer(question: Question): Promise<Answer> {
  const { method, path } = question;
  try {
    const route = routes[path];
    if (route && method !== 'POST') throw new Refused(405, 'This is asked with POST.');
    if (route) return await route(question);
    const screen = method === 'GET' && /^\/v1\/relay\/screens\/([a-z\d-]+)$/.exec(path);
    if (screen) return showScreen(rooms, screen[1] ?? '', question);
    const found = (await answerPhone(rooms, question)) ?? pageAt(rooms, question);
    if (!found) throw new Refused(404, 'There is nothing here.');
    return found;
  } catch (error) {
    if (!(error instanceof Refused)) throw error;
    return json({ error: error.message }, error.status);
  }
}

/** The trouble that this path is in, which may pass after some times. */
function troubleOf(path: string): Trouble | null {
  for (const [beginning, trouble] of troubles) {
    if (!path.startsWith(beginning)) continue;
    if (trouble.times === 1) troubles.delete(beginning);
    else if (trouble.times) troubles.set(beginning, { ...trouble, times: trouble.times - 1 });
    return trouble;
  }
  return null;
}

async function readQuestion(request: IncomingMessage, response: ServerResponse): Promise<Question> {
  const gone = new AbortController();
  response.on('close', () => gone.abort());
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of request) {
    length += part.length;
    if (length <= MOST_BODY_BYTES) parts.push(part);
  }
  const { pathname: path, searchParams: search } = new URL(request.url ?? '/', origin());
  return {
    method: request.method ?? '',
    path,
    search,
    headers: request.headers,
    bearer: /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? null,
    body: Buffer.concat(parts).toString(),
    address: request.socket.remoteAddress ?? '',
    gone: gone.signal,
  };
}

async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const question = await readQuestion(request, response);
  const entry: Seen = { at: Date.now(), path: question.path, headers: question.headers, status: null };
  seen.push(entry);
  const trouble = troubleOf(question.path);
  if (trouble?.lateMs) await wait(trouble.lateMs);
  const instead = trouble?.answer;
  const due = instead && !trouble.isDone ? null : await answer(question);
  if (deadLines.has(request.socket) || instead === 'never') return;
  if (instead === 'cut') return void request.socket.destroy();
  const { status, type, content, headers } = instead ?? due ?? json({}, 500);
  entry.status = status;
  response.writeHead(status, {
    ...(type && { 'content-type': type, 'content-length': Buffer.byteLength(content) }),
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...headers,
  });
  response.end(content);
}

const lines = new Set<Socket>();
server.on('secureConnection', (line) => {
  lines.add(line);
  line.on('close', () => lines.delete(line));
  line.on('error', () => {});
});
server.on('request', (request, response) => {
  serve(request, response).catch((error: unknown) => {
    if (!request.destroyed) console.error(error);
    request.socket.destroy();
  });
});
// Polls and sleeping phones keep their lines.
server.keepAliveTimeout = 60_000;
server.listen(settings.port, '127.0.0.1');
await once(server, 'listening');

const orders: { readonly [Name in Order['name']]: (order: Extract<Order, { name: Name }>) => unknown } = {
  trouble({ beginning, trouble }) {
    for (const path of troubles.keys()) if (path.startsWith(beginning)) troubles.delete(path);
    if (trouble) troubles.set(beginning, trouble);
  },
  seen: ({ beginning }) => seen.filter(({ path }) => path.startsWith(beginning)),
  deadenLines() {
    for (const line of lines) {
      deadLines.add(line);
      line.pause();
    }
  },
};
process.on('message', ({ id, order }: { readonly id: number; readonly order: Order }) => {
  const obey = orders[order.name] as (order: Order) => unknown;
  process.send?.({ id, result: obey(order) ?? null });
});
process.on('disconnect', () => process.exit());
process.send?.({ port: (server.address() as AddressInfo).port } satisfies RelayFacts);
