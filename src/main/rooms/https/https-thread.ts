import { constants, getPriority, setPriority } from 'node:os';
import { parentPort, workerData } from 'node:worker_threads';
import type { AskHost, HttpsApi, JsonAnswer } from './https-api.ts';
import { type ListenerOptions, listen } from './listener.ts';

interface Given {
  readonly options: ListenerOptions;
  readonly api: string;
}

type Reply = { readonly id: number } & (JsonAnswer | { readonly fault: string });

// The song comes first, also where the computer has few cores. Only Linux lowers the thread alone, and not the process.
// Where the whole application was started still lower, raising it would be refused.
const { PRIORITY_BELOW_NORMAL } = constants.priority;
if (process.platform === 'linux' && getPriority() < PRIORITY_BELOW_NORMAL) setPriority(PRIORITY_BELOW_NORMAL);

const { options, api }: Given = workerData;
const waiting = new Map<number, PromiseWithResolvers<JsonAnswer>>();
let lastId = 0;

const ask: AskHost<unknown> = (call) => {
  const answer = Promise.withResolvers<JsonAnswer>();
  lastId += 1;
  waiting.set(lastId, answer);
  parentPort?.postMessage({ id: lastId, call });
  return answer.promise;
};

parentPort?.on('message', ({ id, ...reply }: Reply) => {
  const answer = waiting.get(id);
  waiting.delete(id);
  if ('fault' in reply) answer?.reject(reply.fault);
  else answer?.resolve(reply);
});

const { createApi }: { readonly createApi: HttpsApi<unknown> } = await import(api);
parentPort?.postMessage(await listen(options, createApi(ask)));
