import { libraryView } from '../../../../src/domain/library/library-view.ts';
import { buildSearchResults } from '../../../../src/domain/library/merge-results.ts';
import { searchableTexts } from '../../../../src/domain/library/search-text.ts';
import { DEFAULT_SOURCE_VISIBILITY } from '../../../../src/domain/settings/default-settings.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { NO_ONLINE_FINDS } from './online-finds.ts';
import { sortResults } from './sort-results.ts';

const PART = 2_000;

/**
 * Searches the library piece by piece while the page has nothing else to do. What is worked out for each song on the way,
 * the first real search and the first sort by title need not wait for. Returns the function that ends it.
 */
export function prepareSearch(
  versions: readonly LibraryVersion[],
  fileNames: Readonly<Record<string, string>>,
): () => void {
  let start = 0;
  const searchPart = () => {
    const part = versions.slice(start, start + PART);
    start += PART;
    libraryView(part, 'a', fileNames, 'import-oldest', 'all', { matchHostTags: true });
    const rows = buildSearchResults(part, { ...NO_ONLINE_FINDS, sourceVisibility: DEFAULT_SOURCE_VISIBILITY });
    const titles = rows.map(({ title }) => title);
    sortResults(rows, titles, { field: 'title', direction: 'asc' });
    if (start < versions.length) waiting = requestIdleCallback(searchPart);
    else searchableTexts(versions, fileNames, true);
  };
  let waiting = requestIdleCallback(searchPart);
  return () => cancelIdleCallback(waiting);
}
