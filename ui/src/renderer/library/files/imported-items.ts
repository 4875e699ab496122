import type { LibraryMediaEntry } from '../../../../../src/bridges/library.ts';
import { foldSearchText } from '../../../../../src/domain/library/search-text.ts';
import type { LibraryVersion } from '../../../../../src/domain/songs/library-version.ts';

export interface ImportedSong extends LibraryMediaEntry {
  readonly title: string;
  readonly artist: string;
  /** What the search looks in, in the form in which words are looked for. */
  readonly words: string;
}

export interface SourceFolder {
  readonly path: string;
  readonly songCount: number;
  /** One of its songs: the folder is known by it. */
  readonly songId: string;
  readonly words: string;
}

// Comparing many texts takes a fraction of the time with one made beforehand.
const { compare } = new Intl.Collator();

/** The local songs that are still in the library, by title and artist. */
export function importedSongs(
  entries: readonly LibraryMediaEntry[],
  versions: readonly LibraryVersion[],
): readonly ImportedSong[] {
  const local = new Map(
    versions.flatMap((version) => (version.source || version.removedFromLibrary ? [] : [[version.id, version]])),
  );
  return entries
    .flatMap((entry) => {
      const version = local.get(entry.id);
      if (!version) return [];
      const { title, artist } = version;
      const words = foldSearchText(`${title} ${artist} ${entry.filename} ${entry.folder}`);
      return [{ ...entry, title, artist, words }];
    })
    .sort((a, b) => compare(a.title, b.title) || compare(a.artist, b.artist));
}

export function sourceFolders(songs: readonly ImportedSong[]): readonly SourceFolder[] {
  const folders = new Map<string, SourceFolder>();
  for (const { id, folder: path } of songs) {
    if (path === '') continue;
    const { songId, songCount } = folders.get(path) ?? { songId: id, songCount: 0 };
    folders.set(path, { path, songId, songCount: songCount + 1, words: foldSearchText(path) });
  }
  return [...folders.values()].sort((a, b) => compare(a.path, b.path));
}

export function matching<Item extends { readonly words: string }>(
  items: readonly Item[],
  searchText: string,
): readonly Item[] {
  const wanted = foldSearchText(searchText.trim());
  return wanted === '' ? items : items.filter(({ words }) => words.includes(wanted));
}
