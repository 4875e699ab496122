/*
 * Starts the fixture program as real child processes and follows them through a server on a local
 * socket, where they report events as lines of JSON. `start` spawns a process, `happened` waits
 * until enough events of one name have come, and `tell` writes orders back over the connection on
 * which that process reported. The events, the waiting callbacks and the connections are shared
 * and begin empty for each test, so these tests can't run side by side. A test has to await an
 * event of a process before it gives it orders.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

interface Event {
  readonly process: number;
  readonly event: string;
  readonly value: unknown;
}

const PROGRAM = join(import.meta.dirname, 'application-life.fixture.ts');

let folder: string;
let server: ReturnType<typeof createServer>;
let events: Event[];
let waiting: (() => void)[];
const lines = new Map<number, Socket>();

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'life-'));
  events = [];
  waiting = [];
  server = createServer((socket) => {
    let text = '';
    socket.on('error', () => {});
    socket.setEncoding('utf8').on('data', (part: string) => {
      text += part;
      const parts = text.split('\n');
      // A part may end in the middle of a line, so the last piece waits for the next part:
      // `{"a":1}\n{"b"` gives one whole line and keeps `{"b"`.
      text = parts.pop() ?? '';
      for (const line of parts) {
        const event = JSON.parse(line) as Event;
        lines.set(event.process, socket);
        events.push(event);
      }
      // The list is emptied before anybody wakes. A waiter that still lacks events puts itself in
      // again for the next part.
      for (const wake of waiting.splice(0)) wake();
    });
  });
  server.listen(join(folder, 'reports'));
  await once(server, 'listening');
});

afterEach(async () => {
  // The server reports 'close' only when its last connection has ended, so the connections have to
  // go first.
  for (const line of lines.values()) line.destroy();
  lines.clear();
  server.close();
  await once(server, 'close');
  rmSync(folder, { recursive: true, maxRetries: 5 });
});

function start(profile: string, words: readonly string[] = [], workingFolder = folder) {
  const child = spawn(process.execPath, [PROGRAM, join(folder, 'reports'), profile, ...words], {
    cwd: workingFolder,
    env: { ...process.env, INIT_CWD: '' },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  // 'close' comes after the process has ended and its error output is closed, so `complaints` is
  // complete by then. A process ended by a signal has the status null, and the signal's name
  // stands in for it, such as 'SIGKILL'.
  const ended = once(child, 'close').then(([status, signal]) => status ?? signal);
  let complaints = '';
  child.stderr.setEncoding('utf8').on('data', (part: string) => {
    complaints += part;
  });
  return {
    id: child.pid ?? 0,
    kill: (signal: NodeJS.Signals) => child.kill(signal),
    ended,
    complaints: () => complaints,
    /** As when the terminal is closed from which it was started. */
    stopListening: () => child.stderr.destroy(),
  };
}

/**
 * Counts from the beginning of the test and over all processes: the second process to hold a
 * profile is awaited with `times` 2, not 1. It has no time limit of its own.
 */
async function happened(event: string, times = 1): Promise<readonly Event[]> {
  for (;;) {
    const found = events.filter((one) => one.event === event);
    if (found.length >= times) return found;
    await new Promise<void>((wake) => waiting.push(wake));
  }
}

/**
 * An order to a process that has not reported yet is dropped silently. Several orders may go in
 * one text, parted by line breaks.
 */
const tell = (id: number, order: string) => lines.get(id)?.write(`${order}\n`);
const courseOf = (id: number) => events.filter((one) => one.process === id).map((one) => one.event);

test('of many that start at once exactly one holds the profile and hears of the others', async () => {
  // A Unix socket's address holds little more than 100 bytes, and the first folder name alone has
  // 150.
  const profile = join(folder, 'x'.repeat(150), 'longer than the address of a socket may be');
  const started = Array.from({ length: 8 }, (_, index) => start(profile, [`--number=${index}`]));
  await Promise.all([happened('holds'), happened('handed over', 7), happened('later launch', 7)]);

  // Which of the eight wins is open, so the holder is found by its report. The seven others must
  // end with status 0.
  const holder = events.find((one) => one.event === 'holds')?.process ?? 0;
  const others = started.filter((one) => one.id !== holder);
  expect(await Promise.all(others.map((one) => one.ended))).toEqual(others.map(() => 0));
  expect(events.filter((one) => one.event === 'holds')).toHaveLength(1);

  // Starts in another folder than the holder, to show that the launch carries its own working
  // folder, from which a relative file name counts.
  const late = start(profile, ['song night.zsn', '--settings'], tmpdir());
  await late.ended;
  expect((await happened('later launch', 8)).at(-1)?.value).toEqual({
    arguments: [join(folder, 'reports'), profile, 'song night.zsn', '--settings'],
    workingFolder: tmpdir(),
  });
  tell(holder, 'quit');
  await started.find((one) => one.id === holder)?.ended;
  // The address file lies there only while the profile is held. The lock file stays.
  expect(readdirSync(profile)).toEqual(['application.lock']);
});

test('a holder that was killed locks nobody out', async () => {
  const profile = join(folder, 'profile');
  const killed = start(profile);
  await happened('holds');
  // SIGKILL leaves the process no chance to run its exit handler, so the profile is never released
  // by its holder.
  killed.kill('SIGKILL');
  await killed.ended;
  const next = start(profile);
  expect((await happened('holds', 2)).map((one) => one.process)).toEqual([killed.id, next.id]);
  tell(next.id, 'quit');
  expect(await next.ended).toBe(0);
});

test.skipIf(process.platform === 'win32')('only the owner of the profile can hand a launch over', async () => {
  const profile = join(folder, 'profile');
  const holder = start(profile);
  await happened('holds');
  const addressFile = join(profile, 'application.address');
  const { path } = JSON.parse(readFileSync(addressFile, 'utf8')) as { path: string };
  expect(statSync(addressFile).mode & 0o777).toBe(0o600);
  expect(statSync(dirname(path)).mode & 0o777).toBe(0o700);

  const stranger = connect(path);
  stranger.write(`${JSON.stringify({ secret: 'guessed', arguments: ['--settings'], workingFolder: '/' })}\n`);
  await once(stranger, 'close');
  // The connection was closed without a 'later launch' being raised: a wrong secret gets nothing
  // through.
  expect(courseOf(holder.id)).toEqual(['holds']);
  tell(holder.id, 'quit');
  await holder.ended;
});

test('a quit can be refused at the request and at the final notice, and is asked anew each time', async () => {
  const application = start(join(folder, 'profile'));
  await happened('holds');
  tell(application.id, 'refuse quit\nrefuse final notice\nquit');
  await happened('quit requested');
  // The signal is bound to the same `quit` as the order, so it has to ask again although the first
  // request was refused.
  application.kill('SIGTERM');
  await happened('final notice');
  tell(application.id, 'throw');
  await happened('survived');
  tell(application.id, 'quit');
  expect(await application.ended).toBe(0);
  const round = ['quit requested', 'windows closed', 'final notice'];
  // The first request is refused and stands alone. The second round gets as far as the final
  // notice, which is refused, so the process lives on and survives a fault. Only the third round
  // reaches the end.
  const course = ['holds', 'quit requested', ...round, 'survived', ...round, 'browser closed'];
  expect(courseOf(application.id)).toEqual(course);
  expect(application.complaints()).toContain('A fault in a timer');
});

test('a fault of which nobody can read is no further fault', async () => {
  const application = start(join(folder, 'profile'));
  await happened('holds');
  // From here on, what the process writes to its error output fails. If that counted as a fault,
  // reporting it would cause the next one.
  application.stopListening();
  tell(application.id, 'start thread');
  await happened('thread');
  tell(application.id, 'throw');
  await happened('survived');
  tell(application.id, 'quit');
  expect(await application.ended).toBe(0);
});

test.runIf(process.platform !== 'win32')('it ends, and starts anew, although a thread hangs', async () => {
  const sign = join(folder, 'hangs');
  const application = start(join(folder, 'profile'));
  await happened('holds');
  tell(application.id, `hang ${sign}`);
  await expect.poll(() => existsSync(sign)).toBe(true);
  tell(application.id, 'relaunch\nquit');
  // The hanging thread keeps the process from ending with a status. The relaunch comes all the
  // same, because the starter waits for its pipe to close, however the process ended.
  expect(await application.ended).toBe('SIGKILL');
  const [, anew] = await happened('holds', 2);
  tell(anew?.process ?? 0, 'exit 0');
});

test('a relaunch begins when the old process has ended, and not at all after an exit', async () => {
  const profile = join(folder, 'profile');
  const old = start(profile);
  await happened('holds');
  tell(old.id, 'relaunch --after-show-restore\nquit');
  expect(await old.ended).toBe(0);
  const [, anew] = await happened('holds', 2);
  expect(anew?.value).toEqual(['--after-show-restore']);
  expect(courseOf(old.id).at(-1)).toBe('browser closed');

  // The new process is no child of this one, so the end of its connection has to tell that it is
  // gone. The listener must stand before the order to exit is given.
  const gone = once(lines.get(anew?.process ?? 0) ?? server, 'close');
  tell(anew?.process ?? 0, 'relaunch again\nexit 1');
  await gone;
  const last = start(profile);
  await happened('holds', 3);
  tell(last.id, 'quit');
  await last.ended;
  // The old process, its successor and `last`: a relaunch after `exit 1` would have added a
  // fourth.
  expect(new Set(events.map((one) => one.process)).size).toBe(3);
});

test('where its resources lie is for the application alone, also when it starts anew', async () => {
  // Spawning copies the environment at once, so the variable need only be set for this one call.
  vi.stubEnv('MELVANE_RESOURCES', '/delivered');
  const old = start(join(folder, 'profile'));
  vi.unstubAllEnvs();
  await happened('holds');
  tell(old.id, 'resources\nrelaunch\nquit');
  const [, anew] = await happened('holds', 2);
  tell(anew?.process ?? 0, 'resources');
  // What it starts would inherit the second.
  const known = ['/delivered', null];
  // Each process knows the folder but no longer has it in its environment. The second can know it
  // only because the relaunch handed it on.
  expect((await happened('resources', 2)).map(({ value }) => value)).toEqual([known, known]);
  tell(anew?.process ?? 0, 'exit 0');
});

test('a launch that comes while the application closes starts once that has ended', async () => {
  const profile = join(folder, 'profile');
  const closing = start(profile);
  await happened('holds');
  tell(closing.id, 'refuse later launch');
  const next = start(profile, ['again']);
  await happened('later launch');
  tell(closing.id, 'quit');
  await closing.ended;
  // The process that was refused holds the profile itself now, with its own arguments: nothing
  // else was started for it.
  expect((await happened('holds', 2)).at(-1)).toEqual({ process: next.id, event: 'holds', value: ['again'] });
  tell(next.id, 'quit');
  await next.ended;
});

test('a start that fails ends the process, so that it does not keep the profile unseen', async () => {
  const blocked = join(folder, 'a file');
  writeFileSync(blocked, '');
  const failing = start(blocked);
  // No desktop is attached yet, and a fault then ends the process with status 1.
  expect(await failing.ended).toBe(1);
  expect(failing.complaints()).toContain('EEXIST');
});
