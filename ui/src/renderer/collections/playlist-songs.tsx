/*
 * Lists the songs of one playlist, with buttons to reveal a song in the library, to remove it, or
 * to add the song selected there. Songs and selection are read from the host state, and changes go
 * through `usePlaylistChanges`, whose `locked` turns adding and removing off. Nothing is copied
 * into local state, so the list follows the shared state. Without a playlist, just the heading
 * part remains and adding is off.
 */
import type { Playlist } from '../../../../src/domain/library/collections.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { revealVersion } from '../library/browse-library.ts';
import { isSongAllowed } from '../show/queue.ts';
import { usePlaylistChanges } from './change-playlists.ts';
import styles from './collections-view.module.css';
import { Entry, EntryButton, EntryList } from './entry-list.tsx';
import { songsByPlaylist, songsOf } from './songs-of-playlists.ts';

export interface PlaylistSongsProps {
  /** Null: none is chosen. */
  readonly playlist: Playlist | null;
  /**
   * Empty: no heading is drawn. It is apart from the playlist's name because KJ Picks has a fixed
   * heading.
   */
  readonly heading: string;
}

export function PlaylistSongs({ playlist, heading }: PlaylistSongsProps) {
  const host = useHost();
  const { locked, change } = usePlaylistChanges();
  // Songs that may not be sung now are left out here, though `playlistSizes` counts them. A
  // playlist of 3 entries with one disallowed song lists 2, and one with none allowed shows the
  // note about no available songs.
  const songs = useHostState((state) => songsOf(songsByPlaylist(state), playlist?.id ?? ''));
  const selectedId = useHostState((state) => state.selectedResultId);
  // Asked of the library's current selection, not of this list: it decides whether "Add selected
  // song" can be pressed.
  const canAdd = useHostState((state) => isSongAllowed(state, state.selectedResultId));
  const playlistId = playlist?.id;
  return (
    <div>
      <header>
        {heading && (
          <h3 dir="auto" title={heading}>
            {heading}
          </h3>
        )}
        <p>Select a song in the library to add it here.</p>
        <SteadyButton
          disabled={locked || !playlistId || !canAdd}
          onClick={() => playlistId && change({ type: 'add', playlistId, versionId: selectedId })}
        >
          Add selected song
        </SteadyButton>
      </header>
      {playlistId && songs.length === 0 && <EmptyNote>This playlist has no available songs.</EmptyNote>}
      {playlistId && songs.length > 0 && (
        <div className={styles.list}>
          <EntryList items={songs} idOf={({ id }) => id}>
            {({ id, title, artist }) => (
              <Entry title={title} names={[artist || 'Unknown artist']} facts={[]}>
                <EntryButton onClick={() => revealVersion(host, id)}>Select</EntryButton>
                <EntryButton
                  aria-label={`Remove ${title} from ${playlist.name || 'playlist'}`}
                  disabled={locked}
                  onClick={() => change({ type: 'remove', playlistId, versionId: id })}
                >
                  Remove
                </EntryButton>
              </Entry>
            )}
          </EntryList>
        </div>
      )}
    </div>
  );
}
