import type { ComponentProps, ReactNode } from 'react';
import { classNames } from './class-names.ts';
import styles from './signs.module.css';

export interface BadgeProps {
  /** "count" asks for a look, "new" is good news, "bad" says what is wrong. */
  readonly tone?: 'plain' | 'count' | 'new' | 'bad';
  readonly children: ReactNode;
}

export function Badge({ tone = 'plain', children }: BadgeProps) {
  return <span className={classNames(styles.badge, styles[tone])}>{children}</span>;
}

/** Stands beside the words that say the same. */
export function Dot({ state }: { readonly state: 'idle' | 'live' | 'paused' }) {
  return <span className={classNames(styles.dot, styles[state])} aria-hidden="true" />;
}

export function Spinner() {
  return <span className={styles.spinner} aria-hidden="true" />;
}

/** What a list says in place of its rows. */
export function EmptyNote({ tone = 'empty', children }: EmptyNoteProps) {
  return (
    <p className={classNames(styles.note, styles[tone])} role={tone === 'failed' ? 'alert' : undefined}>
      {tone === 'loading' && <Spinner />}
      {children}
    </p>
  );
}

export interface EmptyNoteProps {
  readonly tone?: 'empty' | 'loading' | 'failed';
  readonly children: ReactNode;
}

/** Says more about what stands beside it. */
export function Note(props: ComponentProps<'p'>) {
  return <p className={styles.remark} {...props} />;
}

/** What went wrong, beside its cause; nothing is drawn while there is nothing to say. */
export function Problem({ children }: { readonly children: string }) {
  return (
    children && (
      <p className={styles.problem} role="alert">
        {children}
      </p>
    )
  );
}
