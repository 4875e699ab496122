import type { ComponentProps } from 'react';
import { classNames } from './class-names.ts';
import styles from './summary.module.css';

/** The line of a `<details>` that opens it, with a mark that says whether it is open. */
export function Summary({ className, ...rest }: ComponentProps<'summary'>) {
  return <summary className={classNames(styles.summary, className)} {...rest} />;
}
