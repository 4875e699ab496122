/*
 * Lays out the navigation at the side: the library search, two groups of views and the card for
 * sharing the room between them. Its parts talk to the rest through the host's state: the field
 * stores what is typed there, other code asks for the focus by a flag, and a view button asks the
 * host to open its view. Only whether the search field is in use is kept locally, as it changes
 * nothing that is drawn.
 */
import { useEffect, useRef } from 'react';
import { IconButton } from '../../components/button.tsx';
import { Icon } from '../../components/icon.tsx';
import { Badge } from '../../components/signs.tsx';
import { useHost, useHostState } from '../host/host.ts';
import type { View } from '../host/shell-state.ts';
import { goToResults, searchFor } from '../library/browse-library.ts';
import { RoomShareCard } from '../rooms/room-share-card.tsx';
import { pendingRequests } from '../show/queue.ts';
import styles from './sidebar.module.css';
import { VIEWS, type ViewDescription } from './views.tsx';

export function Sidebar() {
  return (
    <nav className={styles.sidebar} aria-label="Workspace">
      <LibrarySearch />
      <ViewGroup name="Workspace" />
      <RoomShareCard />
      <ViewGroup name="Host Workspace" />
    </nav>
  );
}

function LibrarySearch() {
  const host = useHost();
  const { state } = host;
  // An emptied field is an empty string, which counts as typed. Only null or undefined falls back
  // to the search text.
  const text = useHostState((current) => current.typedText ?? current.searchText);
  const focusWanted = useHostState((current) => current.searchFocusWanted);
  const field = useRef<HTMLInputElement>(null);
  /** Somebody has typed or clicked in it since it got the focus. */
  const isUsed = useRef(false);
  useEffect(() => {
    // The flag is a request that is used up: it is reset below, which runs this effect once more
    // and ends here. Left set, it couldn't announce the next request.
    if (!focusWanted) return;
    // What is typed next replaces the song looked for before.
    field.current?.select();
    state.change({ searchFocusWanted: false });
  }, [focusWanted, state]);
  return (
    <div className={styles.search}>
      <Icon name="search" />
      <input
        ref={field}
        type="search"
        aria-label="Search library"
        placeholder="Search songs"
        value={text}
        onMouseDown={(event) => {
          // Only the first left press selects everything. Later ones place the cursor as usual, so
          // that a typing error can be mended.
          if (event.button !== 0 || isUsed.current) return;
          isUsed.current = true;
          // The next guest has another song. The browser would put the cursor into the old words.
          event.preventDefault();
          event.currentTarget.select();
        }}
        onBlur={() => {
          // The next visit starts afresh and selects everything again.
          isUsed.current = false;
        }}
        onChange={(event) => {
          // Typing counts as use too: a click after it is meant for a place in the words.
          isUsed.current = true;
          state.change({ typedText: event.target.value });
        }}
        onKeyDown={(event) => {
          // While a character is being composed, the arrow moves through the input method's
          // suggestions.
          if (event.key !== 'ArrowDown' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          goToResults(host);
        }}
      />
      {text !== '' && (
        <IconButton
          icon="close"
          label="Clear search"
          onClick={() => {
            searchFor(host, '');
            // The button disappears with the text, so the focus has to go back to the field or it
            // would be lost.
            field.current?.focus();
          }}
        />
      )}
    </div>
  );
}

/**
 * The order of the keys is the order of the buttons within each group.
 */
const VIEW_NAMES = Object.keys(VIEWS) as readonly View[];

function ViewGroup({ name }: { readonly name: ViewDescription['group'] }) {
  const { openView } = useHost();
  const current = useHostState((state) => state.view);
  // Counted in both groups, but shown only beside the requests and only above zero.
  const pending = useHostState(pendingRequests).length;
  // A view without content gets no button, so it can be described before there is anything to
  // open.
  return (
    <section className={styles.group}>
      <h2>{name}</h2>
      {VIEW_NAMES.filter((view) => VIEWS[view].group === name && VIEWS[view].Content).map((view) => (
        <button
          key={view}
          type="button"
          className={styles.view}
          aria-current={view === current ? 'page' : undefined}
          onClick={() => openView(view)}
        >
          <Icon name={VIEWS[view].icon} />
          <span>{VIEWS[view].label}</span>
          {view === 'requests' && pending > 0 && <Badge tone="count">{pending}</Badge>}
        </button>
      ))}
    </section>
  );
}
