import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { endGroup, lowerPriority, watchGroup } from './process-groups.ts';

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
  const child = spawn(program, run.arguments, {
    detached: process.platform !== 'win32',
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'ignore'],
    env: run.environment ?? process.env,
    cwd: run.folder ?? undefined,
  });
  const { pid } = child;
  if (pid === undefined) {
    const [cause] = await once(child, 'error');
    throw new ProgramError(program, 'not-started', true, cause);
  }
  watchGroup(pid);
  if (run.priority === 'lowest') lowerPriority(pid);

  let failure: { readonly reason: ProgramFailure; readonly cause: unknown } | null = null;
  const ended = Promise.withResolvers<void>();
  const end = (reason: ProgramFailure, cause: unknown) => {
    failure ??= { reason, cause };
    child.stdout.destroy();
    ended.resolve();
  };
  const cancel = () => end('cancelled', signal?.reason);
  const timer = setTimeout(() => end('too-long', null), run.longestMs);
  signal?.addEventListener('abort', cancel);
  const closed = once(child, 'close');
  child.on('exit', (code) => (code === 0 ? ended.resolve() : end('failed', code)));
  child.stdout.on('data', (output: Buffer) => {
    try {
      hear(output);
    } catch (cause) {
      end('output', cause);
    }
  });

  await ended.promise;
  clearTimeout(timer);
  signal?.removeEventListener('abort', cancel);
  const hasEnded = await endGroup(pid, child.exitCode !== null);
  // What it wrote last may still be on its way.
  await Promise.race([closed, wait(LAST_OUTPUT_MS, null, { ref: false })]);
  child.stdout.destroy();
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
