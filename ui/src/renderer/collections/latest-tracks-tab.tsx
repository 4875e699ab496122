import { useDeferredValue, useMemo } from 'react';
import { EmptyNote, Spinner } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import { revealVersion } from '../library/browse-library.ts';
import { useLatestTracks } from '../library/latest-tracks.ts';
import { SOURCE_LABELS } from '../library/sources.ts';
import styles from './collections-view.module.css';
import { Entry, EntryButton, EntryList } from './entry-list.tsx';

/** A large library takes a moment to be looked through: the tab is there before. */
export function LatestTracksTab() {
  const isDrawn = useDeferredValue(true, false);
  return (
    <section className={styles.tab} aria-label="Latest Tracks">
      <div className={styles.list}>{isDrawn ? <LatestTracks /> : <Reading />}</div>
    </section>
  );
}

function Reading() {
  return (
    <p className={styles.reading} role="status">
      <Spinner />
      Checking recent tracks…
    </p>
  );
}

function LatestTracks() {
  const host = useHost();
  const { tracks, loading } = useLatestTracks();
  const groups = useMemo(() => [...Map.groupBy(tracks, ({ song }) => song.resultProvider)], [tracks]);
  return (
    <>
      {groups.map(([source, songs]) => (
        <section key={source} className={styles.source} aria-label={SOURCE_LABELS[source]}>
          <h3>{SOURCE_LABELS[source]}</h3>
          <EntryList items={songs} idOf={({ song }) => song.id}>
            {({ song: { id, title, artist }, date }) => (
              <Entry title={title} names={[artist || 'Unknown artist']} facts={[date]}>
                <EntryButton aria-label={`Find ${title} in Song Library`} onClick={() => revealVersion(host, id)}>
                  Find in Library
                </EntryButton>
              </Entry>
            )}
          </EntryList>
        </section>
      ))}
      {loading && <Reading />}
      {!loading && tracks.length === 0 && <EmptyNote>No new tracks found.</EmptyNote>}
    </>
  );
}
