import { constants } from 'node:fs';
import { access, realpath, stat } from 'node:fs/promises';
import { delimiter, isAbsolute, join } from 'node:path';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { packageManagerFolders } from '../../shared/package-manager-folders.ts';

const isWindows = process.platform === 'win32';

/** The real path of the first candidate that can be run, or null. Nothing is remembered: tools come and go. */
export async function findExecutable(candidates: readonly string[]): Promise<string | null> {
  for (const candidate of candidates) {
    if (!isAbsolute(candidate) || hasControlCharacters(candidate)) continue;
    try {
      const path = await realpath(candidate);
      if (!(await stat(path)).isFile() || (isWindows && !/\.exe$/i.test(path))) continue;
      await access(path, isWindows ? constants.F_OK : constants.X_OK);
      return path;
    } catch {
      // The next candidate may do.
    }
  }
  return null;
}

/** Where a program may lie by the search path. Relative entries are left out: they depend on the working folder. */
export function pathExecutables(name: string, searchPath = process.env.PATH ?? ''): readonly string[] {
  return searchPath
    .split(delimiter)
    .filter((folder) => isAbsolute(folder))
    .map((folder) => join(folder, programFile(name)));
}

export function findFfmpegTool(name: 'ffmpeg' | 'ffprobe'): Promise<string | null> {
  return findExecutable([
    ...packageManagerFolders(process.platform, process.env).map((folder) => join(folder, programFile(name))),
    ...pathExecutables(name),
  ]);
}

function programFile(name: string): string {
  return isWindows ? `${name}.exe` : name;
}
