import type { PerformanceHistoryEntry } from './collections.ts';
import { foldSearchText, searchTerms } from './search-text.ts';

/** The longest text that the history is searched for. */
export const MAX_HISTORY_QUERY = 200;

/** What the host sees of the history, and what a file of it holds. An empty query or singer filters nothing. */
export function historyView(
  history: readonly PerformanceHistoryEntry[],
  query: string,
  singerId: string,
): readonly PerformanceHistoryEntry[] {
  const terms = searchTerms(query);
  return history.filter((entry) => {
    if (singerId !== '' && entry.singerId !== singerId) return false;
    if (terms.length === 0) return true;
    const text = foldSearchText(`${entry.singer}\n${entry.artist}\n${entry.title}`);
    return terms.every((term) => text.includes(term));
  });
}
