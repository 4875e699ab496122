/*
 * Shows a list of names, each with a button that removes it, or a note if the list is empty. It
 * holds no state: the caller gives the entries and drops one when onRemove reports it.
 */
import { Note } from '../../components/signs.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { Entry, EntryButton, EntryList, SINGLE_ENTRY_HEIGHT } from '../collections/entry-list.tsx';
import styles from './blacklist-entries.module.css';

/**
 * The id tells the rows apart in the list, so it must be unique among the entries.
 */
export interface BlacklistEntry {
  readonly id: string;
  readonly name: string;
}

interface BlacklistEntriesProps {
  readonly label: string;
  /** Said when there are none. */
  readonly empty: string;
  /** What the buttons are called, before the entry's name. */
  readonly removing: string;
  readonly entries: readonly BlacklistEntry[];
  readonly onRemove: (entry: BlacklistEntry) => void;
}

/** There may be thousands, which scroll in themselves. */
export function BlacklistEntries({ label, empty, removing, entries, onRemove }: BlacklistEntriesProps) {
  // Every row gets the same height below, which holds because an entry is given only a title, with
  // no further names or facts.
  if (entries.length === 0) return <Note>{empty}</Note>;
  return (
    <div className={styles.entries}>
      <EntryList
        label={label}
        items={entries}
        idOf={({ id }) => id}
        places={evenRows(entries.length, SINGLE_ENTRY_HEIGHT)}
      >
        {(entry) => (
          <Entry title={entry.name} names={[]} facts={[]}>
            <EntryButton aria-label={`${removing}: ${entry.name}`} onClick={() => onRemove(entry)}>
              Remove
            </EntryButton>
          </Entry>
        )}
      </EntryList>
    </div>
  );
}
