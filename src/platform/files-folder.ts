import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FolderView } from '../shared/drawn-files.ts';
import { errorCode } from '../shared/failure.ts';
import { Refusal } from '../shared/refusal.ts';

/** What Windows hides by an attribute that Node can't read. */
const hiddenOnWindows =
  /^(\$|appdata$|desktop\.ini$|ntuser|thumbs\.db$|system volume information$|(page|swap|hiber)file?\.sys$)/i;

function isHidden(name: string): boolean {
  return name.startsWith('.') || (process.platform === 'win32' && hiddenOnWindows.test(name));
}

/** The name by which the user knows it. */
export function nameOf(path: string): string {
  return basename(path) || path;
}

/** The sentence for a file or folder that can't be reached; faults of another kind stay what they are. */
export function refusalFor(error: unknown, path: string): Refusal {
  const code = errorCode(error);
  const name = `“${nameOf(path)}”`;
  if (code === 'ENOENT') return new Refusal(`${name} was not found.`);
  if (code === 'ENOTDIR') return new Refusal(`${name} is not a folder.`);
  if (code === 'EACCES' || code === 'EPERM') return new Refusal(`You have no permission to open ${name}.`);
  if (code === '') throw error;
  return new Refusal(`${name} could not be read. Check that its drive is connected.`);
}

/** Null: neither file nor folder, or a link that leads nowhere. */
async function followLink(path: string): Promise<'folder' | 'file' | null> {
  const target = await stat(path).catch(() => null);
  if (target?.isDirectory()) return 'folder';
  return target?.isFile() ? 'file' : null;
}

function trailOf(path: string): FolderView['trail'] {
  const above = dirname(path);
  const here = { name: nameOf(path), path };
  return above === path ? [here] : [...trailOf(above), here];
}

/** Refuses with its sentence when the folder can't be read. */
export async function readFolder(path: string): Promise<FolderView> {
  let entries: readonly Dirent[];
  try {
    entries = await readdir(path, { withFileTypes: true });
  } catch (error) {
    throw refusalFor(error, path);
  }
  const folders: string[] = [];
  const files: string[] = [];
  const links: string[] = [];
  for (const entry of entries) {
    if (isHidden(entry.name)) continue;
    if (entry.isDirectory()) folders.push(entry.name);
    else if (entry.isFile()) files.push(entry.name);
    else if (entry.isSymbolicLink()) links.push(entry.name);
  }
  const targets = await Promise.all(links.map((name) => followLink(join(path, name))));
  folders.push(...links.filter((_, index) => targets[index] === 'folder'));
  files.push(...links.filter((_, index) => targets[index] === 'file'));
  return { path, trail: trailOf(path), folders, files };
}
