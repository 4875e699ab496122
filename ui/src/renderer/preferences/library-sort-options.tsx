/*
 * Renders the options of a sort select: two import orders, both directions for each column, and
 * the current sort if its column is gone.
 */
import type { LibraryResultFieldOption } from '../../../../src/domain/library/result-fields.ts';
import { activeLibrarySort } from '../../../../src/domain/library/result-sort.ts';

interface LibrarySortOptionsProps {
  readonly columns: readonly LibraryResultFieldOption[];
  /** The current sort. */
  readonly value: string;
}

/** What a song list can be sorted by, as the options of a select. */
export function LibrarySortOptions({ columns, value }: LibrarySortOptionsProps) {
  const field = activeLibrarySort(value)?.field ?? null;
  // Without an option of its own the select couldn't show such a sort. If the field is
  // `custom:Mood` and no column has that id, the extra option reads "Mood (custom column)" and
  // keeps the full value.
  const isGone = field !== null && !columns.some(({ id }) => id === field);
  return (
    <>
      <option value="import-oldest">Import order</option>
      <option value="import-newest">Newest imported</option>
      {columns.map(({ id, label }) => (
        <optgroup key={id} label={label}>
          <option value={`${id}-asc`}>{label} ↑</option>
          <option value={`${id}-desc`}>{label} ↓</option>
        </optgroup>
      ))}
      {isGone && <option value={value}>{field.replace(/^custom:/, '')} (custom column)</option>}
    </>
  );
}
