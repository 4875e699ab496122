import { libraryView } from '../../../../src/domain/library/library-view.ts';
import { buildSearchResults } from '../../../../src/domain/library/merge-results.ts';
import { searchableTexts } from '../../../../src/domain/library/search-text.ts';
import { DEFAULT_SOURCE_VISIBILITY } from '../../../../src/domain/settings/default-settings.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { NO_ONLINE_FINDS } from './online-finds.ts';
import { cellsOf, sortResults, textOrderOf, unsureSongs } from './sort-results.ts';

const PART = 250;
/** Less time than this isn't enough for a part. */
const SHORTEST_MS = 10;

/**
 * Searches the library piece by piece while the page has nothing else to do. The first real search and the first sort by
 * title then find everything worked out, and code that the browser has compiled. Returns the function that ends it.
 */
export function prepareSearch(
  versions: readonly LibraryVersion[],
  fileNames: Readonly<Record<string, string>>,
): () => void {
  let start = 0;
  const prepareParts = (idle: IdleDeadline) => {
    do {
      const part = versions.slice(start, start + PART);
      start += PART;
      libraryView(part, 'a', fileNames, 'import-oldest', 'all', { matchHostTags: true });
      const rows = buildSearchResults(part, { ...NO_ONLINE_FINDS, sourceVisibility: DEFAULT_SOURCE_VISIBILITY });
      const dates = cellsOf('date', rows, fileNames);
      unsureSongs('date', rows, dates, fileNames);
      sortResults(rows, dates, { field: 'date', direction: 'desc' });
      textOrderOf('title').add(part.map(({ title }) => title));
    } while (start < versions.length && idle.timeRemaining() > SHORTEST_MS);
    if (start < versions.length) waiting = requestIdleCallback(prepareParts);
    else searchableTexts(versions, fileNames, true);
  };
  let waiting = requestIdleCallback(prepareParts);
  return () => cancelIdleCallback(waiting);
}
