/*
 * Draws the song search screen. What the online searches found comes from their shared context,
 * goes through one hook that yields the rows and through another that orders them, and ends in the
 * table. The answers are held by the provider around the views and not here, so they outlive this
 * component. The phases of the searches decide what the heading reports and what an empty table
 * says.
 */
import { useEffect } from 'react';
import { HelpButton } from '../../components/help-button.tsx';
import { Spinner } from '../../components/signs.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isSearching } from './library-search.ts';
import { LibraryToolbar } from './library-toolbar.tsx';
import styles from './library-view.module.css';
import { MissingSongForm } from './missing-song-form.tsx';
import { CatalogPager } from './online/catalog-pager.tsx';
import { useOnlineSearches } from './online/search-online.tsx';
import { rememberFinds } from './recent-finds.ts';
import { ResultsTable } from './results-table.tsx';
import { SearchStatus } from './search-status.tsx';
import { useFoundSongs } from './use-found-songs.ts';
import { useSortedSongs } from './use-sorted-songs.ts';

export function LibraryView() {
  const searches = useOnlineSearches();
  const { catalog, services, karaFun, partyTyme, youtube } = searches;
  const found = useFoundSongs(searches.finds);
  const host = useHost();
  // Takes the rows before they are sorted, so a new order alone doesn't run this again. It runs
  // whenever the array is another one, even with equal contents.
  useEffect(() => rememberFinds(host, found.rows), [host, found.rows]);
  const { rows, details, loading } = useSortedSongs(found.rows);
  const facet = useHostState((state) => state.browse?.facet ?? null);
  const isAsked = useHostState((state) => isSearching(state) || state.revealedVersionId !== '');
  const phases = [catalog.phase, services.phase, karaFun.phase, partyTyme.phase, youtube.phase];
  // A search that isn't asked is idle and counts for neither. Waiting is the short rest after
  // typing: it already holds back "No matching songs.", though the spinner comes only with the
  // question itself.
  const isPending = phases.includes('waiting') || phases.includes('searching');
  // Searching goes before sorting when both are under way, so one text is shown at a time.
  const reading =
    found.loading || phases.includes('searching')
      ? 'Searching…'
      : loading
        ? 'Reading local media details for sorting…'
        : null;
  return (
    <>
      <header className={styles.head}>
        <h2>Song Library</h2>
        <HelpButton
          label="Song library help"
          text="Double-click or press Enter to choose a singer and queue. Right-click for more actions."
        />
        <p role="status">
          <span>{rows.length === 1 ? '1 result' : `${rows.length} results`}</span>
          {facet && <span dir="auto">{`${facet.kind === 'artist' ? 'Artist' : 'Brand'} · ${facet.label}`}</span>}
          {reading && (
            <span className={styles.reading}>
              <Spinner />
              {reading}
            </span>
          )}
        </p>
      </header>
      <LibraryToolbar />
      <SearchStatus searches={searches} />
      <ResultsTable
        rows={rows}
        details={details}
        emptyMessage={
          isPending ? '' : isAsked ? 'No matching songs.' : 'Search for a song or choose sources to browse.'
        }
      />
      <div className={styles.last}>
        <MissingSongForm />
        <div className={styles.pages}>
          <CatalogPager pages={catalog} onRestart={catalog.restart} />
        </div>
      </div>
    </>
  );
}
