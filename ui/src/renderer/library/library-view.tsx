import { HelpButton } from '../../components/help-button.tsx';
import { useHostState } from '../host.ts';
import { isSearching } from './library-search.ts';
import styles from './library-view.module.css';
import { ResultsTable } from './results-table.tsx';
import { useFoundSongs } from './use-found-songs.ts';

export function LibraryView() {
  const { rows } = useFoundSongs();
  const isAsked = useHostState((state) => isSearching(state) || state.revealedVersionId !== '');
  return (
    <>
      <header className={styles.head}>
        <h2>Song Library</h2>
        <HelpButton
          label="Song library help"
          text="Double-click or press Enter to choose a singer and queue. Right-click for more actions."
        />
        <p role="status">{rows.length === 1 ? '1 result' : `${rows.length} results`}</p>
      </header>
      <ResultsTable
        rows={rows}
        emptyMessage={isAsked ? 'No matching songs.' : 'Search for a song or choose sources to browse.'}
      />
    </>
  );
}
