import { once } from 'node:events';
import { enableCompileCache } from 'node:module';
import { Worker } from 'node:worker_threads';
import { Refusal } from '../shared/refusal.ts';

/**
 * Runs a module in a thread of its own: it finds what it is given in `workerData` and posts one message, the result. What
 * it throws is thrown here, with its codes.
 */
export async function runInThread<Result>(module: URL, given: unknown): Promise<Result> {
  try {
    const [result] = await once(new Worker(module, { workerData: given, env: threadEnvironment() }), 'message');
    return result;
  } catch (error) {
    throw thrownInThread(error);
  }
}

/** Of the class of an error only the name crosses over. All else that it carries stays with it. */
export function thrownInThread(error: unknown): unknown {
  return error instanceof Error && error.name === 'Refusal' ? Object.setPrototypeOf(error, Refusal.prototype) : error;
}

/** Without the cache of compiled modules a thread starts three times as slowly. */
export function threadEnvironment(): Record<string, string> {
  const { directory } = enableCompileCache();
  return directory === undefined ? {} : { NODE_COMPILE_CACHE: directory };
}
