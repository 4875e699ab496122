/*
 * Gives the preference pages their common rows: a label, an optional help mark and a control, and
 * the groups around them. Most rows make an id and share it between the label and the control;
 * other properties are handed on to the control. The text field also keeps a message of its own,
 * which shows why the browser found its content invalid.
 */
import { type ComponentProps, type FormEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../../components/class-names.ts';
import { CheckBox } from '../../components/field.tsx';
import { HelpButton } from '../../components/help-button.tsx';
import { Slider, type SliderProps } from '../../components/slider.tsx';
import styles from './rows.module.css';

/** A "?" beside the control: its name and what it explains. */
export type Help = readonly [label: string, text: string];

interface RowProps {
  readonly label: string;
  readonly help?: Help | undefined;
}

/**
 * Without a help text nothing is rendered, so rows can pass theirs on unchecked.
 */
function HelpMark({ help }: { readonly help: Help | undefined }) {
  return help && <HelpButton label={help[0]} text={help[1]} />;
}

/**
 * Has no separate label element: the label goes on to the check box with the rest, and only the
 * help is taken out.
 */
export function CheckRow({ help, ...rest }: RowProps & ComponentProps<'input'>) {
  return (
    <div className={styles.check}>
      <CheckBox {...rest} />
      <HelpMark help={help} />
    </div>
  );
}

interface Wide {
  /** Takes the whole width below its label. */
  readonly wide?: boolean | undefined;
}

interface LabelledRowProps extends RowProps, Wide {
  readonly id: string;
  readonly children: ReactNode;
}

/**
 * The control comes from the caller, who must give it this same id, or the label points at
 * nothing.
 */
function LabelledRow({ id, label, help, wide = false, children }: LabelledRowProps) {
  return (
    <div className={classNames(styles.row, wide && styles.wide)}>
      <span className={styles.label}>
        <label htmlFor={id}>{label}</label>
        <HelpMark help={help} />
      </span>
      <div className={styles.control}>{children}</div>
    </div>
  );
}

/**
 * The caller's properties come last, so an id or a class name among them would replace the one set
 * here.
 */
export function SelectRow({ label, help, wide, ...rest }: RowProps & Wide & ComponentProps<'select'>) {
  const id = useId();
  return (
    <LabelledRow id={id} label={label} help={help} wide={wide}>
      <span className={styles.select}>
        <select id={id} className={styles.field} {...rest} />
      </span>
    </LabelledRow>
  );
}

interface FieldRowProps extends RowProps, ComponentProps<'input'> {
  /** What the host has to do, so that what stands in it counts; null: nothing. */
  readonly awaits?: string | null;
}

/**
 * One line: a text, a number, an address, a time. What it can't hold, or what would be lost, is said below it when the host
 * saves.
 */
export function FieldRow({ label, help, awaits = null, onChange, ...rest }: FieldRowProps) {
  const id = useId();
  // Needed because a custom validity can be set only on the element itself.
  const field = useRef<HTMLInputElement>(null);
  const [problem, setProblem] = useState('');
  // With a reason such as "Enter a host username", the field becomes invalid with "Enter a host
  // username first, or clear this field." An empty text makes it valid again. A message already on
  // show belonged to the former reason, so it goes.
  useLayoutEffect(() => {
    field.current?.setCustomValidity(awaits === null ? '' : `${awaits} first, or clear this field.`);
    setProblem('');
  }, [awaits]);
  const refuse = (event: FormEvent<HTMLInputElement>) => {
    // Keeps the browser from showing its own bubble, as the message appears in the row instead.
    event.preventDefault();
    // Holds the text set above or, for a broken limit of the input itself, the browser's own.
    setProblem(event.currentTarget.validationMessage);
  };
  return (
    <LabelledRow id={id} label={label} help={help}>
      <input
        ref={field}
        id={id}
        className={styles.field}
        aria-invalid={problem !== '' || undefined}
        aria-describedby={problem && `${id}-problem`}
        onInvalid={refuse}
        onChange={(event) => {
          // The message goes at the first edit and comes back only when validity is checked again.
          // The caller's handler was taken out of the rest, which would otherwise replace this
          // one.
          setProblem('');
          onChange?.(event);
        }}
        {...rest}
      />
      {problem && (
        <span id={`${id}-problem`} className={styles.problem}>
          {problem}
        </span>
      )}
    </LabelledRow>
  );
}

/** Several lines. */
export function AreaRow({ label, help, ...rest }: RowProps & ComponentProps<'textarea'>) {
  const id = useId();
  return (
    <LabelledRow id={id} label={label} help={help} wide>
      <textarea id={id} className={styles.field} spellCheck={false} {...rest} />
    </LabelledRow>
  );
}

interface SliderRowProps extends RowProps, SliderProps {
  readonly readout: string;
}

/**
 * The readout is both shown beside the slider and given to screen readers in place of the bare
 * number.
 */
export function SliderRow({ label, help, readout, ...rest }: SliderRowProps) {
  const id = useId();
  return (
    <LabelledRow id={id} label={label} help={help}>
      <span className={styles.slider}>
        <Slider id={id} aria-valuetext={readout} {...rest} />
        <output htmlFor={id}>{readout}</output>
      </span>
    </LabelledRow>
  );
}

/** Buttons beside one another. */
export function ButtonRow({ children }: { readonly children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>;
}

/** Rows that belong together, without a heading. */
export function Fields({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <fieldset className={styles.fields} aria-label={label}>
      {children}
    </fieldset>
  );
}

/** A part of a topic under a heading of its own. */
export function RowGroup({ title, help, children }: RowGroupProps) {
  // Names the section by its title alone, without the help button in the heading.
  const id = useId();
  return (
    <section className={styles.group} aria-labelledby={id}>
      <h4>
        <span id={id}>{title}</span>
        <HelpMark help={help} />
      </h4>
      {children}
    </section>
  );
}

interface RowGroupProps {
  readonly title: string;
  readonly help?: Help;
  readonly children: ReactNode;
}
