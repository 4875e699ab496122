import { setTimeout as wait } from 'node:timers/promises';
import { endGroup, lowerPriority } from './process-groups.ts';
import { startProgram } from './start-program.ts';

export interface ProgramRun {
  /** An absolute path. */
  readonly program: string;
  readonly arguments: readonly string[];
  /** Null: that of this process. */
  readonly environment: NodeJS.ProcessEnv | null;
  /** Where it runs, for names without a path. Null: where this process does. */
  readonly folder: string | null;
  /** 'lowest': only what no other program needs, for long work. A busy computer may hold it up for seconds. */
  readonly priority: 'normal' | 'lowest';
  readonly longestMs: number;
  readonly signal: AbortSignal | null;
  /** Gets what the program writes to its standard output. What it throws ends the program. */
  hear(output: Buffer): void;
}

export type ProgramFailure = 'not-started' | 'failed' | 'too-long' | 'cancelled' | 'output';

export class ProgramError extends Error {
  override readonly name = 'ProgramError';
  readonly reason: ProgramFailure;
  /** False: a process of this run could not be ended, and may still write to its files. */
  readonly hasEnded: boolean;

  constructor(program: string, reason: ProgramFailure, hasEnded: boolean, cause: unknown) {
    super(`${program}: ${reason}`, { cause });
    this.reason = reason;
    this.hasEnded = hasEnded;
  }
}

/** Only a process that has left its group can keep the output open. */
const LAST_OUTPUT_MS = 5000;

/**
 * Runs an outside program. It has ended when all processes that it started have, and all of them end with this process,
 * however that ends.
 */
export async function runProgram({ program, signal, hear, ...run }: ProgramRun): Promise<void> {
  if (signal?.aborted) throw new ProgramError(program, 'cancelled', true, signal.reason);
  let failure: { readonly reason: ProgramFailure; readonly cause: unknown } | null = null;
  const over = Promise.withResolvers<void>();
  const end = (reason: ProgramFailure, cause: unknown) => {
    failure ??= { reason, cause };
    over.resolve();
  };
  const cancel = () => end('cancelled', signal?.reason);
  const timer = setTimeout(() => end('too-long', null), run.longestMs);
  signal?.addEventListener('abort', cancel);
  const stopWaiting = () => {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  };

  const started = await startProgram({
    ...run,
    program,
    outlivesUs: false,
    hear(output) {
      if (failure) return;
      try {
        hear(output);
      } catch (cause) {
        end('output', cause);
      }
    },
  }).catch((cause: unknown) => {
    stopWaiting();
    throw new ProgramError(program, 'not-started', true, cause);
  });
  const { processId } = started;
  if (run.priority === 'lowest') lowerPriority(processId);
  let leaderHasEnded = false;
  void started.ended.then((status) => {
    leaderHasEnded = true;
    if (status === 0) over.resolve();
    else end('failed', status);
  });

  await over.promise;
  stopWaiting();
  const hasEnded = await endGroup(processId, leaderHasEnded);
  // What it wrote last may still be on its way.
  await Promise.race([started.silent, wait(LAST_OUTPUT_MS, null, { ref: false })]);
  if (hasEnded) started.forget();
  // Only the functions above set it, which the compiler doesn't see.
  const found = failure as { readonly reason: ProgramFailure; readonly cause: unknown } | null;
  if (found) throw new ProgramError(program, found.reason, hasEnded, found.cause);
}

/** All that a program writes, as long as that isn't too much. */
export async function readProgramOutput(run: Omit<ProgramRun, 'hear'>, largest: number): Promise<string> {
  const parts: Buffer[] = [];
  let length = 0;
  await runProgram({
    ...run,
    hear(output) {
      length += output.length;
      if (length > largest) throw new Error(`More than ${largest} bytes.`);
      parts.push(output);
    },
  });
  return Buffer.concat(parts).toString();
}
