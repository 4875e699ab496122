/*
 * Shows a row of tab buttons and, below it, the content of the chosen tab. The state of the page
 * is kept here and handed to each tab together with `change`, so what a tab stores there is still
 * present after a visit to another one. `TABS` decides both the order of the buttons and the
 * component behind each. The collections are read when the view appears.
 */
import { type ComponentType, useEffect, useState } from 'react';
import { Button } from '../../components/button.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import { ShowReportsTab } from '../sessions/show-reports-tab.tsx';
import { ArtistsTab } from './artists-tab.tsx';
import styles from './collections-view.module.css';
import { readCollections } from './follow-collections.ts';
import { HistoryTab } from './history-tab.tsx';
import { ImportedTab } from './imported-tab.tsx';
import { LatestTracksTab } from './latest-tracks-tab.tsx';
import { INITIAL_PAGE_STATE, type PagePatch, type TabName, type TabProps } from './page-state.ts';
import { PlaylistsTab } from './playlists-tab.tsx';

interface Tab {
  readonly label: string;
  readonly Content: ComponentType<TabProps>;
}

/** In their order. Two tabs with the same content keep a playlist file that is being reviewed. */
const TABS: Readonly<Record<TabName, Tab>> = {
  'singer-playlists': { label: 'Singer Playlists', Content: PlaylistsTab },
  'latest-tracks': { label: 'Latest Tracks', Content: LatestTracksTab },
  imported: { label: 'Imported', Content: ImportedTab },
  'kj-picks': { label: 'KJ Picks', Content: PlaylistsTab },
  genres: { label: 'Genres', Content: GenresTab },
  artists: { label: 'Artists', Content: ArtistsTab },
  history: { label: 'History', Content: HistoryTab },
  'show-reports': { label: 'Show Reports', Content: ShowReportsTab },
};

/**
 * String keys such as these keep the order in which they were written, so the buttons follow
 * `TABS`. `Object.keys` is typed as plain strings, hence the cast.
 */
const TAB_NAMES = Object.keys(TABS) as readonly TabName[];

/** Playlists, what was sung, and what else there is to find songs by. */
export function CollectionsView() {
  const host = useHost();
  const [page, setPage] = useState(INITIAL_PAGE_STATE);
  // Merges into the newest state, so two changes in a row don't undo each other: `{ tab: 'artists'
  // }` leaves the chosen artist alone. A patch that depends on the current values can be a
  // function and gets them as `before`.
  const change = (patch: PagePatch) =>
    setPage((before) => ({ ...before, ...(typeof patch === 'function' ? patch(before) : patch) }));
  // `void` drops the promise, because React takes whatever an effect returns for its cleanup
  // function.
  useEffect(() => void readCollections(host), [host]);
  const { Content } = TABS[page.tab];
  return (
    <section className={styles.collections} aria-label="Library collections">
      <h2>Collections</h2>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields. */}
      <div role="group" className={styles.tabs} aria-label="Collection views">
        {TAB_NAMES.map((name) => (
          <Button key={name} tone="quiet" aria-pressed={name === page.tab} onClick={() => change({ tab: name })}>
            {TABS[name].label}
          </Button>
        ))}
      </div>
      <Content page={page} change={change} />
    </section>
  );
}

/**
 * Declared as a function and so hoisted, which lets `TABS` refer to it further up. It takes no
 * props, as there is nothing to choose.
 */
function GenresTab() {
  return <EmptyNote>Genre metadata is not available in this library yet.</EmptyNote>;
}
