/*
 * Lists the actions for one song at a given point and hands each to the matching function. What
 * fits the song is worked out from its row: a file, a YouTube video or a song of another service.
 * What is possible at the moment comes from the host state, which is followed while the menu is
 * open. Many entries that don't apply are disabled, while some that belong to one kind of song are
 * left out.
 */
import { useState } from 'react';
import { browseFacetFor } from '../../../../src/domain/library/browse-facet.ts';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import { type SearchResultRow, selectionOf } from '../../../../src/domain/library/result-row.ts';
import { Menu, MenuItem } from '../../components/menu.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { browseBrandOf, browseFacet } from './browse-library.ts';
import { relinkLibraryMedia, removeLibraryMedia, revealSongFile } from './library-files.ts';
import { downloadVideo, openProviderPage, playSongNow, prepareSong, queueSong } from './song-actions.ts';

export interface SongMenuProps {
  readonly row: SearchResultRow;
  readonly details: Partial<LibraryMediaDetails> | null;
  readonly x: number;
  readonly y: number;
  readonly onClose: () => void;
}

const ROOM = { width: 240, height: 442 };

/** What can be done with one song. */
export function SongMenu({ row, details, x, y, onClose }: SongMenuProps) {
  const host = useHost();
  const { openDialog } = host;
  const busy = useHostState(isBusy);
  const starting = useHostState((state) => state.playPauseRunning);
  // Holds back only relinking and removing, the two entries that change the library's file.
  const operating = useHostState((state) => state.fileOperationRunning);
  // Looked up by the row's id in the current state, so a file that goes missing while the menu is
  // open disables queueing and playing at once.
  const missing = useHostState((state) => state.missingMedia.has(row.id));
  // What the row said when the host asked, not what is read of its file meanwhile.
  const [facet] = useState(() => browseFacetFor(row, details));
  const { id, artist, source, persisted, resultProvider, catalogOnly } = row;
  // In the library and without a source, it counts as a file. A saved YouTube song is therefore a
  // video and no file: it can be downloaded and shown in Files, but neither relinked nor removed
  // here.
  const isFile = persisted && !source;
  const isVideo = source?.provider === 'youtube';
  // A song outside the library can be played too if selectionOf yields something for it, which
  // playSongNow then sends in place of the id.
  const isPlayable = persisted || selectionOf(row) !== null;

  // Returns the handler for an entry. The menu closes before the action starts and doesn't wait
  // for it; what the action returns is dropped.
  const choose = (act: () => unknown) => () => {
    onClose();
    act();
  };
  // Without a facet the brand entry falls back to browseBrandOf, which is open to local rows
  // alone; for other rows the entry is disabled.
  return (
    <Menu label={`Actions for ${row.title}`} x={x} y={y} room={ROOM} onClose={onClose}>
      <MenuItem disabled={busy || missing || !isPlayable} onClick={choose(() => queueSong(host, row))}>
        Add to Queue
      </MenuItem>
      <MenuItem disabled={busy || starting || missing || !isPlayable} onClick={choose(() => playSongNow(host, row))}>
        Play Song Now
      </MenuItem>
      <MenuItem disabled={busy || !persisted} onClick={choose(() => openDialog('addToPlaylist', { versionId: id }))}>
        Add to Playlist
      </MenuItem>
      <hr />
      <MenuItem
        disabled={artist.trim() === ''}
        onClick={choose(() => browseFacet(host, { kind: 'artist', label: artist }))}
      >
        From the Same Artist
      </MenuItem>
      <MenuItem
        disabled={!facet && resultProvider !== 'local'}
        onClick={choose(() => (facet ? browseFacet(host, facet) : browseBrandOf(host, row)))}
      >
        From the Same Brand
      </MenuItem>
      <hr />
      <MenuItem disabled={busy || !persisted} onClick={choose(() => openDialog('editSong', { versionId: id }))}>
        Edit Metadata
      </MenuItem>
      {catalogOnly?.webUrl && (
        <MenuItem onClick={choose(() => openProviderPage(host, catalogOnly))}>Open Provider Page</MenuItem>
      )}
      {isVideo && (
        <MenuItem disabled={busy || row.receipt !== undefined} onClick={choose(() => downloadVideo(host, row))}>
          Download Video / Retry
        </MenuItem>
      )}
      {source && !isVideo && (
        <MenuItem disabled={busy || !persisted} onClick={choose(() => prepareSong(host, id))}>
          Prepare Song / Retry
        </MenuItem>
      )}
      <MenuItem disabled={operating || !isFile} onClick={choose(() => relinkLibraryMedia(host, id))}>
        Relink File…
      </MenuItem>
      {isFile && (
        <MenuItem disabled={busy || operating} onClick={choose(() => removeLibraryMedia(host, { kind: 'file', id }))}>
          Remove from Library…
        </MenuItem>
      )}
      <MenuItem disabled={!isFile && !(isVideo && persisted)} onClick={choose(() => revealSongFile(host, id))}>
        Show in Files…
      </MenuItem>
    </Menu>
  );
}
