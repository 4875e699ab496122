import type { ControlLibraryItem } from '../../control/library.ts';
import { libraryView } from '../../domain/library/library-view.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { sourceForVersion } from '../../domain/songs/version-source.ts';
import { answerOrders } from '../../machine/ready-thread.ts';

export type LibraryOrder =
  /** `library`: its number. Its songs come in parts, the first with `isNew`. */
  | { readonly library: number; readonly isNew: boolean; readonly songs: readonly LibraryVersion[] }
  | { readonly library: number; readonly text: string; readonly offset: number; readonly limit: number };

export interface FoundPart {
  readonly count: number;
  readonly items: readonly ControlLibraryItem[];
}

const MOST_SEARCHES = 20;

let known = 0;
let songs: readonly LibraryVersion[] = [];
/** By the text, the latest last: who reads page by page asks for the same again and again. */
const searches = new Map<string, readonly LibraryVersion[]>();

/** Null: songs were taken in, or the library isn't known here. */
answerOrders((order: LibraryOrder): FoundPart | null => {
  if ('songs' in order) {
    known = order.library;
    songs = order.isNew ? order.songs : songs.concat(order.songs);
    searches.clear();
    return null;
  }
  const { library, text, offset, limit } = order;
  if (library !== known) return null;
  const found = searches.get(text) ?? libraryView(songs, text, {}, 'title-asc', 'all');
  searches.delete(text);
  searches.set(text, found);
  for (const oldest of searches.keys()) if (searches.size > MOST_SEARCHES) searches.delete(oldest);
  const items = found.slice(offset, offset + limit).map((version) => {
    const { id, artist, title, rating } = version;
    return { id, artist, title, rating, source: sourceForVersion(version) };
  });
  return { count: found.length, items };
});
