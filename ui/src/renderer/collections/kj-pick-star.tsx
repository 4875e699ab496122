/*
 * Draws the star button of a search result: filled when the song's id is among the host's picks,
 * and a click asks for the opposite.
 */
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import styles from './kj-pick-star.module.css';
import { kjPicks, toggleKjPick } from './kj-picks.ts';

export interface KjPickStarProps {
  readonly row: SearchResultRow;
  /** By Tab. */
  readonly reachable: boolean;
}

/** Puts a song among the host's favourites, and takes it out. */
export function KjPickStar({ row, reachable }: KjPickStarProps) {
  const { id, title, catalogOnly } = row;
  const host = useHost();
  const isStarred = useHostState((state) => kjPicks(state).has(id));
  // The flag is shared by all songs, so while one star is being changed the others wait too. The
  // click handler checks this itself, because aria-disabled doesn't stop clicks.
  const isWaiting = useHostState((state) => isBusy(state) || state.kjPicksChanging);
  // Such rows get no star. This has to come after the hooks, which must run in the same order in
  // every render.
  if (catalogOnly) return null;
  return (
    <button
      type="button"
      className={styles.star}
      aria-pressed={isStarred}
      aria-label={isStarred ? `Remove ${title} from KJ Picks` : `Star ${title} in KJ Picks`}
      title={isStarred ? 'Remove from KJ Picks' : 'Star in KJ Picks'}
      tabIndex={reachable ? 0 : -1}
      // Really disabled it would lose the focus.
      aria-disabled={isWaiting || undefined}
      onClick={() => isWaiting || toggleKjPick(host, row)}
    >
      {isStarred ? '★' : '☆'}
    </button>
  );
}
