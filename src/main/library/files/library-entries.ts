import { dirname, isAbsolute } from 'node:path';
import type { LibraryMediaEntry } from '../../../bridges/library.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import { isThere } from '../../../machine/is-there.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { filenameOf } from '../../store/media-rows.ts';
import type { LibraryRunning } from '../library-running.ts';
import { isLocalSong, localSong } from '../local-song.ts';

const NOT_DOWNLOADED = 'This video isn’t on this computer yet. Choose Download Video to save it.';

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
  if (path === undefined || !isThere(path)) {
    throw new Refusal(localSong(state, versionId) ? 'The source file is unavailable.' : NOT_DOWNLOADED);
  }
  await desktop.programs.revealFile(path);
}
