import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { threadEnvironment } from './run-in-thread.ts';

const STARTER = fileURLToPath(new URL('./program-starter.ts', import.meta.url));

export interface ProgramStart {
  /** Its path, or a name that the search path leads to. */
  readonly program: string;
  readonly arguments: readonly string[];
  /** Null: that of this process. */
  readonly environment: NodeJS.ProcessEnv | null;
  /** Null: that of this process. */
  readonly folder: string | null;
  /** False: it ends with this process at the latest, however that ends, and so do all that it started, except on Windows. */
  readonly outlivesUs: boolean;
  /** Gets what it writes to its standard output; null: nobody does. */
  readonly hear: ((output: Buffer) => void) | null;
}

export interface StartedProgram {
  readonly processId: number;
  /** With its exit status. Null: a signal has ended it, or nobody can tell any more. */
  readonly ended: Promise<number | null>;
  /** All that it wrote was heard. */
  readonly silent: Promise<void>;
  /** All processes of its group have ended, and their ids may soon be those of others. */
  forget(): void;
}

export type ProgramWish =
  | {
      readonly type: 'start';
      readonly id: number;
      readonly program: string;
      readonly arguments: readonly string[];
      readonly env: NodeJS.ProcessEnv;
      readonly cwd: string | undefined;
      readonly outlivesUs: boolean;
      readonly isHeard: boolean;
    }
  | { readonly type: 'forget' | 'end'; readonly processId: number };

export type ProgramNews =
  | { readonly type: 'started'; readonly processId: number }
  | { readonly type: 'failed'; readonly message: string; readonly code: string | undefined }
  | { readonly type: 'output'; readonly output: Buffer }
  | { readonly type: 'ended'; readonly status: number | null }
  | { readonly type: 'silent' };

interface Starter {
  readonly process: ChildProcess;
  readonly programs: Map<number, (news: ProgramNews) => void>;
}

let starter: Starter | null = null;
let lastId = 0;

/**
 * For each program that it starts, Linux copies the tables of a process. That holds up one with a large show for tens of
 * milliseconds, so a small process does it for us. It is quickest to have while this one is small, too.
 */
export function prepareStarter(): void {
  starter ??= createStarter();
}

/**
 * For the last moment of this process: its end waits for all its threads, and one may hang with a drive. After a few
 * seconds it is killed.
 */
export function endInAnyCase(): void {
  starter?.process.send({ type: 'end', processId: process.pid } satisfies ProgramWish, () => {});
}

function createStarter(): Starter {
  const started = fork(STARTER, {
    // A key that ends this process in a terminal must not end it first.
    detached: process.platform !== 'win32',
    // Started again by itself, the application has no terminal, and Windows would open one for this process.
    windowsHide: true,
    env: { ...process.env, ...threadEnvironment() },
    execArgv: [],
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const programs: Starter['programs'] = new Map();
  const lose = () => {
    if (starter?.process === started) starter = null;
    for (const tell of programs.values()) {
      tell({ type: 'failed', message: 'What starts programs has ended.', code: undefined });
    }
  };
  started.on('error', lose).on('exit', lose);
  started.on('message', ({ id, ...news }: ProgramNews & { readonly id: number }) => programs.get(id)?.(news));
  started.unref();
  started.channel?.unref();
  return { process: started, programs };
}

/** Fails with the system's error when the program can't be started. */
export async function startProgram({ hear, environment, folder, ...start }: ProgramStart): Promise<StartedProgram> {
  starter ??= createStarter();
  const { process: ours, programs } = starter;
  const id = ++lastId;
  const started = Promise.withResolvers<number>();
  const ended = Promise.withResolvers<number | null>();
  const silent = Promise.withResolvers<void>();
  const send = (wish: ProgramWish) => void ours.send(wish, () => {});

  programs.set(id, (news) => {
    if (news.type === 'started') started.resolve(news.processId);
    else if (news.type === 'output') hear?.(news.output);
    else if (news.type === 'ended') ended.resolve(news.status);
    else {
      programs.delete(id);
      if (programs.size === 0) ours.channel?.unref();
      if (news.type === 'failed') started.reject(Object.assign(new Error(news.message), { code: news.code }));
      ended.resolve(null);
      silent.resolve();
    }
  });
  // Whoever waits for a program doesn't end before.
  ours.channel?.ref();
  send({
    ...start,
    type: 'start',
    id,
    env: environment ?? process.env,
    cwd: folder ?? undefined,
    isHeard: hear !== null,
  });
  const processId = await started.promise;
  return {
    processId,
    ended: ended.promise,
    silent: silent.promise,
    forget: () => send({ type: 'forget', processId }),
  };
}
