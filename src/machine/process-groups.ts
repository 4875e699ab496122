import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { constants, setPriority } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const isWindows = process.platform === 'win32';
const LONGEST_END_MS = 2000;

/** Ends what is left of a group. False: some of it is still there. */
export async function endGroup(leader: number, leaderHasEnded: boolean): Promise<boolean> {
  return isWindows ? leaderHasEnded || (await endTree(leader)) : await endAll(leader);
}

async function endAll(leader: number): Promise<boolean> {
  const deadline = performance.now() + LONGEST_END_MS;
  for (let pause = 5; !signalGroup(leader) && !(await onlyEndedAreLeft(leader)); pause *= 2) {
    if (performance.now() > deadline) return false;
    await wait(pause);
  }
  return true;
}

/** True: no process was left in the group. */
function signalGroup(leader: number): boolean {
  try {
    process.kill(-leader, 'SIGKILL');
    return false;
  } catch {
    return true;
  }
}

/** Linux keeps ended processes in their group until their parent, or the system's first process, has taken note. */
async function onlyEndedAreLeft(leader: number): Promise<boolean> {
  if (process.platform !== 'linux') return false;
  for (const name of await readdir('/proc')) {
    if (!/^\d/.test(name)) continue;
    const status = await readFile(`/proc/${name}/stat`, 'latin1').catch(() => '');
    // Behind the program's name, which may hold anything.
    const [state, , group] = status.slice(status.lastIndexOf(')') + 2).split(' ');
    if (Number(group) === leader && state !== 'Z') return false;
  }
  return true;
}

function endTree(leader: number): Promise<boolean> {
  const { SystemRoot = '' } = process.env;
  const taskkill = join(isAbsolute(SystemRoot) ? SystemRoot : 'C:\\Windows', 'System32', 'taskkill.exe');
  const options = { windowsHide: true, timeout: LONGEST_END_MS };
  return new Promise((resolve) => {
    execFile(taskkill, ['/PID', String(leader), '/T', '/F'], options, (error) => resolve(error === null));
  });
}

export function lowerPriority(leader: number): void {
  const { PRIORITY_LOW } = constants.priority;
  try {
    setPriority(leader, PRIORITY_LOW);
    // Linux may share the processor between sessions first, and each group is a session of its own.
    if (process.platform === 'linux') writeFileSync(`/proc/${leader}/autogroup`, String(PRIORITY_LOW));
  } catch {
    // It has ended already, or this Linux shares in one step.
  }
}
