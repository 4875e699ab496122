/*
 * Draws a list of playlists as toggles, with one of them pressed, and scrolls that one into view.
 * The caller owns the choice: a click goes out through `onChoose`, and the new `chosenId` comes
 * back as a prop. Names and sizes are asked for through callbacks, so the list needs no more of an
 * item than its id and name.
 */
import { useEffect, useRef } from 'react';
import styles from './collections-view.module.css';
import { EntryList, EntryToggle } from './entry-list.tsx';
import { songCount } from './songs-of-playlists.ts';

export interface PlaylistChoicesProps<Item> {
  readonly label: string;
  readonly playlists: readonly Item[];
  /** Empty: none. */
  readonly chosenId: string;
  readonly namesOf: (playlist: Item) => readonly string[];
  readonly sizeOf: (id: string) => number;
  readonly onChoose: (id: string) => void;
}

/** The one whose songs are shown comes into sight, also when it is new. */
export function PlaylistChoices<Item extends { readonly id: string; readonly name: string }>(
  props: PlaylistChoicesProps<Item>,
) {
  const { label, playlists, chosenId, namesOf, sizeOf, onChoose } = props;
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice moves the list.
  useEffect(() => {
    // Finds the chosen entry by its pressed state in the finished markup. There may be none, when
    // nothing is chosen or a search has filtered the choice out; then nothing moves. With
    // `nearest`, an entry already in full view stays where it is.
    list.current?.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'nearest' });
  }, [chosenId]);
  return (
    <div ref={list} className={styles.choices}>
      <EntryList label={label} items={playlists} idOf={({ id }) => id} chosenId={chosenId}>
        {(playlist) => (
          <EntryToggle
            title={playlist.name}
            names={namesOf(playlist)}
            facts={[songCount(sizeOf(playlist.id))]}
            pressed={playlist.id === chosenId}
            onClick={() => onChoose(playlist.id)}
          />
        )}
      </EntryList>
    </div>
  );
}
