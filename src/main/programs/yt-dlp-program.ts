import { Refusal } from '../../shared/refusal.ts';
import { findExecutable, pathExecutables } from './find-executable.ts';

/** `selected`: the host's own choice, which no other copy replaces; empty for none. */
export async function resolveYtDlpExecutable(selected: string, searchPath = process.env.PATH ?? ''): Promise<string> {
  const found = await findExecutable(selected === '' ? pathExecutables('yt-dlp', searchPath) : [selected]);
  if (found !== null) return found;
  throw new Refusal('yt-dlp was not found. Prepare a managed build or correct your custom executable in Preferences.');
}

/** A managed build uses the one script runtime that we give it, and fetches nothing of its own. */
export function managedYtDlpOptions(runtimePath: string | null): readonly string[] {
  if (runtimePath === null) return [];
  return ['--no-js-runtimes', '--js-runtimes', `node:${runtimePath}`, '--no-remote-components'];
}

/** Undefined: the child gets ours. The runtime of a managed build must not take over how we were started. */
export function ytDlpEnvironment(managedRuntime: boolean): NodeJS.ProcessEnv | undefined {
  if (!managedRuntime) return undefined;
  const { NODE_OPTIONS, NODE_PATH, ...environment } = process.env;
  return environment;
}
