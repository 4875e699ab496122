import type { ReactNode } from 'react';
import styles from './pager.module.css';
import { SteadyButton } from './steady-button.tsx';

export interface PagerProps {
  /** What is turned, on both buttons. */
  readonly label: string;
  /** From 0. */
  readonly page: number;
  readonly pageCount: number;
  readonly onChange: (page: number) => void;
  /** Where the reader is. */
  readonly children: ReactNode;
}

/** Nothing while there is only one page. */
export function Pager({ label, page, pageCount, onChange, children }: PagerProps) {
  if (pageCount <= 1) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields.
    <div role="group" className={styles.pager} aria-label={`${label} pagination`}>
      <SteadyButton disabled={page === 0} onClick={() => onChange(page - 1)}>
        {`Previous ${label}`}
      </SteadyButton>
      {children}
      <SteadyButton disabled={page >= pageCount - 1} onClick={() => onChange(page + 1)}>
        {`Next ${label}`}
      </SteadyButton>
    </div>
  );
}
