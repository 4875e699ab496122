/*
 * Draws one path on a 24 by 24 grid, picked by name from `ICON_PATHS` and hidden from assistive
 * technology, so its host has to supply the words.
 */
import styles from './icon.module.css';
import { ICON_PATHS } from './icon-paths.ts';

export type IconName = keyof typeof ICON_PATHS;

export function Icon({ name }: { readonly name: IconName }) {
  return (
    <svg className={styles.icon} viewBox="0 0 24 24" aria-hidden="true" focusable="false">
      <path d={ICON_PATHS[name]} />
    </svg>
  );
}
