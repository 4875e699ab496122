import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { type Answer, json, type Question } from './exchange.ts';

const MOST_BODY_BYTES = 4 * 1024 * 1024;
const MOST_NOTED = 10_000;
const DROP_MS = 100;

/** What a test does to those who ask. */
export interface Trouble {
  /** Waits so long before it does anything. */
  readonly lateMs?: number;
  /**
   * In place of what belongs there. "never": nothing comes; "cut": the connection ends; "half": it ends in the middle of
   * the answer; "drops": the answer comes in a hundred parts, ten a second; "endless": it never stops.
   */
  readonly answer?: Answer | 'never' | 'cut' | 'half' | 'drops' | 'endless';
  /** Does what was asked, though the answer is another. */
  readonly isDone?: boolean;
  /** How often, when not for good. */
  readonly times?: number;
}

/** One question that came in. */
export interface Seen {
  readonly at: number;
  readonly path: string;
  readonly method: string;
  /** Behind the path. */
  readonly search: string;
  readonly headers: IncomingHttpHeaders;
  /** Its beginning, when it is long. */
  readonly body: string;
  /** Null: not answered (yet). */
  status: number | null;
}

/** What a server of tests does with every question, whatever it answers. */
export class Questions {
  readonly seen: Seen[] = [];
  readonly #answer: (question: Question) => Answer | Promise<Answer>;
  readonly #isDead: (line: Socket) => boolean;
  readonly #troubles = new Map<string, Trouble>();

  /** `isDead`: whoever asks over this line never hears anything. */
  constructor(answer: (question: Question) => Answer | Promise<Answer>, isDead: (line: Socket) => boolean) {
    this.#answer = answer;
    this.#isDead = isDead;
  }

  /** From now on for all paths that begin so; null: no more. */
  trouble(beginning: string, trouble: Trouble | null): void {
    for (const path of this.#troubles.keys()) if (path.startsWith(beginning)) this.#troubles.delete(path);
    if (trouble) this.#troubles.set(beginning, trouble);
  }

  readonly serve = (request: IncomingMessage, response: ServerResponse): void => {
    this.#serve(request, response).catch((error: unknown) => {
      if (!request.destroyed) console.error(error);
      request.socket.destroy();
    });
  };

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const question = await readQuestion(request, response);
    const { method, path, headers } = question;
    const search = question.search.toString();
    const body = question.body.slice(0, MOST_NOTED);
    const entry: Seen = { at: Date.now(), method, path, search, headers, body, status: null };
    this.seen.push(entry);
    const trouble = this.#takeTrouble(path);
    if (trouble?.lateMs) await wait(trouble.lateMs);
    const instead = trouble?.answer;
    const isReplaced = typeof instead === 'object' || instead === 'never' || instead === 'cut';
    const due = isReplaced && !trouble?.isDone ? null : await this.#answer(question);
    if (this.#isDead(request.socket) || instead === 'never') return;
    if (instead === 'cut') return void request.socket.destroy();
    const answer = typeof instead === 'object' ? instead : (due ?? json({}, 500));
    entry.status = answer.status;
    await send(response, answer, typeof instead === 'string' ? instead : null);
  }

  /** It may pass after some times. */
  #takeTrouble(path: string): Trouble | null {
    for (const [beginning, trouble] of this.#troubles) {
      if (!path.startsWith(beginning)) continue;
      if (trouble.times === 1) this.#troubles.delete(beginning);
      else if (trouble.times) this.#troubles.set(beginning, { ...trouble, times: trouble.times - 1 });
      return trouble;
    }
    return null;
  }
}

async function send(
  response: ServerResponse,
  { status, type, content, headers }: Answer,
  trouble: 'half' | 'drops' | 'endless' | null,
): Promise<void> {
  const bytes = Buffer.from(content);
  response.writeHead(status, {
    ...(type && { 'content-type': type }),
    ...(type && trouble !== 'endless' && { 'content-length': bytes.length }),
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...headers,
  });
  if (trouble === null) return void response.end(content);
  if (trouble === 'half') {
    response.write(bytes.subarray(0, bytes.length / 2));
    await wait(DROP_MS);
    return void response.destroy();
  }
  const drop = Math.ceil(bytes.length / 100);
  for (let place = 0; !response.destroyed && (trouble === 'endless' || place < bytes.length); place += drop) {
    response.write(trouble === 'endless' ? bytes : bytes.subarray(place, place + drop));
    await wait(DROP_MS);
  }
  response.end();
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
  const { pathname: path, searchParams: search } = new URL(request.url ?? '/', 'https://service');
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
