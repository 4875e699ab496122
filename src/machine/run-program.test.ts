/*
 * Runs real shell scripts through `readProgramOutput` and checks the output, the reason of each
 * failure, and that no process stays behind. The tests share one temporary folder, where a
 * background child writes its process id to the file `child`. That file is also the sign that the
 * child is ready: tests wait for it, read the id and ask `ps` about it. It has to be gone before
 * another child starts, or the old id would be taken for the new one.
 */
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { type ProgramRun, readProgramOutput } from './run-program.ts';

const folder = mkdtempSync(join(tmpdir(), 'program-'));
afterEach(() => rmSync(join(folder, 'child'), { force: true }));
afterAll(() => rmSync(folder, { recursive: true }));

/** Starts a child that hears no polite signal, notes its id, and keeps the output open. */
const WITH_CHILD = `
sh -c 'trap "" TERM HUP INT; echo $$ > "$0.new"; mv "$0.new" "$0"; while :; do sleep 1; done' "$1" &
while [ ! -e "$1" ]; do sleep 0.01; done
`;

/**
 * The script sees `sh` as `$0` and the path of the child's file as `$1`. More than 100 bytes of
 * output is a failure. `change` is spread last, so it can replace any of the defaults, even the
 * program.
 */
function shell(script: string, change: Partial<ProgramRun> = {}): Promise<string> {
  return readProgramOutput(
    {
      program: '/bin/sh',
      arguments: ['-c', script, 'sh', join(folder, 'child')],
      environment: null,
      folder: null,
      priority: 'normal',
      longestMs: 10_000,
      signal: null,
      ...change,
    },
    100,
  );
}

function childId(): number {
  return Number(readFileSync(join(folder, 'child'), 'utf8'));
}

/** One that has ended may still be listed until the system has taken note of it. */
function isRunning(processId: number): boolean {
  // `state=` leaves out the heading, so an unknown id prints nothing. That and `Z`, a process that
  // has ended but is still listed, count as ended; `S` or `R+` counts as running.
  const { stdout } = spawnSync('ps', ['-o', 'state=', '-p', String(processId)], { encoding: 'utf8' });
  return /^[^Z\s]/.test(stdout);
}

test('a program gives what it writes, and each failure says what it was', async () => {
  expect(await shell('echo "$0 $1"; exit 0')).toBe(`sh ${folder}/child\n`);
  await expect(shell('echo text; exit 3')).rejects.toMatchObject({ reason: 'failed', cause: 3 });
  // A signal leaves no exit status, so only the reason is compared.
  await expect(shell('kill -9 $$')).rejects.toMatchObject({ reason: 'failed' });
  // `yes` writes without end, so it soon passes the 100 bytes and the listener throws, which ends
  // the program.
  await expect(shell('yes')).rejects.toMatchObject({ reason: 'output', hasEnded: true });
  await expect(shell('sleep 60', { longestMs: 100 })).rejects.toMatchObject({ reason: 'too-long', hasEnded: true });
  await expect(shell('', { program: join(folder, 'absent') })).rejects.toMatchObject({
    reason: 'not-started',
    cause: { code: 'ENOENT' },
  });
  await expect(shell('', { signal: AbortSignal.abort() })).rejects.toMatchObject({ reason: 'cancelled' });
});

test('a program has ended when its child has', async () => {
  // The script itself exits with 0 as soon as the child's file exists, while the child loops on
  // and ignores TERM. The child is gone afterwards only because the run ends the whole group
  // before it resolves.
  await shell(WITH_CHILD);
  expect(isRunning(childId())).toBe(false);
  // Left in place, this file would end both the script's wait and the one below at once, with the
  // id of the first child.
  rmSync(join(folder, 'child'));
  const cancellation = new AbortController();
  const run = shell(`${WITH_CHILD} sleep 60`, { longestMs: 60_000, signal: cancellation.signal });
  await vi.waitUntil(() => existsSync(join(folder, 'child')), { timeout: 10_000 });
  cancellation.abort();
  await expect(run).rejects.toMatchObject({ reason: 'cancelled', hasEnded: true });
  expect(isRunning(childId())).toBe(false);
});

test('when the process that starts programs is killed, they end with it, and the next one starts as before', async () => {
  // `$PPID` is the parent of the shell, here the process that starts programs. Its loss is
  // reported as a failure to every run it had under way.
  await expect(shell(`${WITH_CHILD} kill -9 $PPID; sleep 60`)).rejects.toMatchObject({
    reason: 'failed',
    hasEnded: true,
  });
  expect(isRunning(childId())).toBe(false);
  expect(await shell('echo text')).toBe('text\n');
});

test('programs and their children end with a process that is killed', async () => {
  const run = { program: '/bin/sh', arguments: ['-c', `${WITH_CHILD} sleep 60`, 'sh', join(folder, 'child')] };
  // The options travel as JSON inside the script, so they can hold neither a function nor a real
  // abort signal.
  const options = { ...run, environment: null, folder: null, priority: 'normal', longestMs: 60_000, signal: null };
  const script = `
    import { readProgramOutput } from ${JSON.stringify(join(import.meta.dirname, 'run-program.ts'))};
    await readProgramOutput(${JSON.stringify(options)}, 0);
  `;
  const owner = spawn(process.execPath, ['--input-type=module', '-e', script], { stdio: 'inherit' });
  await vi.waitUntil(() => existsSync(join(folder, 'child')), { timeout: 10_000 });
  const child = childId();
  expect(isRunning(child)).toBe(true);
  // SIGKILL gives the owner no chance to clean up, so the child must be ended by something other
  // than the owner.
  owner.kill('SIGKILL');
  await vi.waitUntil(() => !isRunning(child), { timeout: 10_000 });
});
