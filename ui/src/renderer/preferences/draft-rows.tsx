/*
 * Binds the plain rows to the preferences draft. Each component takes the name of a setting as
 * `of`, shows that setting's draft value and writes edits back through change, one key at a time;
 * saving happens elsewhere. The types let a row name only settings whose values it can show. The
 * remaining props pass through to the row and are spread last, so a caller's value replaces a
 * default such as the number of text lines.
 */
import { type ComponentProps, useState } from 'react';
import type { Settings } from '../../../../src/domain/settings/settings.ts';
import { linesOf } from './lines.ts';
import { usePreferences } from './preferences-context.ts';
import { AreaRow, CheckRow, FieldRow, type Help, SelectRow, SliderRow } from './rows.tsx';

/**
 * Maps each setting to its own key when its type fits Value and to never otherwise; indexing by
 * all keys then drops the nevers. A boolean setting is thus accepted by Switch, while naming it in
 * TextPreference fails to compile.
 */
type PreferenceOf<Value> = { [Key in keyof Settings]: Settings[Key] extends Value ? Key : never }[keyof Settings];

interface DraftRowProps<Key> {
  /** The preference that it shows and changes. */
  readonly of: Key;
  readonly label: string;
  readonly help?: Help;
}

export function Switch({ of, ...rest }: DraftRowProps<PreferenceOf<boolean>> & { readonly disabled?: boolean }) {
  const { draft, change } = usePreferences();
  return <CheckRow checked={draft[of]} onChange={(event) => change({ [of]: event.target.checked })} {...rest} />;
}

interface ChoiceProps<Key extends keyof Settings> extends DraftRowProps<Key> {
  readonly choices: readonly (readonly [value: Settings[Key], label: string])[];
  /** For long ones: takes the whole width below its label. */
  readonly wide?: boolean;
}

export function Choice<Key extends PreferenceOf<string>>({ of, choices, ...rest }: ChoiceProps<Key>) {
  const { draft, change } = usePreferences();
  return (
    <SelectRow
      value={draft[of]}
      onChange={(event) => {
        // The browser hands back a plain string. Looking it up among the choices recovers the
        // typed value, and a string that isn't among them leaves the draft alone.
        const chosen = choices.find(([value]) => value === event.target.value);
        if (chosen) change({ [of]: chosen[0] });
      }}
      {...rest}
    >
      {choices.map(([value, label]) => (
        <option key={value} value={value}>
          {label}
        </option>
      ))}
    </SelectRow>
  );
}

type TextProps = DraftRowProps<PreferenceOf<string>> & Omit<ComponentProps<'input'>, 'value' | 'onChange'>;

export function TextPreference({ of, ...rest }: TextProps) {
  const { draft, change } = usePreferences();
  return <FieldRow value={draft[of]} onChange={(event) => change({ [of]: event.target.value })} {...rest} />;
}

type LinesProps = DraftRowProps<PreferenceOf<readonly string[]>> &
  Omit<ComponentProps<'textarea'>, 'value' | 'onChange'>;

/** A list with one entry a line. What is typed stays as it is: the draft takes only what counts of it. */
export function LinesPreference({ of, ...rest }: LinesProps) {
  const { draft, change } = usePreferences();
  const entries = draft[of].join('\n');
  // The initial value counts for the first render only, so later changes of the draft from outside
  // don't reach this state. The comparison below makes up for that.
  const [typed, setTyped] = useState(entries);
  const edit = (text: string) => {
    setTyped(text);
    change({ [of]: linesOf(text) });
  };
  // True while the typed text still yields the draft's entries. Then the raw text is shown, and a
  // line break just typed after the last entry doesn't vanish under the caret. If the draft
  // changes elsewhere, the two differ and its entries are shown.
  const isTyped = linesOf(typed).join('\n') === entries;
  return (
    <AreaRow rows={4} value={isTyped ? typed : entries} onChange={(event) => edit(event.target.value)} {...rest} />
  );
}

interface NumberProps extends DraftRowProps<PreferenceOf<number>> {
  readonly min: number;
  readonly max: number;
  /** What an emptied field means; null: it can't be saved empty. */
  readonly empty: number | null;
}

export function NumberPreference({ of, empty, ...rest }: NumberProps) {
  const { draft, change } = usePreferences();
  // Can be NaN: an emptied field reports NaN, and with `empty` null that goes into the draft as it
  // is, is shown as an empty field and fails `required`. With `empty` 0 the draft gets 0, because
  // ?? passes over null but not over 0.
  const value = draft[of];
  return (
    <FieldRow
      type="number"
      step={1}
      required={empty === null}
      value={Number.isFinite(value) ? value : ''}
      onWheel={(event) => keepFromWheel(event.currentTarget)}
      onChange={({ target: { valueAsNumber } }) =>
        change({ [of]: Number.isNaN(valueAsNumber) ? (empty ?? valueAsNumber) : valueAsNumber })
      }
      {...rest}
    />
  );
}

/** A number field with the focus takes the wheel for itself: who scrolls on would change it unseen. */
function keepFromWheel(field: HTMLElement): void {
  if (document.activeElement !== field) return;
  field.blur();
  // Waits a frame, so that the wheel event is over before the field has the focus again.
  // preventScroll keeps the browser from jumping back to the field while the page moves.
  requestAnimationFrame(() => field.focus({ preventScroll: true }));
}

/** From nothing to all of it. */
export function PercentPreference({
  of,
  ...rest
}: DraftRowProps<PreferenceOf<number>> & { readonly disabled?: boolean }) {
  const { draft, change } = usePreferences();
  // Rounded because fractions aren't exact: 0.29 * 100 gives 28.999999999999996, which has to read
  // 29%. Moving the slider to 29 stores 29 / 100.
  const percent = Math.round(draft[of] * 100);
  return (
    <SliderRow
      value={percent}
      min={0}
      max={100}
      readout={`${percent}%`}
      onChange={(event) => change({ [of]: event.target.valueAsNumber / 100 })}
      {...rest}
    />
  );
}
