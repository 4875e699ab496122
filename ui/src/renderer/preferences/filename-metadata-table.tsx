/*
 * Draws the proposals as a table that compares saved with extracted values, field by field. It
 * keeps no state: the selection comes in as a set of ids, and each tick goes out through onSelect
 * for the owner to store. Each song forms its own table body, whose first row carries the name,
 * with a checkbox if the song has changes.
 */
import type { FilenameMetadataProposal } from '../../../../src/bridges/filename-metadata.ts';
import { CheckBox } from '../../components/field.tsx';
import styles from './filename-metadata-table.module.css';

interface FilenameMetadataTableProps {
  readonly proposals: readonly FilenameMetadataProposal[];
  /**
   * Ids of songs, not of rows. It may hold songs that aren't among these proposals, as the owner
   * passes one page at a time but keeps the selection across pages.
   */
  readonly selected: ReadonlySet<string>;
  readonly disabled: boolean;
  readonly onSelect: (proposal: FilenameMetadataProposal, isSelected: boolean) => void;
}

/** One row a field; a song's rows share its name. */
export function FilenameMetadataTable({ proposals, selected, disabled, onSelect }: FilenameMetadataTableProps) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no mouse scrolls it by keyboard.
    <section className={styles.scroll} tabIndex={0} aria-label="Extracted filename metadata">
      <table>
        <thead>
          <tr>
            {['File', 'Field', 'Saved value', 'Extracted value', 'Status'].map((name) => (
              <th key={name} scope="col">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        {proposals.map((proposal) => {
          const { id, filename, fields, ambiguous, changed } = proposal;
          // Isolated with bdi, so a filename in a right-to-left script doesn't reorder the text
          // around it.
          const name = <bdi>{ambiguous ? `${filename} (ambiguous)` : filename}</bdi>;
          // The song's name cell appears at index 0 only and spans the rest: with three fields it
          // covers three rows, and the second and third row have just the other four cells. The
          // checkbox depends on the song as a whole, the status on the single field, so a song
          // that can be ticked may well have unchanged rows.
          return (
            <tbody key={id}>
              {fields.map(({ name: field, before, after }, index) => (
                <tr key={field} className={before === after ? undefined : styles.changed}>
                  {index === 0 && (
                    <th scope="rowgroup" rowSpan={fields.length}>
                      {changed ? (
                        <CheckBox
                          label={name}
                          aria-label={`Update ${filename}`}
                          checked={selected.has(id)}
                          disabled={disabled}
                          onChange={(event) => onSelect(proposal, event.target.checked)}
                        />
                      ) : (
                        <span>{name}</span>
                      )}
                    </th>
                  )}
                  <td>{field}</td>
                  <td>
                    <bdi>{before || '—'}</bdi>
                  </td>
                  <td>
                    <bdi>{after || '—'}</bdi>
                  </td>
                  <td>{before === after ? 'Unchanged' : 'Changed'}</td>
                </tr>
              ))}
            </tbody>
          );
        })}
      </table>
    </section>
  );
}
