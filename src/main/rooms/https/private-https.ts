import { once } from 'node:events';
import { inspect } from 'node:util';
import { Worker } from 'node:worker_threads';
import { threadEnvironment, thrownInThread } from '../../../machine/run-in-thread.ts';
import type { RemotePage } from './remote-page.ts';

export interface HttpsLimits {
  /** Of each address. */
  readonly requestsPerMinute: number;
  readonly connections: number;
  /** For a handshake, for a whole request to arrive, and for a connection on which nothing moves. */
  readonly timeoutMs: number;
}

export interface PrivateHttpsOptions {
  /** The private address of this computer to listen on, and on no other. */
  readonly address: string;
  /** The name or address by which browsers ask. */
  readonly hostname: string;
  /** 0: any that is free. */
  readonly port: number;
  /** As in their files, PEM. Wipe both as soon as the start has settled: the listener keeps no copy. */
  readonly cert: Uint8Array;
  readonly key: Uint8Array;
  readonly limits: HttpsLimits;
  readonly page: RemotePage;
  /** It has ended by itself after it had started. */
  onError(cause: unknown): void;
}

/** What browsers can ask for besides the page. */
export interface HttpsService<Call> {
  /** A module that exports `createApi`, an `HttpsApi`. It runs in the listener's thread and checks what browsers send. */
  readonly api: URL;
  /** Answers in the main loop what the API asks. Should it fail, the browser reads that something went wrong. */
  answer(call: Call): Promise<HostReply>;
}

export interface HostReply {
  readonly status: number;
  readonly body: unknown;
}

export interface PrivateHttps {
  readonly origin: string;
  close(): Promise<void>;
}

interface Question<Call> {
  readonly id: number;
  readonly call: Call;
}

/**
 * Serves browsers in the local network from a thread of its own, so that nothing they do reaches the main loop but checked
 * calls. Fails with its sentence, or with the system's error.
 */
export async function startPrivateHttps<Call>(
  { onError, cert, key, ...options }: PrivateHttpsOptions,
  { api, answer }: HttpsService<Call>,
): Promise<PrivateHttps> {
  const secrets = { cert: share(cert), key: share(key) };
  const thread = new Worker(new URL('./https-thread.ts', import.meta.url), {
    workerData: { options: { ...options, ...secrets }, api: api.href },
    env: threadEnvironment(),
  });
  let origin: string;
  try {
    [origin] = await once(thread, 'message');
  } catch (error) {
    await thread.terminate();
    throw thrownInThread(error);
  } finally {
    for (const secret of Object.values(secrets)) secret.fill(0);
  }

  let isOpen = true;
  const waiting: Question<Call>[] = [];
  const answerNext = () => {
    const question = waiting.shift();
    if (!question || !isOpen) return;
    if (waiting.length > 0) setImmediate(answerNext);
    void reply(question);
  };
  const reply = async ({ id, call }: Question<Call>) => {
    try {
      const { status, body } = await answer(call);
      // As text it crosses over in half the time.
      thread.postMessage({ id, status, text: JSON.stringify(body) });
    } catch (error) {
      thread.postMessage({ id, fault: inspect(error) });
    }
  };
  // However many phones ask at once, the host's own clicks get their turn between two of them.
  thread.on('message', (question: Question<Call>) => {
    if (waiting.push(question) === 1) setImmediate(answerNext);
  });
  const fail = (cause: unknown) => {
    if (isOpen) onError(cause);
    isOpen = false;
  };
  thread.on('error', fail);
  thread.on('exit', () => fail(new Error('The thread of the listener has ended.')));

  return {
    origin,
    async close() {
      isOpen = false;
      await thread.terminate();
    },
  };
}

/** In memory that both threads see: wiped once, it is gone from both. */
function share(bytes: Uint8Array): Uint8Array {
  const shared = new Uint8Array(new SharedArrayBuffer(bytes.length));
  shared.set(bytes);
  return shared;
}
