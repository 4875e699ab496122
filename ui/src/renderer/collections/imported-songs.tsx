/*
 * Shows the songs of one imported playlist, with its name above them, and lets the host rename the
 * playlist or move a song to another one. Both changes go through the same PlaylistChanges object:
 * locked keeps a new one from starting, changing keeps an open form from being closed or altered
 * while its change runs. A form closes when its change resolves to true and otherwise stays open
 * with what was entered. The move form sits inside a list row, so it reports its height upwards
 * and the row places are worked out again.
 */
import { type KeyboardEvent, type SubmitEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ImportedPlaylist } from '../../../../src/domain/library/collections.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { Pick } from '../../components/field.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { unevenRows } from '../../components/visible-rows.ts';
import { useHost, useHostState } from '../host/host.ts';
import { revealVersion } from '../library/browse-library.ts';
import type { PlaylistChanges } from './change-playlists.ts';
import styles from './collections-view.module.css';
import { ENTRY_HEIGHT, Entry, EntryButton, EntryList } from './entry-list.tsx';
import { PlaylistNameField } from './playlist-fields.tsx';
import { importedSongs, songsOf } from './songs-of-playlists.ts';

export interface ImportedSongsProps {
  readonly playlist: ImportedPlaylist;
  /** Where its songs can go. */
  readonly others: readonly ImportedPlaylist[];
  readonly changes: PlaylistChanges;
  /** How the last change ended. */
  readonly message: string;
  readonly onMoved: (message: string) => void;
}

export function ImportedSongs({ playlist, others, changes, message, onMoved }: ImportedSongsProps) {
  const host = useHost();
  const songs = useHostState((state) => songsOf(importedSongs(state), playlist.id));
  // Empty when no song is being moved. As it holds a single id, opening the form of one song
  // closes that of another.
  const [movingId, setMovingId] = useState('');
  // Keeps the height of the last form after that one closes; it counts only while a song is being
  // moved, and the next form replaces it when it measures itself.
  const [formHeight, setFormHeight] = useState(0);
  // The row being moved is higher by its form: with a form of 50 pixels it gets 46 + 50 = 96, the
  // others stay at 46. The result is also handed to the list as askedFor while a form is open, so
  // it must keep its identity until a height or the songs change.
  const places = useMemo(
    () => unevenRows(songs.map(({ id }) => ENTRY_HEIGHT + (id === movingId ? formHeight : 0))),
    [songs, movingId, formHeight],
  );
  return (
    <div>
      <PlaylistName playlist={playlist} changes={changes} message={message} />
      {songs.length === 0 ? (
        <EmptyNote>This playlist has no available songs.</EmptyNote>
      ) : (
        <div className={styles.list}>
          <EntryList items={songs} idOf={({ id }) => id} places={places} askedFor={movingId === '' ? null : places}>
            {(song) => (
              <ImportedSong
                song={song}
                moving={song.id === movingId}
                others={others}
                changes={changes}
                onSelect={() => revealVersion(host, song.id)}
                onMoving={(moving) => setMovingId(moving ? song.id : '')}
                onMoved={onMoved}
                onFormHeight={setFormHeight}
              />
            )}
          </EntryList>
        </div>
      )}
    </div>
  );
}

function PlaylistName({ playlist, changes, message }: Pick<ImportedSongsProps, 'playlist' | 'changes' | 'message'>) {
  /** Null: it isn't being renamed. */
  const [name, setName] = useState<string | null>(null);
  // Null while the form is open, because the button isn't drawn then.
  const rename = useRef<HTMLButtonElement>(null);
  // Trimmed only for the checks; the name is sent as it was typed.
  const wanted = name?.trim() ?? '';
  // For a playlist named "Duets", typing "Duets " counts as no change, since both are the same
  // once trimmed.
  const isOff = changes.locked || wanted === '' || wanted === playlist.name;
  const close = () => {
    // The rename button must be back in the document before it can take the focus, so the state is
    // applied at once instead of after this function.
    flushSync(() => setName(null));
    // While the name was saved, the host may have gone on elsewhere.
    if (document.activeElement === document.body) rename.current?.focus();
  };
  const save = async (event: SubmitEvent) => {
    event.preventDefault();
    // The form has noValidate, so the browser doesn't turn an empty name away; this does.
    if (isOff || name === null) return;
    if (await changes.change({ type: 'rename-imported', playlistId: playlist.id, name })) close();
  };
  return (
    <>
      <header>
        <h3 dir="auto" title={playlist.name}>
          {playlist.name}
        </h3>
        <p role="status">{message}</p>
        {name === null && (
          <SteadyButton ref={rename} disabled={changes.locked} onClick={() => setName(playlist.name)}>
            Rename playlist
          </SteadyButton>
        )}
      </header>
      {name !== null && (
        <form
          noValidate
          className={styles.rename}
          onSubmit={save}
          onKeyDown={escapeTo(changes.changing ? null : close)}
        >
          <PlaylistNameField
            autoFocus
            required
            label="Playlist name"
            value={name}
            readOnly={changes.changing}
            onFocus={(event) => event.target.select()}
            onChange={setName}
          />
          <SteadyButton type="submit" tone="primary" disabled={isOff}>
            Save name
          </SteadyButton>
          <SteadyButton disabled={changes.changing} onClick={close}>
            Cancel
          </SteadyButton>
        </form>
      )}
    </>
  );
}

interface ImportedSongProps extends Pick<ImportedSongsProps, 'others' | 'changes' | 'onMoved'> {
  readonly song: LibraryVersion;
  readonly moving: boolean;
  readonly onSelect: () => void;
  readonly onMoving: (moving: boolean) => void;
  readonly onFormHeight: (height: number) => void;
}

/**
 * Draws either the two buttons or the move form in the row, never both. Whether it is moving is
 * held by the list above, since the height of the row depends on it.
 */
function ImportedSong(props: ImportedSongProps) {
  const { song, moving, others, changes, onSelect, onMoving, onMoved, onFormHeight } = props;
  const { title, artist } = song;
  const move = useRef<HTMLButtonElement>(null);
  const cancel = () => {
    // The form took the place of the Move button, so that button exists again only once this is
    // applied; without flushSync the ref would still be null and the focus would be lost with the
    // form.
    flushSync(() => onMoving(false));
    move.current?.focus();
  };
  return (
    <Entry title={title} names={[artist || 'Unknown artist']} facts={[]}>
      {moving ? (
        <MoveForm
          others={others}
          changes={changes}
          onHeight={onFormHeight}
          onCancel={cancel}
          onMove={async ({ id, name }) => {
            // The playlist id is that of the destination. When the change isn't made, the form
            // stays open with its choice, and no message claims a move.
            if (!(await changes.change({ type: 'move-imported', playlistId: id, versionId: song.id }))) return;
            onMoving(false);
            onMoved(`Moved ${title} to ${name}.`);
          }}
        />
      ) : (
        <>
          <EntryButton onClick={onSelect}>Select</EntryButton>
          <EntryButton
            ref={move}
            aria-label={`Move ${title}`}
            disabled={changes.locked || others.length === 0}
            onClick={() => onMoving(true)}
          >
            Move
          </EntryButton>
        </>
      )}
    </Entry>
  );
}

interface MoveFormProps {
  readonly others: readonly ImportedPlaylist[];
  readonly changes: PlaylistChanges;
  readonly onMove: (destination: ImportedPlaylist) => void;
  readonly onCancel: () => void;
  readonly onHeight: (height: number) => void;
}

function MoveForm({ others, changes: { locked, changing }, onMove, onCancel, onHeight }: MoveFormProps) {
  const [chosenId, setChosenId] = useState('');
  // Looked up in every render rather than stored: if the chosen playlist disappears from the
  // others, the select falls back to its empty option and the submit button turns off.
  const destination = others.find(({ id }) => id === chosenId);
  const form = useRef<HTMLFormElement>(null);
  // In a narrow window it takes two lines.
  useLayoutEffect(() => {
    if (!form.current) return;
    const element = form.current;
    // Measured once before the browser paints, so the rows below don't first appear under the
    // form, then again whenever its size changes. onHeight has to keep its identity between
    // renders, or the observer would be set up anew each time; a state setter does.
    const tell = () => onHeight(element.offsetHeight);
    tell();
    const observer = new ResizeObserver(tell);
    observer.observe(element);
    return () => observer.disconnect();
  }, [onHeight]);
  return (
    <form
      ref={form}
      noValidate
      onKeyDown={escapeTo(changing ? null : onCancel)}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and leave the page.
        event.preventDefault();
        if (destination && !locked) onMove(destination);
      }}
    >
      <Pick
        autoFocus
        required
        label="Move to"
        value={destination?.id ?? ''}
        onChange={(event) => changing || setChosenId(event.target.value)}
      >
        <option value="">Choose a playlist</option>
        {others.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Pick>
      <SteadyButton type="submit" tone="primary" disabled={locked || !destination}>
        Move song
      </SteadyButton>
      <SteadyButton disabled={changing} onClick={onCancel}>
        Cancel
      </SteadyButton>
    </form>
  );
}

/**
 * Makes a key handler that closes a form on Escape. Null stands for a form that must stay, as
 * while its change is running. An Escape pressed during text composition belongs to the input
 * method and is let through.
 */
function escapeTo(close: (() => void) | null) {
  return ({ key, target, nativeEvent }: KeyboardEvent) => {
    // In the open list of a select it closes that one.
    if (key === 'Escape' && !nativeEvent.isComposing && !(target instanceof HTMLOptionElement)) close?.();
  };
}
