import type { Dir } from 'node:fs';
import { lstat, opendir, realpath } from 'node:fs/promises';
import { basename, dirname, extname, join, relative } from 'node:path';
import { isHiddenOwnFolder } from '../../../machine/own-folder.ts';
import { isMacNote } from '../mac-note.ts';
import { ImportCancelled } from './hash-import-file.ts';

export interface ImportCandidate {
  readonly path: string;
  /** For the host: never more of the path than what was chosen. */
  readonly name: string;
  readonly kind: 'file' | 'directory';
  /** A pair of lyrics and audio, to be made into a video. */
  readonly convert: boolean;
  /** A file of another kind, or a folder that can't be read. */
  readonly error: boolean;
  /** The chosen folder that the file lies under, with its links resolved. */
  readonly importDirectory: string | null;
}

export type ReportScan = (event: 'directory' | 'unsupported', name: string) => void;

const LYRIC_EXTENSIONS = ['.cdg', '.lrc'];
const MAX_NAME = 1024;

/**
 * What there is to import. Each candidate is looked for only when it is asked for, so a large drive is never listed
 * first. `lyricPairs`: the extensions, each with its dot, that can be made into a video.
 */
export function candidates(
  kind: 'files' | 'folder',
  paths: readonly string[],
  signal: AbortSignal,
  report: ReportScan,
  lyricPairs: readonly string[],
): AsyncIterable<ImportCandidate> {
  return kind === 'files' ? chosenFiles(paths, signal, lyricPairs) : filesBelow(paths, signal, report, lyricPairs);
}

async function* chosenFiles(
  paths: readonly string[],
  signal: AbortSignal,
  lyricPairs: readonly string[],
): AsyncGenerator<ImportCandidate> {
  const lyrics = new Set(paths.filter((path) => LYRIC_EXTENSIONS.includes(extensionOf(path))).map(pairKey));
  for (const path of new Set(paths)) {
    stopWhenCancelled(signal);
    const extension = extensionOf(path);
    const convert = lyricPairs.includes(extension);
    const isAudio = convert && extension !== '.zip' && !LYRIC_EXTENSIONS.includes(extension);
    // Its lyrics were chosen too, and find it by themselves.
    if (isAudio && lyrics.has(pairKey(path))) continue;
    const error = extension !== '.mp4' && !convert;
    yield { path, name: basename(path), kind: 'file', convert, error, importDirectory: null };
  }
}

/** Equal for the lyrics and the audio of one song. */
function pairKey(path: string): string {
  const folder = dirname(path);
  const name = basename(path, extname(path)).toLowerCase();
  return join(process.platform === 'win32' ? folder.toLowerCase() : folder, name);
}

interface Folder {
  readonly path: string;
  /** The chosen folder. */
  readonly root: string;
  /** Null: this is the chosen folder, and not looked at yet. */
  readonly importDirectory: string | null;
}

async function* filesBelow(
  roots: readonly string[],
  signal: AbortSignal,
  report: ReportScan,
  lyricPairs: readonly string[],
): AsyncGenerator<ImportCandidate> {
  const convertible = [...LYRIC_EXTENSIONS, '.zip'].filter((extension) => lyricPairs.includes(extension));
  const remaining: Folder[] = roots.map((root) => ({ path: root, root, importDirectory: null })).reverse();
  for (let folder = remaining.pop(); folder !== undefined; folder = remaining.pop()) {
    stopWhenCancelled(signal);
    const { path, root } = folder;
    try {
      const { entries, importDirectory } = await openFolder(folder);
      report('directory', nameBelow(root, path));
      for await (const entry of entries) {
        stopWhenCancelled(signal);
        const entryPath = join(path, entry.name);
        // What a cloud keeps for us looks like a link in the list of a Windows folder, and is none.
        const found = entry.isSymbolicLink() ? await lstat(entryPath).catch(() => entry) : entry;
        // A video on its way is a song only once it is whole and in its place.
        if (found.isDirectory() && !isHiddenOwnFolder(entry.name)) {
          remaining.push({ path: entryPath, root, importDirectory });
        }
        if (!found.isFile()) continue;
        const name = nameBelow(root, entryPath);
        const convert = convertible.includes(extensionOf(entryPath));
        if ((convert || extensionOf(entryPath) === '.mp4') && !isMacNote(entry.name)) {
          yield { path: entryPath, name, kind: 'file', convert, error: false, importDirectory };
        } else report('unsupported', name);
      }
    } catch {
      stopWhenCancelled(signal);
      const name = nameBelow(root, path);
      yield { path, name, kind: 'directory', convert: false, error: true, importDirectory: null };
    }
  }
}

async function openFolder({
  path,
  importDirectory,
}: Folder): Promise<{ readonly entries: Dir; readonly importDirectory: string }> {
  // A link could lead back into the tree that is being read.
  if (!(await lstat(path)).isDirectory()) throw new Error('Not a folder.');
  return {
    importDirectory: importDirectory ?? (await realpath(path)),
    entries: await opendir(path, { bufferSize: 32 }),
  };
}

function nameBelow(root: string, path: string): string {
  return join(basename(root) || root, relative(root, path)).slice(0, MAX_NAME);
}

function extensionOf(path: string): string {
  return extname(path).toLowerCase();
}

function stopWhenCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new ImportCancelled();
}
