/*
 * Lets the host find, choose and create the playlists of singers. The list is derived from the
 * show and the collections, then narrowed by the search text. The search, the choice and the
 * half-filled form for a new playlist are kept in the page state and changed through `change`, so
 * they outlast a look at another tab. A created playlist becomes the chosen one once the change
 * has succeeded.
 */
import { type SubmitEvent, useMemo } from 'react';
import { foldSearchText } from '../../../../src/domain/library/search-text.ts';
import { compareTexts } from '../../../../src/domain/library/text-order.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { TextField } from '../../components/field.tsx';
import { derived } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { Summary } from '../../components/summary.tsx';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { changePlaylists } from './change-playlists.ts';
import styles from './collections-view.module.css';
import type { TabProps } from './page-state.ts';
import { PlaylistChoices } from './playlist-choices.tsx';
import { PlaylistNameField, PlaylistSingerField, usePresentSinger } from './playlist-fields.tsx';
import { playlistSizes } from './songs-of-playlists.ts';

/** By name. Singers who were removed from the show keep theirs. */
const singerPlaylists = derived(
  ({ show, collections }: HostState) => [show?.singers ?? [], collections.playlists],
  (singers, playlists) =>
    playlists
      .flatMap(({ id, name, singerId }) => {
        // A playlist without a singer, such as one of the host's own, has no place in this list;
        // the empty array makes `flatMap` drop it.
        if (singerId === null) return [];
        const singer = byId.find(singers, singerId)?.name ?? 'Unknown singer';
        // Name and singer are folded together once here, not at each key press. "Duets" of Ida
        // becomes one text from "Duets Ida", so a search may hit either part or run across both.
        return { id, name, singer, searched: foldSearchText(`${name} ${singer}`) };
      })
      .sort((one, other) => compareTexts(one.name, other.name) || compareTexts(one.singer, other.singer)),
);

export function SingerPlaylists({ page, change }: TabProps) {
  const all = useHostState(singerPlaylists);
  const sizes = useHostState(playlistSizes);
  // Folded in the same way as `searched`, or the two could not be compared. An empty search is
  // part of any text and so keeps the whole list.
  const search = foldSearchText(page.playlistSearch.trim());
  const found = useMemo(() => all.filter(({ searched }) => searched.includes(search)), [all, search]);
  return (
    <div>
      <NewPlaylist page={page} change={change} />
      <TextField
        type="search"
        label="Find a playlist"
        placeholder="Playlist or singer"
        value={page.playlistSearch}
        onChange={(event) => change({ playlistSearch: event.target.value })}
      />
      {found.length === 0 ? (
        <EmptyNote>{search ? 'No playlists match.' : 'No singer playlists yet.'}</EmptyNote>
      ) : (
        <PlaylistChoices
          label="Singer playlists"
          playlists={found}
          chosenId={page.playlistId}
          namesOf={({ singer }) => [singer]}
          sizeOf={(id) => sizes.get(id) ?? 0}
          onChoose={(playlistId) => change({ playlistId })}
        />
      )}
    </div>
  );
}

function NewPlaylist({ page, change }: TabProps) {
  const host = useHost();
  // The page keeps the id that was picked, but the form works with this one, which is empty once
  // that singer is gone.
  const singerId = usePresentSinger(page.newSingerId);
  const name = page.newName.trim();
  const isOff = singerId === '' || name === '';
  const create = async (event: SubmitEvent) => {
    event.preventDefault();
    if (isOff) return;
    // Made here and not taken from an answer, so that the playlist can be chosen by this id as
    // soon as it has been created.
    const id = crypto.randomUUID();
    // The next one may follow at once. A name that was refused comes back.
    change({ newName: '' });
    // The wait may outlast further typing, so the refusal patches the page as it is by then. If
    // "Duets" is refused while the field is still empty, "Duets" returns; if "Ballads" has been
    // typed meanwhile, that stays.
    if (await changePlaylists(host, { type: 'create', id, name, singerId })) change({ playlistId: id });
    else change(({ newName }) => ({ newName: newName || name }));
  };
  return (
    <details className={styles.create}>
      <Summary>Create a playlist</Summary>
      <form noValidate onSubmit={create}>
        <PlaylistSingerField value={singerId} onChange={(newSingerId) => change({ newSingerId })} />
        <PlaylistNameField label="New playlist name" value={page.newName} onChange={(newName) => change({ newName })} />
        <SteadyButton type="submit" tone="primary" disabled={isOff}>
          Create playlist
        </SteadyButton>
      </form>
    </details>
  );
}
