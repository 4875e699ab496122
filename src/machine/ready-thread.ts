import { on } from 'node:events';
import { parentPort, Worker } from 'node:worker_threads';
import { Refusal } from '../shared/refusal.ts';
import { threadEnvironment } from './run-in-thread.ts';

/** An error as it crosses over: its class, its codes and those of its cause would be lost on the way. */
interface ThreadFailure {
  readonly isRefusal: boolean;
  readonly message: string;
  readonly codes: Readonly<Record<string, unknown>>;
  readonly cause: ThreadFailure | null;
}

type ThreadReply<Answer> = { readonly answer: Answer } | { readonly failure: ThreadFailure };
type ThreadMessage<Answer, News> = ThreadReply<Answer> | { readonly news: News };

/**
 * Gives orders to a module that answers them with `answerOrders`. Its thread stays ready for the next one: starting a
 * thread takes longer than most orders. Orders at the same time have a thread each, so that none holds up another.
 */
export class ReadyThread<Order, Answer, News = never> {
  readonly #module: URL;
  readonly #idleMs: number | null;
  #ready: Worker | null = null;
  #idle: NodeJS.Timeout | undefined;
  #ends = 0;

  /** `idleMs`: so long without an order, and the thread ends; null: it stays. */
  constructor(module: URL, idleMs: number | null) {
    this.#module = module;
    this.#idleMs = idleMs;
  }

  /** So that the first order doesn't wait for a thread. */
  prepare(): void {
    if (!this.#ready) this.#keep(this.#start());
  }

  /**
   * What is thrown there is thrown here. When the signal comes, this fails after the thread has ended. `hear`: what the
   * thread tells before its answer.
   */
  async ask(order: Order, signal: AbortSignal | null, hear: (news: News) => void = () => {}): Promise<Answer> {
    signal?.throwIfAborted();
    const ends = this.#ends;
    const thread = this.#ready ?? this.#start();
    this.#ready = null;
    clearTimeout(this.#idle);
    thread.ref();
    let reply: ThreadReply<Answer> | null = null;
    try {
      const messages = on(thread, 'message', { close: ['exit'], ...(signal && { signal }) });
      thread.postMessage(order);
      for await (const [message] of messages as AsyncIterable<[ThreadMessage<Answer, News>]>) {
        if (!('news' in message)) {
          reply = message;
          break;
        }
        // A fault in there is the listener's own, and ends no order.
        queueMicrotask(() => hear(message.news));
      }
      if (!reply) throw new Error('The thread has ended without an answer.');
    } catch (error) {
      await thread.terminate();
      throw error;
    }
    if (this.#ready || ends !== this.#ends) void thread.terminate();
    else this.#keep(thread);
    if ('answer' in reply) return reply.answer;
    throw errorOf(reply.failure);
  }

  /** With all that its module has kept. What is being answered ends after its answer. */
  async end(): Promise<void> {
    const thread = this.#ready;
    // Whoever asks meanwhile gets another one.
    this.#ready = null;
    this.#ends += 1;
    clearTimeout(this.#idle);
    await thread?.terminate();
  }

  #start(): Worker {
    const thread = new Worker(this.#module, { env: threadEnvironment() });
    // Whoever waits for an answer hears of it, too.
    thread.on('error', () => {});
    thread.on('exit', () => {
      if (this.#ready === thread) this.#ready = null;
    });
    return thread;
  }

  #keep(thread: Worker): void {
    // An idle thread doesn't keep the application alive.
    thread.unref();
    this.#ready = thread;
    if (this.#idleMs === null) return;
    this.#idle = setTimeout(() => {
      this.#ready = null;
      void thread.terminate();
    }, this.#idleMs).unref();
  }
}

/**
 * For the module of the thread. `tell` sends news before the answer. `handedOver`: memory of the answer that isn't copied,
 * and is gone from the thread.
 */
export function answerOrders<Order, Answer, News = never>(
  answer: (order: Order, tell: (news: News) => void) => Answer | Promise<Answer>,
  handedOver: (answer: Answer) => ArrayBuffer[] = () => [],
): void {
  const tell = (news: News) => parentPort?.postMessage({ news });
  parentPort?.on('message', async (order: Order) => {
    const reply = await Promise.try(answer, order, tell).then(
      (given) => ({ answer: given }),
      (error: unknown) => ({ failure: failureOf(error) }),
    );
    parentPort?.postMessage(reply, 'answer' in reply ? handedOver(reply.answer) : []);
  });
}

function failureOf(error: unknown): ThreadFailure {
  if (!(error instanceof Error)) return { isRefusal: false, message: String(error), codes: {}, cause: null };
  const { name, message, stack, cause } = error;
  const codes = Object.fromEntries(Object.entries(error).filter(([, value]) => typeof value !== 'object'));
  return {
    isRefusal: error instanceof Refusal,
    message,
    codes: { ...codes, name, stack },
    cause: cause ? failureOf(cause) : null,
  };
}

function errorOf({ isRefusal, message, codes, cause }: ThreadFailure): Error {
  const options = cause ? { cause: errorOf(cause) } : {};
  return Object.assign(isRefusal ? new Refusal(message, options) : new Error(message, options), codes);
}
