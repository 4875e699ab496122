/*
 * Lets the host replace a request's song by searching the library and choosing from a long list.
 * The typed words narrow the songs to those offered, Enter in the search field moves to a match,
 * and Enter in the list submits the surrounding form. The choice itself is held by the parent,
 * which hears of it through onChoose and learns through onSearch whether a search is still open.
 */
import { type KeyboardEvent, memo, useMemo, useRef, useState } from 'react';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { ChoiceList } from '../../components/choice-list.tsx';
import { TextField } from '../../components/field.tsx';
import { Choice, type ChoicePlace, isRow, type LongListHandle } from '../../components/long-list.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import styles from './song-choice.module.css';

export interface SongChoiceProps {
  readonly versions: readonly LibraryVersion[];
  readonly versionId: string;
  readonly disabled: boolean;
  readonly onChoose: (versionId: string) => void;
  /** True: he has searched, and has yet to choose one. */
  readonly onSearch: (isOpen: boolean) => void;
}

const ROW_HEIGHT = 32;
/** Stands first while the chosen song may not be sung any more. */
const NO_SONG = { id: '', text: 'Choose an available track', key: '' };

/** One song of the whole library. */
export function SongChoice({ versions, versionId, disabled, onChoose, onSearch }: SongChoiceProps) {
  const [search, setSearch] = useState('');
  const songs = useMemo(() => versions.map(songOf), [versions]);
  const isAvailable = useMemo(() => songs.some(({ id }) => id === versionId), [songs, versionId]);
  const words = search.trim().toLowerCase();
  const offered = useMemo(() => {
    // The chosen song stays on offer even if the words don't match it, so the list can still show
    // what is chosen.
    const found = words === '' ? songs : songs.filter(({ id, key }) => id === versionId || key.includes(words));
    return isAvailable ? found : [NO_SONG, ...found];
  }, [songs, words, versionId, isAvailable]);
  const places = useMemo(() => evenRows(offered.length, ROW_HEIGHT), [offered]);
  const list = useRef<LongListHandle>(null);
  /** Sent now, the dialog would keep the song that the host wants to replace. */
  const goToFound = (event: KeyboardEvent) => {
    // Enter may also just finish a composed letter, and must not jump to a song then.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // Searches again, because offered can hold two rows that don't match: the chosen song and the
    // placeholder, whose empty key contains no word.
    const found = offered.filter(({ key }) => key.includes(words));
    // The chosen song wins if it matches, otherwise the first match does. With no match the search
    // stays open.
    const wanted = found.find(({ id }) => id === versionId) ?? found[0];
    if (!wanted) return;
    list.current?.focusRow(offered.indexOf(wanted));
    onSearch(false);
  };
  /** As in the fields for singers, where the browser does it. */
  const sendChosen = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    event.currentTarget.closest('form')?.requestSubmit();
  };
  return (
    <>
      <TextField
        label="Find a replacement track"
        type="search"
        autoComplete="off"
        value={search}
        disabled={disabled}
        onChange={({ target: { value } }) => {
          setSearch(value);
          // Blanks alone don't count as a search, just as they don't narrow the list.
          onSearch(value.trim() !== '');
        }}
        onKeyDown={goToFound}
      />
      <div className={styles.field} inert={disabled}>
        Chosen track
        <ChoiceList
          ref={list}
          label="Chosen track"
          className={styles.songs}
          items={offered}
          places={places}
          askedFor={words}
          chosenId={isAvailable ? versionId : NO_SONG.id}
          onChoose={(id) => {
            onChoose(id);
            onSearch(false);
          }}
          // Also the one that was chosen before.
          onClickCapture={({ target }) => isRow(target) && onSearch(false)}
          onKeyDown={sendChosen}
          row={({ id, text }, place) => <SongRow key={id} text={text} {...place} />}
        />
      </div>
    </>
  );
}

/**
 * The parts of place arrive as separate props, so memo compares them one by one and can skip rows
 * that stayed the same.
 */
const SongRow = memo(function SongRow({ text, ...place }: { readonly text: string } & ChoicePlace) {
  return (
    <Choice {...place} className={styles.song} dir="auto" title={text}>
      {text}
    </Choice>
  );
});

/**
 * Artist "Ana" and title "Fog" give the text "Ana — Fog" and the key "ana fog". The key leaves out
 * the dash, so typing "ana fog" finds the song.
 */
function songOf({ id, title, artist }: LibraryVersion) {
  return { id, text: artist === '' ? title : `${artist} — ${title}`, key: `${artist} ${title}`.toLowerCase() };
}
