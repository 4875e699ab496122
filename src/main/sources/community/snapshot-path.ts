import { homedir } from 'node:os';
import { join } from 'node:path';

/** Where another program keeps its copy of the catalog. */
export function snapshotPath(profileFolder: string): string {
  const { LOCALAPPDATA, XDG_DATA_HOME } = process.env;
  const base =
    process.platform === 'win32' ? LOCALAPPDATA || profileFolder : XDG_DATA_HOME || join(homedir(), '.local', 'share');
  return join(base, 'TarnwickMelvane', 'karaokenerds', 'community.sqlite');
}
