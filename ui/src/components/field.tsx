import { type ComponentProps, type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './field.module.css';

interface FieldProps {
  readonly label: ReactNode;
}

interface TextFieldProps extends FieldProps, ComponentProps<'input'> {
  /** What stands in it was refused: it is marked and gets the focus. */
  readonly refused?: boolean;
}

export function TextField({ label, refused = false, ...rest }: TextFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (refused) field.current?.focus();
  }, [refused]);
  return (
    <label className={styles.field}>
      {label}
      <input ref={field} className={styles.control} aria-invalid={refused || undefined} {...rest} />
    </label>
  );
}

/** The options are its children. Enter does what it does in a text field: Space opens the list. */
export function SelectField({ label, ...rest }: FieldProps & ComponentProps<'select'>) {
  return (
    <label className={styles.field}>
      {label}
      <span className={styles.select}>
        <select className={styles.control} onKeyDown={submitByEnter} {...rest} />
      </span>
    </label>
  );
}

/** The browser would open the list again and again. */
function submitByEnter(event: KeyboardEvent<HTMLSelectElement>) {
  const { form } = event.currentTarget;
  if (event.key !== 'Enter' || !form || event.currentTarget.matches(':open')) return;
  event.preventDefault();
  form.querySelector<HTMLButtonElement>('button[type=submit]')?.click();
}

export function CheckBox({ label, ...rest }: { readonly label: ReactNode } & ComponentProps<'input'>) {
  return (
    <label className={styles.check}>
      <input type="checkbox" {...rest} />
      {label}
    </label>
  );
}

/** A select in a toolbar, its label inside. */
export function Pick({ label, ...rest }: { readonly label: string } & ComponentProps<'select'>) {
  return (
    <label className={styles.pick}>
      <span>{label}</span>
      <select {...rest} />
    </label>
  );
}
