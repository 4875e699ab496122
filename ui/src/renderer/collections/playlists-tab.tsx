/*
 * Serves two tabs with one layout: the transfer section above, and the songs of one playlist
 * below, beside the singer playlists where these apply. The tab decides which playlist is meant,
 * and both parts get the same one. After an import the page moves to the playlist that received
 * the songs, with the search cleared so that it can't hide the new entry.
 */
import { KJ_PICKS_ID } from '../../../../src/domain/library/collections.ts';
import { useHostState } from '../host/host.ts';
import styles from './collections-view.module.css';
import type { TabProps } from './page-state.ts';
import { PlaylistSongs } from './playlist-songs.tsx';
import { PlaylistTransfer } from './playlist-transfer.tsx';
import { SingerPlaylists } from './singer-playlists.tsx';

/** The playlists of the singers, or the host's own. */
export function PlaylistsTab(props: TabProps) {
  const { page, change } = props;
  const isSingers = page.tab === 'singer-playlists';
  const wantedId = isSingers ? page.playlistId : KJ_PICKS_ID;
  // Null when nothing is chosen yet or the id is no longer in the collections. Export and adding
  // are then off.
  const playlist = useHostState(({ collections }) => collections.playlists.find(({ id }) => id === wantedId)) ?? null;
  return (
    <div className={styles.tab}>
      <PlaylistTransfer
        playlistId={playlist?.id ?? null}
        onImported={(id) =>
          change(
            id === KJ_PICKS_ID
              ? { tab: 'kj-picks', playlistSearch: '' }
              : { tab: 'singer-playlists', playlistId: id, playlistSearch: '' },
          )
        }
      />
      <div className={styles.shelf}>
        {isSingers && <SingerPlaylists {...props} />}
        <PlaylistSongs key={wantedId} playlist={playlist} heading={isSingers ? (playlist?.name ?? '') : 'KJ Picks'} />
      </div>
    </div>
  );
}
