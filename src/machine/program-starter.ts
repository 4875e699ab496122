// Runs as a process of its own, for `start-program.ts`.
import { spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import type { ProgramNews, ProgramWish } from './start-program.ts';

/** So long the application may take for its last step. */
const LONGEST_END_MS = 5_000;

/** These groups of processes end with the application, however that ends. With what their first one writes. */
const groups = new Map<number, Readable | null>();

process.on('message', (wish: ProgramWish) => {
  if (wish.type === 'start') return start(wish);
  if (wish.type === 'end') return void setTimeout(() => process.kill(wish.processId, 'SIGKILL'), LONGEST_END_MS);
  // A process that has left its group could go on writing.
  groups.get(wish.processId)?.destroy();
  groups.delete(wish.processId);
});

process.on('disconnect', () => {
  for (const group of groups.keys()) {
    try {
      process.kill(-group, 'SIGKILL');
    } catch {
      // It has ended meanwhile.
    }
  }
  process.exit();
});

function start(wish: ProgramWish & { readonly type: 'start' }): void {
  const { id, program, env, cwd, outlivesUs, isHeard } = wish;
  const tell = (news: ProgramNews, told = () => {}) => void process.send?.({ id, ...news }, undefined, {}, told);
  const fail = ({ message, code }: NodeJS.ErrnoException) => tell({ type: 'failed', message, code });
  try {
    const child = spawn(program, wish.arguments, {
      ...{ env, cwd },
      detached: process.platform !== 'win32' || outlivesUs,
      windowsHide: true,
      stdio: ['ignore', isHeard ? 'pipe' : 'ignore', 'ignore'],
    });
    child.on('error', fail);
    const { pid, stdout } = child;
    if (pid === undefined) return;
    // Windows ends the children of a process by itself.
    if (process.platform !== 'win32' && !outlivesUs) groups.set(pid, stdout);
    tell({ type: 'started', processId: pid });
    stdout?.on('data', (output: Buffer) => {
      // The program waits, too, until this is read.
      stdout.pause();
      tell({ type: 'output', output }, () => stdout.resume());
    });
    child.on('exit', (status) => tell({ type: 'ended', status }));
    child.on('close', () => tell({ type: 'silent' }));
  } catch (error) {
    fail(error as NodeJS.ErrnoException);
  }
}
