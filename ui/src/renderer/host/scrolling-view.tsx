import type { ReactNode } from 'react';
import styles from './scrolling-view.module.css';

/** A view of the main panel that scrolls as a whole. Its parts begin with an `h3`. */
export function ScrollingView({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <div className={styles.view}>
      <h2>{title}</h2>
      {children}
    </div>
  );
}

/** Below a heading. */
export function Explanation({ children }: { readonly children: ReactNode }) {
  return <p className={styles.explanation}>{children}</p>;
}
