/*
 * Gives each command a number and keeps its promise in one table until the answer with that number
 * arrives; messages without a number are events and go to the listeners of their session. The
 * browser and its pages share the two pipes and differ only in the session's id, which is empty
 * for the browser itself. When a page detaches or a pipe ends, the commands still waiting are
 * rejected instead of hanging.
 */
import type { Readable, Writable } from 'node:stream';
import type { CDPEvents, CDPSession } from 'puppeteer-core';
import { createSignal, type Emitter } from './signal.ts';

const SESSION_IS_GONE = -32_001;

/** The page or the browser went away before it had answered. */
export class Gone extends Error {
  override readonly name = 'Gone';
}

/** The whole browser went away. */
export class BrowserGone extends Gone {}

/**
 * Meant as a handler for `catch`: any other error is thrown again.
 */
export function ignoreGone(error: unknown): void {
  if (!(error instanceof Gone)) throw error;
}

/** The browser itself, or one page of it. */
export interface DevtoolsSession {
  readonly id: string;
  /** Fails when the browser refuses, and with `Gone`. */
  readonly send: CDPSession['send'];
  on<Name extends keyof CDPEvents>(event: Name, listener: (value: CDPEvents[Name]) => void): () => void;
}

export interface Devtools extends DevtoolsSession {
  attach(targetId: string): Promise<DevtoolsSession>;
  /** What the browser attached by itself. */
  attached(sessionId: string): DevtoolsSession;
}

interface Waiting {
  readonly method: string;
  readonly session: string;
  resolve(result: never): void;
  reject(error: Error): void;
}

interface Incoming {
  readonly id?: number;
  readonly method?: string;
  readonly params?: { readonly sessionId?: string };
  readonly sessionId?: string;
  readonly result?: never;
  readonly error?: { readonly code: number; readonly message: string };
}

/** Speaks with a browser over its two pipes: one JSON text after another, each ended by a zero byte. */
export function connectDevtools(input: Readable, output: Writable, reportFault: (error: unknown) => void): Devtools {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Emitter<never>>();
  let lastId = 0;
  let open = true;

  // Null gives up the commands of every session with `BrowserGone`, an id only those of that
  // session with `Gone`. Deleting from a map while walking through it is allowed.
  const giveUp = (session: string | null) => {
    for (const [id, question] of waiting) {
      if (session !== null && question.session !== session) continue;
      waiting.delete(id);
      question.reject(
        session === null
          ? new BrowserGone(`${question.method}: the browser is gone`)
          : new Gone(`${question.method}: the page is gone`),
      );
    }
  };

  const receive = (message: Incoming) => {
    if (message.id !== undefined) {
      const question = waiting.get(message.id);
      // Removed before it is settled, so a later `giveUp` can't touch it. An answer whose number
      // nobody waits for is dropped.
      waiting.delete(message.id);
      if (!message.error) return question?.resolve(message.result as never);
      const Failure = message.error.code === SESSION_IS_GONE ? Gone : Error;
      question?.reject(new Failure(`${question.method}: ${message.error.message}`));
      return;
    }
    // The same key as in `on`: session, space, event. For the browser the session is empty and the
    // key starts with the space.
    listeners.get(`${message.sessionId ?? ''} ${message.method}`)?.emit(message.params as never);
    const gone = message.method === 'Target.detachedFromTarget' ? message.params?.sessionId : undefined;
    if (gone === undefined) return;
    giveUp(gone);
    // The space keeps the session "A1" from taking the listeners of "A12" with it.
    for (const key of listeners.keys()) if (key.startsWith(`${gone} `)) listeners.delete(key);
  };

  // The start of a message whose end has not come yet. Chunks break anywhere: after `{"id":1}`, a
  // zero byte and `{"id`, the first text is received and the last four characters wait here.
  // Joining bytes before decoding keeps a character whole that was split between two chunks.
  let pieces: Buffer[] = [];
  input.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      pieces.push(chunk.subarray(start, end));
      const text = Buffer.concat(pieces).toString();
      pieces = [];
      start = end + 1;
      receive(JSON.parse(text));
    }
    if (start < chunk.length) pieces.push(chunk.subarray(start));
  });
  // May run several times, as an error is often followed by `close`; the later runs find nothing
  // waiting.
  const end = () => {
    open = false;
    giveUp(null);
  };
  input.on('close', end);
  input.on('error', end);
  output.on('error', end);

  const sessionOf = (session: string): DevtoolsSession => ({
    id: session,
    send: (method, params) =>
      new Promise((resolve, reject) => {
        if (!open) return reject(new BrowserGone(`${method}: the browser is gone`));
        const id = ++lastId;
        // Entered before the text is written, so the answer always finds its question.
        waiting.set(id, { method, session, resolve, reject });
        output.write(`${JSON.stringify({ id, method, params, ...(session ? { sessionId: session } : {}) })}\0`);
      }),
    on: (event, listener) => {
      const key = `${session} ${event}`;
      // One signal for each session and event, shared by all its listeners.
      const signal = listeners.get(key) ?? createSignal<never>(reportFault);
      listeners.set(key, signal);
      return signal.subscribe(listener);
    },
  });

  const browser = sessionOf('');
  return {
    ...browser,
    async attach(targetId) {
      // `flatten` makes the page's messages travel over these same pipes, marked with their
      // `sessionId`, by which `receive` tells them apart.
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
      return sessionOf(sessionId);
    },
    attached: sessionOf,
  };
}
