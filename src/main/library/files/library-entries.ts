import { existsSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import type { LibraryMediaEntry } from '../../../bridges/library.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { filenameOf } from '../../store/media-rows.ts';
import type { LibraryRunning } from '../library-running.ts';
import { isLocalSong } from '../local-song.ts';

/** Where the host's own songs lie. A converted song is where the file is that it was made from. */
export function libraryMediaEntries({ state, store }: LibraryRunning): readonly LibraryMediaEntry[] {
  const paths = new Map(store.libraryMediaLocations().map(({ id, path, sourcePath }) => [id, sourcePath ?? path]));
  return state.versions.filter(isLocalSong).map(({ id }) => {
    const path = paths.get(id) ?? '';
    return { id, filename: filenameOf(path), folder: isAbsolute(path) ? dirname(path) : '' };
  });
}

/** The same record for as long as no file changes: the host window then gets nothing anew. */
export function createLibraryFilenames(running: LibraryRunning): () => Readonly<Record<string, string>> {
  let last: ReadonlyMap<string, string> | null = null;
  let names: Readonly<Record<string, string>> = {};
  return () => {
    const current = running.store.mediaFilenames();
    if (current !== last) names = Object.fromEntries(current);
    last = current;
    return names;
  };
}

/** Shows a song's file in the system's file manager. */
export async function revealMedia(running: LibraryRunning, versionId: string): Promise<void> {
  const { state, settings, store, desktop } = running;
  if (!isVersionAllowed(state, versionId, settings)) throw new Refusal('Song unavailable.');
  const path = store.media(versionId)?.path;
  if (path === undefined || !existsSync(path)) throw new Refusal('The source file is unavailable.');
  await desktop.programs.revealFile(path);
}
