/*
 * Lists recent tracks under a heading for each source, with a button that looks a track up in the
 * library. The tab first shows a waiting note and draws the list in a second step; the tracks,
 * their loading state and the way to get more come from one hook.
 */
import { useDeferredValue, useMemo } from 'react';
import { EmptyNote, Problem, Spinner } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { findInLibrary } from '../library/browse-library.ts';
import { useLatestTracks } from '../library/latest-tracks.ts';
import { SOURCE_LABELS } from '../library/sources.ts';
import styles from './collections-view.module.css';
import { Entry, EntryButton, EntryList } from './entry-list.tsx';

/** A large library takes a moment to be looked through: the tab is there before. */
export function LatestTracksTab() {
  // False in the first render and true in the one React starts right after it, so the note can be
  // painted before the costly list is worked out.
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
  const { tracks, loading, problem, loadMore } = useLatestTracks();
  // Groups come in the order in which their sources first appear, and tracks keep their order
  // within them: sources A, B, A give A with the first and third track, then B with the second.
  const groups = useMemo(() => [...Map.groupBy(tracks, ({ song }) => song.resultProvider)], [tracks]);
  // The problem, the loading note and the button stand below the groups, so tracks that are
  // already there stay readable while more are loaded or when that fails.
  return (
    <>
      {groups.map(([source, songs]) => (
        <section key={source} className={styles.source} aria-label={SOURCE_LABELS[source]}>
          <h3>{SOURCE_LABELS[source]}</h3>
          <EntryList items={songs} idOf={({ song }) => song.id} askedFor="latest">
            {({ song, date }) => (
              <Entry title={song.title} names={[song.artist || 'Unknown artist']} facts={[date]}>
                <EntryButton
                  aria-label={`Find ${song.title} in Song Library`}
                  onClick={() => findInLibrary(host, song)}
                >
                  Find in Library
                </EntryButton>
              </Entry>
            )}
          </EntryList>
        </section>
      ))}
      <Problem>{problem}</Problem>
      {loadMore && (
        <SteadyButton disabled={loading} onClick={loadMore}>
          More Karaoke Nerds Tracks
        </SteadyButton>
      )}
      {loading && <Reading />}
      {!loading && tracks.length === 0 && <EmptyNote>No new tracks found.</EmptyNote>}
    </>
  );
}
