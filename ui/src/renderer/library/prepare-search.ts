import { rowOf } from '../../../../src/domain/library/found-rows.ts';
import { songNumberOf } from '../../../../src/domain/library/result-row.ts';
import { searchableText } from '../../../../src/domain/library/search-text.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { placeTexts } from './sort-results.ts';

const STEP = 100;
/** Putting texts in order can't be left off in the middle. */
const ORDER_STEP = 4_000;

/**
 * Does, while the page has nothing else to do, what the first search and the first sort by title would have to wait for.
 * Returns the function that ends it.
 */
export function prepareSearch(
  versions: readonly LibraryVersion[],
  fileNames: Readonly<Record<string, string>>,
): () => void {
  const prepare = (version: LibraryVersion) => {
    searchableText(version, fileNames);
    songNumberOf(rowOf(version));
  };
  let prepared = 0;
  let inOrder = 0;
  const work = (deadline: IdleDeadline) => {
    while (prepared < versions.length && deadline.timeRemaining() > 0) {
      versions.slice(prepared, prepared + STEP).forEach(prepare);
      prepared += STEP;
    }
    if (prepared >= versions.length) {
      const titles = versions.slice(inOrder, inOrder + ORDER_STEP).map(({ title }) => title);
      placeTexts('title', titles);
      inOrder += ORDER_STEP;
    }
    if (inOrder < versions.length) waiting = requestIdleCallback(work);
  };
  let waiting = requestIdleCallback(work);
  return () => cancelIdleCallback(waiting);
}
