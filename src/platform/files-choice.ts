/*
 * Decides what a confirmed file dialog should do with the paths it was given: take them, look into
 * a folder, or ask before a file is replaced. Typed text is first made an absolute path; the
 * decision then depends on the task and on what the disk holds there. Whatever can't be accepted
 * is thrown as a Refusal, whose message is the sentence for the user.
 */
import { stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { FileTask } from '../shared/drawn-files.ts';
import { errorCode } from '../shared/failure.ts';
import { Refusal } from '../shared/refusal.ts';
import type { FileFilter } from './dialogs.ts';
import { nameOf, refusalFor } from './files-folder.ts';

export type Decision =
  | { readonly kind: 'chosen'; readonly paths: readonly string[] }
  /** What was meant is a folder to look into. */
  | { readonly kind: 'enter'; readonly path: string }
  | { readonly kind: 'exists'; readonly path: string };

export interface Choice {
  readonly task: FileTask;
  readonly paths: readonly string[];
  readonly filter: FileFilter | null;
  readonly mayReplace: boolean;
}

/** A name in the folder, or any path, also with "~" and in the quotes that Windows copies paths with. */
export function typedPath(folder: string, typed: string, home: string): string {
  // Blanks go first, so that quotes are found at the very ends; both must be of the same sort.
  const text = typed.trim().replace(/^(["'])(.*)\1$/, '$2');
  if (text === '~' || /^~[/\\]/.test(text)) return join(home, text.slice(1));
  // On Windows "D:" alone means the current folder of that drive, so the backslash is added to
  // reach its root.
  return resolve(folder, /^[a-z]:$/i.test(text) ? `${text}\\` : text);
}

async function kindOf(path: string): Promise<'folder' | 'file' | null> {
  try {
    return (await stat(path)).isDirectory() ? 'folder' : 'file';
  } catch (error) {
    // Absence is an answer here, since a file to be saved needn't exist yet. Other failures become
    // refusals or are thrown on.
    if (errorCode(error) === 'ENOENT') return null;
    throw refusalFor(error, path);
  }
}

/** The name with the ending of its kind, unless it has one of them. */
function withEnding(path: string, filter: FileFilter | null): string {
  const [first] = filter?.extensions ?? [];
  if (!filter || !first || filter.extensions.includes('*')) return path;
  const lower = path.toLowerCase();
  return filter.extensions.some((extension) => lower.endsWith(`.${extension.toLowerCase()}`))
    ? path
    : `${path}.${first}`;
}

/** Looks at the disk and changes nothing there. */
export async function decide({ task, paths, filter, mayReplace }: Choice): Promise<Decision> {
  const [first] = paths;
  if (first === undefined) throw new Refusal('Choose a file first.');
  const kind = await kindOf(first);
  // Saving branches off before the check for absence, which would refuse every new name.
  if (task === 'save-as')
    return kind === 'folder' ? { kind: 'enter', path: first } : decideSaving(first, filter, mayReplace);
  if (kind === null) throw new Refusal(`“${nameOf(first)}” was not found.`);
  if (task === 'choose-folder') {
    if (kind === 'file') throw new Refusal(`“${nameOf(first)}” is not a folder.`);
    return { kind: 'chosen', paths };
  }
  if (kind === 'folder') return { kind: 'enter', path: first };
  return { kind: 'chosen', paths };
}

async function decideSaving(typed: string, filter: FileFilter | null, mayReplace: boolean): Promise<Decision> {
  // The ending comes before the checks, so that they look at the file that would be written.
  const path = withEnding(typed, filter);
  if (process.platform === 'win32' && /[<>:"|?*]/.test(nameOf(path))) {
    throw new Refusal('A file name can\'t have any of these characters: < > : " | ? *');
  }
  const folder = dirname(path);
  if ((await kindOf(folder)) !== 'folder') throw new Refusal(`The folder “${nameOf(folder)}” was not found.`);
  // A second look is needed because the ending may have changed the path: "new" may be free while
  // "new.json.zsn" exists.
  const found = await kindOf(path);
  if (found === 'folder') throw new Refusal(`“${nameOf(path)}” is a folder. Choose another name.`);
  return found === 'file' && !mayReplace ? { kind: 'exists', path } : { kind: 'chosen', paths: [path] };
}
