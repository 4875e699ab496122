/*
 * Offers the sources as check boxes in a popover and shows on its trigger how many are selected.
 * The selection belongs to the parent: each click hands a whole new list to `onChange`, and the
 * boxes change once that list comes back as `selected`. The component itself keeps just the
 * choices that stood there when the popover opened.
 */
import { useState } from 'react';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { Button } from '../../components/button.tsx';
import { CheckBox } from '../../components/field.tsx';
import { OptionsPopover } from './options-popover.tsx';
import styles from './source-filter.module.css';
import { SOURCE_LABELS } from './sources.ts';

export interface SourceFilterProps {
  readonly choices: readonly SourceId[];
  /** Empty: every source. */
  readonly selected: readonly SourceId[];
  readonly busy: boolean;
  readonly onChange: (sources: readonly SourceId[]) => void;
}

export function SourceFilter({ choices, selected, busy, onChange }: SourceFilterProps) {
  /** Those that the list was opened with: a row that goes would put the next one under the pointer. */
  const [opened, setOpened] = useState<readonly SourceId[] | null>(null);
  // While the popover is open this is the list from its opening, even if `choices` changes;
  // closing sets `opened` to null and the current choices count again.
  const listed = opened ?? choices;
  return (
    <OptionsPopover
      label="Filter by source"
      tip="Choose one or more sources to browse and search. With none selected, typing searches all enabled sources."
      className={styles.trigger}
      onToggle={(isOpen) => setOpened(isOpen ? choices : null)}
      trigger={
        <>
          <span>Source</span>
          {selected.length > 0 && <strong>{selected.length}</strong>}
        </>
      }
    >
      {listed.map((id) => {
        // A click removes a selected source or appends a new one at the end: from local, ticking
        // youtube gives local, youtube. The given array is not changed.
        const isSelected = selected.includes(id);
        return (
          <CheckBox
            key={id}
            label={SOURCE_LABELS[id]}
            checked={isSelected}
            disabled={busy}
            onChange={() => onChange(isSelected ? selected.filter((source) => source !== id) : [...selected, id])}
          />
        );
      })}
      {listed.length === 0 && <p>Enable sources in Preferences.</p>}
      <Button disabled={busy || selected.length === 0} onClick={() => onChange([])}>
        Clear sources
      </Button>
    </OptionsPopover>
  );
}
