// The meeting place of hosts and phones, as a process of its own. Tests start it with `start-relay.ts`.
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { type Answer, json, type Question, Refused } from '../service/exchange.ts';
import { Questions } from '../service/serve-questions.ts';
import { hostRoutes } from './host-routes.ts';
import { Ledger } from './ledger.ts';
import { pageAt } from './page-routes.ts';
import { answerPhone } from './phone-routes.ts';
import { presenceRoutes } from './presence-routes.ts';
import type { Order, RelayFacts, RelaySettings } from './relay-orders.ts';
import { Rooms } from './rooms.ts';
import { showScreen } from './shared-screen.ts';

const YEAR_MS = 365 * 24 * 60 * 60 * 1000;

const settings: RelaySettings = JSON.parse(process.argv[2] ?? '');
const ledger = new Ledger(settings.ledger);
// Done at each start, so the computers are known again even after their access was ended, for a
// year from now.
for (const token of settings.ownerTokens) ledger.extend(token, `computer ${token}`, YEAR_MS);
const rooms = new Rooms(ledger);
/**
 * The lines that were silenced, which the questions look up before they deal with a line. Being
 * weak, the set keeps no closed line in memory.
 */
const deadLines = new WeakSet<Socket>();

const server = createServer({ key: readFileSync(settings.key), cert: readFileSync(settings.certificate) });
/**
 * A function, because the port can be read only once the server listens, and the routes are made
 * before that.
 */
const origin = () => `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
const routes = { ...hostRoutes(ledger, rooms, { ...settings, origin }), ...presenceRoutes(ledger) };

/**
 * Goes from exact paths to patterns: routes of hosts, the shared screen, phones, then pages. A
 * null from the last two means "not mine", and if both say so it is a 404.
 */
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
    // Only a refusal becomes an answer with its status; any other error is passed on to the
    // caller.
    if (!(error instanceof Refused)) throw error;
    return json({ error: error.message }, error.status);
  }
}

const questions = new Questions(answer, (line) => deadLines.has(line));
const lines = new Set<Socket>();
// Remembers the open lines for `deadenLines`. The empty listener is needed because an error event
// that nobody hears is thrown.
server.on('secureConnection', (line) => {
  lines.add(line);
  line.on('close', () => lines.delete(line));
  line.on('error', () => {});
});
server.on('request', questions.serve);
// Polls and sleeping phones keep their lines.
server.keepAliveTimeout = 60_000;
server.listen(settings.port, '127.0.0.1');
await once(server, 'listening');

/**
 * The type asks for one entry per name of an order, so a new order does not compile until it is
 * handled here.
 */
const orders: { readonly [Name in Order['name']]: (order: Extract<Order, { name: Name }>) => unknown } = {
  trouble: ({ beginning, trouble }) => questions.trouble(beginning, trouble),
  seen: ({ beginning }) => questions.seen.filter(({ path }) => path.startsWith(beginning)),
  // Takes the tokens of computers and writers alike, while the rooms stay as they are.
  endAccess: () => ledger.endAccess(),
  // Strikes the lines open now: they are read no further but stay connected, as when a network
  // goes silent. Later lines work.
  deadenLines() {
    for (const line of lines) {
      deadLines.add(line);
      line.pause();
    }
  },
};
process.on('message', ({ id, order }: { readonly id: number; readonly order: Order }) => {
  const obey = orders[order.name] as (order: Order) => unknown;
  // The id tells the sender which order this result belongs to. Null stands in for undefined,
  // which JSON would leave out.
  process.send?.({ id, result: obey(order) ?? null });
});
// The relay ends with the process that started it.
process.on('disconnect', () => process.exit());
// Sent only after listening has begun, so whoever gets the port can connect at once.
process.send?.({ port: (server.address() as AddressInfo).port } satisfies RelayFacts);
