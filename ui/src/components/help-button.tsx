/*
 * Draws a button that shows a single character inside a `Tooltip` with the given text; assistive
 * technology reads the label in place of the character.
 */
import styles from './help-button.module.css';
import { Tooltip } from './tooltip.tsx';

export interface HelpButtonProps {
  readonly label: string;
  readonly text: string;
  /** Shows "i" in place of "?". */
  readonly info?: boolean;
}

export function HelpButton({ label, text, info = false }: HelpButtonProps) {
  return (
    <Tooltip text={text}>
      <button type="button" className={styles.help} aria-label={label}>
        {info ? 'i' : '?'}
      </button>
    </Tooltip>
  );
}
