import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join, relative, resolve } from 'node:path';
import { readSmallFileNow } from '../machine/read-file.ts';
import { type Environment, findApplicationDataFolder, findCacheFolder } from '../machine/system-folders.ts';
import { isRecord } from '../shared/record.ts';
import type { ApplicationFacts } from './application.ts';

/**
 * The launcher of a packaged build says in MELVANE_RESOURCES where the resources lie; without it this is a development
 * run, started from the folder of the package itself.
 */
export function readApplicationFacts(applicationFolder: string): ApplicationFacts {
  const { name, version } = readPackage(join(applicationFolder, 'package.json'));
  const applicationDataFolder = findApplicationDataFolder(process.platform, process.env, homedir());
  // Started by a relative path, the launcher gives a relative one.
  const packagedResources = process.env.MELVANE_RESOURCES ? resolve(process.env.MELVANE_RESOURCES) : null;
  return {
    packaged: packagedResources !== null,
    version,
    packageName: name,
    applicationFolder,
    resourcesFolder: packagedResources ?? join(applicationFolder, 'assets'),
    applicationDataFolder,
    defaultProfileFolder: join(applicationDataFolder, name),
    cacheFolder: join(findCacheFolder(process.platform, process.env, homedir()), name),
    videosFolder: findVideosFolder(process.platform, process.env, homedir()),
    arguments: process.argv.slice(2),
    // npm changes to the package's folder before it runs a script and keeps here where the user stood.
    workingFolder: process.env.INIT_CWD || process.cwd(),
    systemLanguage: new Intl.Locale(new Intl.DateTimeFormat().resolvedOptions().locale).baseName,
  };
}

/** On Linux the desktop names the folder, often in the user's language: XDG_VIDEOS_DIR="$HOME/Vidéos". */
export function findVideosFolder(platform: NodeJS.Platform, environment: Environment, home: string): string {
  if (platform === 'win32') return join(home, 'Videos');
  if (platform === 'darwin') return join(home, 'Movies');
  const list = join(findApplicationDataFolder(platform, environment, home), 'user-dirs.dirs');
  const [, chosen] = /^XDG_VIDEOS_DIR="(.+)"$/m.exec(readTextOrNothing(list)) ?? [];
  const folder = chosen?.replace(/^\$HOME(?=\/|$)/, home);
  // A desktop without such a folder names the home folder itself.
  return folder && isAbsolute(folder) && relative(home, folder) !== '' ? folder : join(home, 'Videos');
}

function readTextOrNothing(file: string): string {
  try {
    return readSmallFileNow(file, 64 * 1024).toString('utf8');
  } catch {
    return '';
  }
}

function readPackage(path: string): { readonly name: string; readonly version: string } {
  const description: unknown = JSON.parse(readFileSync(path, 'utf8'));
  if (!isRecord(description) || typeof description.name !== 'string' || typeof description.version !== 'string') {
    throw new Error(`No name and version in ${path}`);
  }
  return { name: description.name, version: description.version };
}
