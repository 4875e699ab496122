import { byId } from '../../domain/show/keyed-lists.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';

/** A song of the library that plays a file of the host. */
export function isLocalSong({ source, removedFromLibrary }: LibraryVersion): boolean {
  return source === undefined && removedFromLibrary !== true;
}

export function localSong({ versions }: ShowState, id: string): LibraryVersion | null {
  const version = byId.find(versions, id);
  return version !== undefined && isLocalSong(version) ? version : null;
}
