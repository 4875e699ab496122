/*
 * Renders a popover with a checkbox for each available column and a button that puts the default
 * set back. It keeps no choice of its own: a change hands the complete new list to onChange, and
 * the boxes follow the chosen list that comes in as a prop.
 */
import type { Ref } from 'react';
import {
  DEFAULT_LIBRARY_RESULT_FIELDS,
  type LibraryResultFieldOption,
  MAX_LIBRARY_RESULT_FIELDS,
} from '../../../../src/domain/library/result-fields.ts';
import { Button } from '../../components/button.tsx';
import { CheckBox } from '../../components/field.tsx';
import styles from './column-chooser.module.css';
import { OptionsPopover, type OptionsPopoverHandle } from './options-popover.tsx';

export interface ColumnChooserProps {
  readonly chosen: readonly string[];
  readonly options: readonly LibraryResultFieldOption[];
  readonly disabled: boolean;
  readonly onChange: (columns: readonly string[]) => void;
  readonly ref?: Ref<OptionsPopoverHandle>;
}

export function ColumnChooser({ chosen, options, disabled, onChange, ref }: ColumnChooserProps) {
  // At the limit the unticked boxes lock, while ticked ones other than title stay usable, so that
  // one column can be given up for another.
  const isFull = chosen.length >= MAX_LIBRARY_RESULT_FIELDS;
  return (
    <OptionsPopover
      ref={ref}
      label="Choose result columns"
      tip="Choose which columns appear. You can also right-click any column heading."
      trigger={null}
      className={styles.trigger}
    >
      {options.map(({ id, label }) => {
        // Unticking keeps the order of the rest, ticking appends: with title and artist chosen, a
        // third column goes last.
        const isChosen = chosen.includes(id);
        return (
          <CheckBox
            key={id}
            label={label}
            checked={isChosen}
            disabled={disabled || id === 'title' || (isFull && !isChosen)}
            onChange={() => onChange(isChosen ? chosen.filter((column) => column !== id) : [...chosen, id])}
          />
        );
      })}
      <Button disabled={disabled} onClick={() => onChange(DEFAULT_LIBRARY_RESULT_FIELDS)}>
        Restore Defaults
      </Button>
    </OptionsPopover>
  );
}
