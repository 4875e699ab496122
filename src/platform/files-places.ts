/*
 * Collects the places that a file dialog offers for a quick jump: home, the user's own folders,
 * and the drives. Folders and drives are looked up side by side from what the running system
 * offers, and settings that can't be read leave the usual names under home. All candidates but
 * home are then tested on the disk, and those that are absent or too slow are dropped without
 * changing the order.
 */
import { execFile } from 'node:child_process';
import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import type { FilePlace } from '../shared/drawn-files.ts';

const run = promisify(execFile);

/** The user's folders in the order in which the dialog shows them, with what Linux and Windows call them. */
const userFolders = [
  { name: 'Desktop', linux: 'XDG_DESKTOP_DIR', windows: 'Desktop' },
  { name: 'Documents', linux: 'XDG_DOCUMENTS_DIR', windows: 'Personal' },
  { name: 'Downloads', linux: 'XDG_DOWNLOAD_DIR', windows: '{374DE290-123F-4565-9164-39C4925E467B}' },
  { name: 'Music', linux: 'XDG_MUSIC_DIR', windows: 'My Music' },
  { name: 'Pictures', linux: 'XDG_PICTURES_DIR', windows: 'My Pictures' },
  { name: 'Videos', linux: 'XDG_VIDEOS_DIR', windows: 'My Video' },
] as const;

/** Folders that the user has moved or that have another name in the user's language. */
export function readLinuxFolders(settings: string, home: string): ReadonlyMap<string, string> {
  // The value runs to the last quote of its line, so escaped quotes inside it are kept.
  const lines = settings.matchAll(/^\s*(XDG_\w+_DIR)="(.*)"/gm);
  // Home is filled in before the backslashes go. A path that begins with an escaped dollar sign
  // therefore stays literal.
  return new Map(
    lines.map(([, key = '', path = '']) => [key, path.replace(/^\$HOME/, home).replaceAll(/\\(.)/g, '$1')]),
  );
}

export function readWindowsFolders(registry: string, environment: NodeJS.ProcessEnv): ReadonlyMap<string, string> {
  // Columns are parted by four blanks, so a name with single blanks such as "My Music" stays
  // whole.
  const lines = registry.matchAll(/^ {4}(.+?) {4}REG_\w+ {4}(.+?)\r?$/gm);
  // A variable that isn't set stays in the path as it was written.
  const fill = (path: string) => path.replaceAll(/%(\w+)%/g, (whole, name: string) => environment[name] ?? whole);
  return new Map(lines.map(([, key = '', path = '']) => [key, fill(path)]));
}

async function findUserFolders(home: string): Promise<readonly FilePlace[]> {
  let moved: ReadonlyMap<string, string> = new Map();
  if (process.platform === 'linux') {
    // An empty variable counts as unset, hence || and not ??.
    const settings = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs');
    moved = readLinuxFolders(await readFile(settings, 'utf8').catch(() => ''), home);
  } else if (process.platform === 'win32') {
    const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
    // A failed query gives empty text, from which no moved folders are read.
    const { stdout } = await run('reg', ['query', key], { windowsHide: true }).catch(() => ({ stdout: '' }));
    moved = readWindowsFolders(stdout, process.env);
  }
  return userFolders.map(({ name, linux, windows }) => {
    // On macOS the folder for videos is called Movies.
    const usual = join(home, process.platform === 'darwin' && name === 'Videos' ? 'Movies' : name);
    const path = moved.get(process.platform === 'win32' ? windows : linux) ?? usual;
    // The label is the real name on the disk: Music that was moved to "/home/mo/Musik" is shown as
    // "Musik".
    return { label: basename(path), path, kind: 'folder' };
  });
}

/** The places in the table of mounts where the system puts the drives that a user plugs in. */
export function readLinuxDrives(mounts: string): readonly string[] {
  // The second column of a mount line is the path. It can be split at blanks because blanks within
  // it are written as codes.
  const paths = mounts.split('\n').map((line) => line.split(' ')[1] ?? '');
  // The codes are octal: "\040" is 32, a blank.
  const written = paths.map((path) =>
    path.replaceAll(/\\(\d{3})/g, (_, code) => String.fromCharCode(parseInt(code, 8))),
  );
  return written.filter((path) => /^\/(media|run\/media|mnt)(\/|$)/.test(path));
}

async function findDrives(): Promise<readonly FilePlace[]> {
  const drive = (path: string, label: string): FilePlace => ({ label, path, kind: 'drive' });
  if (process.platform === 'win32') {
    // Every letter is offered here; findPlaces drops those where no drive answers.
    return Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ', (letter) => drive(`${letter}:\\`, `${letter}:`));
  }
  const computer = drive('/', 'Computer');
  if (process.platform === 'darwin') {
    const names = await readdir('/Volumes').catch(() => []);
    return [computer, ...names.map((name) => drive(join('/Volumes', name), name))];
  }
  const mounts = await readFile('/proc/self/mounts', 'utf8').catch(() => '');
  return [computer, ...readLinuxDrives(mounts).map((path) => drive(path, basename(path)))];
}

/** A drive that answers too late counts as absent, so that the dialog opens at once. */
async function isThere({ path }: FilePlace): Promise<boolean> {
  // The timer doesn't keep the process alive when the disk has answered first.
  const late = new Promise<false>((resolve) => setTimeout(resolve, 300, false).unref());
  const found = stat(path).then(
    (status) => status.isDirectory(),
    () => false,
  );
  return Promise.race([found, late]);
}

export async function findPlaces(home: string): Promise<readonly FilePlace[]> {
  const found = await Promise.all([findUserFolders(home), findDrives()]);
  // A user folder set to home itself would otherwise show home twice.
  const places = found.flat().filter(({ path }) => path !== home);
  // All are tested at once, so several dead drives cost about 300 ms together and not 300 ms each.
  const there = await Promise.all(places.map(isThere));
  // Home is listed without a test, so the list is never empty.
  return [{ label: 'Home', path: home, kind: 'home' }, ...places.filter((_, index) => there[index])];
}
