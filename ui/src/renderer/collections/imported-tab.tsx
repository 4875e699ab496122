/*
 * Shows the imported playlists on one side and the songs of the current one on the other. The tab
 * holds the chosen id, the search text and the message about the last change, and hands them down;
 * children report back through callbacks. The search narrows only the list: the current playlist
 * is picked from all of them, so its songs stay in view even when its name doesn't match. Changes
 * to the open playlist pass through a wrapper that clears the old message first, while creating
 * one goes to the host directly.
 */
import { type SubmitEvent, useMemo, useState } from 'react';
import { IMPORTED_OTHER_ID, type ImportedPlaylist } from '../../../../src/domain/library/collections.ts';
import { foldSearchText } from '../../../../src/domain/library/search-text.ts';
import { compareTexts } from '../../../../src/domain/library/text-order.ts';
import { TextField } from '../../components/field.tsx';
import { derived } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { Summary } from '../../components/summary.tsx';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { changePlaylists, type PlaylistChanges, usePlaylistChanges } from './change-playlists.ts';
import styles from './collections-view.module.css';
import { ImportedSongs } from './imported-songs.tsx';
import { PlaylistChoices } from './playlist-choices.tsx';
import { PlaylistNameField } from './playlist-fields.tsx';
import { importedSongs, songsOf } from './songs-of-playlists.ts';

/** By name; the songs that belong nowhere else come last. */
const importedPlaylists = derived(
  ({ collections }: HostState) => [collections.imported.playlists],
  (playlists) =>
    playlists.toSorted((one, other) => {
      // Booleans count as 0 and 1. The special playlist against an ordinary one gives 1 - 0 = 1
      // and goes after it; two ordinary ones give 0, so their names decide.
      return (
        Number(one.id === IMPORTED_OTHER_ID) - Number(other.id === IMPORTED_OTHER_ID) ||
        compareTexts(one.name, other.name)
      );
    }),
);

/** The songs of this computer, each in one of these playlists. */
export function ImportedTab() {
  const playlists = useHostState(importedPlaylists);
  const changes = usePlaylistChanges();
  const [chosenId, setChosenId] = useState('');
  const [search, setSearch] = useState('');
  const [message, setMessage] = useState('');
  // The first playlist stands in while nothing is chosen, and also when the chosen one no longer
  // exists. Undefined only when there are no playlists at all.
  const current = playlists.find(({ id }) => id === chosenId) ?? playlists[0];

  // The message tells of the playlist that was open until now, so it goes when another is chosen.
  const choose = (id: string) => {
    setChosenId(id);
    setMessage('');
  };
  // While changes are locked the message stays, since it still tells of the last change that was
  // let through.
  const change: PlaylistChanges['change'] = (action) => {
    if (!changes.locked) setMessage('');
    return changes.change(action);
  };
  return (
    <section className={styles.tab} aria-label="Imported playlists">
      <div className={styles.shelf}>
        <div>
          <h3>Imported</h3>
          <NewImportedPlaylist
            onCreated={(id) => {
              // The search is compared with its value at the time the form was submitted. If it
              // was "rock" and still is, it is cleared so that it can't hide the new playlist; if
              // the host has typed "jazz" meanwhile, "jazz" stays.
              choose(id);
              // What the host has looked for since then stays.
              setSearch((current) => (current === search ? '' : current));
            }}
          />
          <TextField
            type="search"
            label="Find an imported playlist"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          <ImportedPlaylists
            playlists={playlists}
            search={search}
            currentId={current?.id ?? ''}
            onChoose={(id) => changes.changing || choose(id)}
          />
        </div>
        {current && (
          <ImportedSongs
            key={current.id}
            playlist={current}
            others={playlists.filter(({ id }) => id !== current.id)}
            changes={{ ...changes, change }}
            message={message}
            onMoved={setMessage}
          />
        )}
      </div>
    </section>
  );
}

interface ImportedPlaylistsProps {
  readonly playlists: readonly ImportedPlaylist[];
  readonly search: string;
  readonly currentId: string;
  readonly onChoose: (id: string) => void;
}

function ImportedPlaylists({ playlists, search, currentId, onChoose }: ImportedPlaylistsProps) {
  const songs = useHostState(importedSongs);
  // Text and names are folded in the same way before they are compared. When the text is empty,
  // every name includes it and the whole list is shown.
  const text = foldSearchText(search.trim());
  const found = useMemo(() => playlists.filter(({ name }) => foldSearchText(name).includes(text)), [playlists, text]);
  // An empty result has two causes, told apart by the text: a search that matches nothing, or no
  // playlists to begin with.
  if (found.length === 0) {
    return <EmptyNote>{text ? 'No imported playlists match.' : 'No imported playlists yet.'}</EmptyNote>;
  }
  return (
    <PlaylistChoices
      label="Imported playlist list"
      playlists={found}
      chosenId={currentId}
      namesOf={() => []}
      sizeOf={(id) => songsOf(songs, id).length}
      onChoose={onChoose}
    />
  );
}

/**
 * Keeps its own name field and isn't held back while a creation is under way, so several can
 * follow each other. The tab hears of a playlist only once it was created.
 */
function NewImportedPlaylist({ onCreated }: { readonly onCreated: (id: string) => void }) {
  const host = useHost();
  const [name, setName] = useState('');
  const isOff = name.trim() === '';
  const create = async (event: SubmitEvent) => {
    event.preventDefault();
    if (isOff) return;
    // The id is made here, so the new playlist can be chosen by it as soon as the change succeeds.
    // The random part keeps playlists of the same name apart.
    const id = `imported-custom-${crypto.randomUUID()}`;
    // The next one may follow at once. A name that was refused comes back.
    setName('');
    // A refused name returns only to a field that is still empty. With "Rock" refused while "Jazz"
    // is being typed, "Jazz" stays and "Rock" is dropped.
    if (await changePlaylists(host, { type: 'create-imported', id, name })) onCreated(id);
    else setName((next) => next || name);
  };
  return (
    <details className={styles.create}>
      <Summary>Create an imported playlist</Summary>
      <form noValidate onSubmit={create}>
        <PlaylistNameField required label="New playlist name" value={name} onChange={setName} />
        <SteadyButton type="submit" tone="primary" disabled={isOff}>
          Create playlist
        </SteadyButton>
      </form>
    </details>
  );
}
