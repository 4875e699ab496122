/*
 * Lets one artist be chosen and lists that artist's songs, each with a button that reveals it in
 * the library. Names and songs both come from the allowed library, and the chosen name lives in
 * the page state handed in by the parent, so it outlasts this tab.
 */
import { memo, useMemo } from 'react';
import { compareTexts } from '../../../../src/domain/library/text-order.ts';
import { SelectField } from '../../components/field.tsx';
import { derived } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { revealVersion } from '../library/browse-library.ts';
import { allowedLibrary } from '../show/queue.ts';
import styles from './collections-view.module.css';
import { Entry, EntryButton, EntryList, SINGLE_ENTRY_HEIGHT } from './entry-list.tsx';
import type { TabProps } from './page-state.ts';

/**
 * Names that differ only in outer spaces become one, and blank ones drop out: ' Mo', 'Mo ' and ''
 * give just 'Mo'.
 */
const artists = derived(
  (state: HostState) => [allowedLibrary(state)],
  (songs) => [...new Set(songs.map(({ artist }) => artist.trim()))].filter(Boolean).sort(compareTexts),
);

export function ArtistsTab({ page: { artist }, change }: TabProps) {
  const host = useHost();
  const all = useHostState(artists);
  const library = useHostState(allowedLibrary);
  // Trimmed in the same way as the names on offer, or songs with stray spaces would be missing
  // under their artist. The empty choice gives no songs, not those without an artist.
  const songs = useMemo(
    () => (artist ? library.filter((song) => song.artist.trim() === artist) : []),
    [library, artist],
  );
  if (all.length === 0) return <EmptyNote>No artist metadata is available.</EmptyNote>;
  // The key on the list makes React build it anew for another artist, so no scroll position or
  // focus is carried over from the previous one.
  return (
    <div className={styles.tab}>
      <div className={styles.artist}>
        <SelectField label="Artist" value={artist} onChange={(event) => change({ artist: event.target.value })}>
          <option value="">Choose an artist</option>
          <Options texts={all} />
        </SelectField>
      </div>
      <div key={artist} className={styles.list}>
        <EntryList items={songs} idOf={({ id }) => id} places={evenRows(songs.length, SINGLE_ENTRY_HEIGHT)}>
          {({ id, title }) => (
            <Entry title={title} names={[]} facts={[]}>
              <EntryButton onClick={() => revealVersion(host, id)}>Select</EntryButton>
            </Entry>
          )}
        </EntryList>
      </div>
    </div>
  );
}

/** Thousands, which stay the same while one of them is chosen. */
const Options = memo(function Options({ texts }: { readonly texts: readonly string[] }) {
  // `memo` compares `texts` by reference, so this is skipped only as long as `artists` hands out
  // the same array.
  return texts.map((text) => (
    <option key={text} value={text}>
      {text}
    </option>
  ));
});
