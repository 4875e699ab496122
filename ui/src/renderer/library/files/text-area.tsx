/*
 * Draws a labelled textarea and its help text; the remaining props are spread last, so a caller's
 * `dir` wins over 'auto'.
 */
import { type ComponentProps, useId } from 'react';
import styles from './text-area.module.css';

interface TextAreaProps extends ComponentProps<'textarea'> {
  readonly label: string;
  readonly help: string;
}

/** A text of several lines. */
export function TextArea({ label, help, ...rest }: TextAreaProps) {
  // Unique per instance, so each textarea is described by its own help.
  const helpId = useId();
  return (
    <div className={styles.field}>
      <label className={styles.field}>
        {label}
        <textarea className={styles.area} dir="auto" aria-describedby={helpId} {...rest} />
      </label>
      <span id={helpId} className={styles.help}>
        {help}
      </span>
    </div>
  );
}
