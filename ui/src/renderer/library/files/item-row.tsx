import type { ReactNode } from 'react';
import styles from './item-row.module.css';

export interface ItemRowProps {
  readonly title: string;
  /** Each a list of facts; those that are empty are left out. */
  readonly lines: readonly (readonly string[])[];
  /** What can be done with it. */
  readonly children: ReactNode;
}

export function ItemRow({ title, lines, children }: ItemRowProps) {
  return (
    <li className={styles.row}>
      <div className={styles.text}>
        <strong dir="auto">{title}</strong>
        {lines.map((facts) => {
          const line = facts.filter(Boolean).join(' · ');
          return <p key={line}>{line}</p>;
        })}
      </div>
      {children}
    </li>
  );
}
