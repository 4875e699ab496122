import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const STARTER = fileURLToPath(new URL('./application-starter.ts', import.meta.url));

export interface Relaunch {
  /** Null: this same application. */
  readonly executable: string | null;
  readonly arguments: readonly string[];
}

/**
 * What the launcher says to this application alone: where its resources lie, and how it keeps its memory. Programs that
 * it starts don't get them, nor what the user starts from those.
 */
const OWN_VARIABLES = ['MELVANE_RESOURCES', 'MALLOC_MMAP_THRESHOLD_', 'MALLOC_TRIM_THRESHOLD_'];

/** Takes them out of the environment that others inherit. */
export function takeOwnVariables(): Readonly<Record<string, string>> {
  const taken: Record<string, string> = {};
  for (const name of OWN_VARIABLES) {
    const value = process.env[name];
    if (value !== undefined) taken[name] = value;
    delete process.env[name];
  }
  return taken;
}

/**
 * Leaves a small process behind that starts the program once this one has ended. To be called as the last thing: the
 * pipe that tells it so must not be inherited by any other child.
 */
export function startAfterThisProcess(relaunch: Relaunch, ownVariables: Readonly<Record<string, string>>): void {
  const command =
    relaunch.executable === null
      ? [process.execPath, STARTER, process.execPath, ...process.execArgv, process.argv[1] ?? '', ...relaunch.arguments]
      : [...starterOfItsOwn(), relaunch.executable, ...relaunch.arguments];
  const [program = '', ...programArguments] = command;
  const starter = spawn(program, programArguments, {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
    // Another application has a launcher of its own.
    env: { ...process.env, ...(relaunch.executable === null && ownVariables) },
  });
  starter.on('error', (error) => console.error('The application could not be started again:', error));
  starter.unref();
}

/** An AppImage is a drive that goes with its process, and our own programs lie on it. */
function starterOfItsOwn(): readonly string[] {
  if (process.platform === 'win32') return [process.execPath, STARTER];
  return ['/bin/sh', '-c', 'while read -r _; do :; done; exec "$@" </dev/null', 'sh'];
}
