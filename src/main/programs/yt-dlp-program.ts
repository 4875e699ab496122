import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { packageManagerFolders } from '../../shared/package-manager-folders.ts';
import { findExecutable, pathExecutables } from './find-executable.ts';

const INSTALL_COMMANDS: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'winget install yt-dlp.yt-dlp',
  darwin: 'brew install yt-dlp',
};
/** The yt-dlp of Debian and Ubuntu themselves is too old for us. */
const LINUX_COMMAND = 'sudo apt-get install pipx && pipx install yt-dlp';

/** How the host gets the newest yt-dlp. It continues "Install it with". */
export const YT_DLP_INSTALLATION = `“${INSTALL_COMMANDS[process.platform] ?? LINUX_COMMAND}” in a terminal`;

/** `selected`: the host's own choice, which no other copy replaces; empty for none. Null: it isn't there. */
export function resolveYtDlpExecutable(selected: string, searchPath = installedPath()): Promise<string | null> {
  return findExecutable(selected === '' ? pathExecutables('yt-dlp', searchPath) : [selected]);
}

/** First where those commands put it, which the search path often lacks. */
function installedPath(): string {
  const folders = [...packageManagerFolders(process.platform, process.env), join(homedir(), '.local', 'bin')];
  return [...folders, process.env.PATH].join(delimiter);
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
