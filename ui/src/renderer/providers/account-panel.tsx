import type { ReactNode } from 'react';
import type { ProviderAccountStatus } from '../../../../src/bridges/karaoke-providers.ts';
import { classNames } from '../../components/class-names.ts';
import { Icon } from '../../components/icon.tsx';
import { Dot, Problem, Spinner } from '../../components/signs.tsx';
import styles from './account-panel.module.css';

export interface AccountPanelProps {
  readonly name: string;
  readonly explanation: string;
  readonly status: ProviderAccountStatus;
  /** What the status is called. */
  readonly condition: string;
  /** The host has to do something before its songs play. */
  readonly isWanting: boolean;
  readonly buttons: ReactNode;
  /** Beneath the buttons; null: nothing. */
  readonly note: string | null;
  /** What an action came to; empty: there is nothing to say. */
  readonly problem: string;
  /** Its songs. */
  readonly children: ReactNode;
}

/** The host's subscription at a service, and what he can do with it. */
export function AccountPanel(props: AccountPanelProps) {
  const { name, explanation, status, condition, isWanting, buttons, note, problem, children } = props;
  return (
    <section className={styles.account} aria-label={name}>
      <h3>{name}</h3>
      <p className={styles.note}>{explanation}</p>
      <p className={classNames(styles.condition, isWanting && styles.wanting)} role="status">
        {isWanting ? <Icon name="warning" /> : <Sign state={status.state} />}
        <span>
          <strong>{condition}</strong>
          {status.message !== null && ` · ${status.message}`}
        </span>
      </p>
      <div className={styles.buttons}>{buttons}</div>
      {note !== null && <p className={styles.note}>{note}</p>}
      <Problem>{problem}</Problem>
      {children}
    </section>
  );
}

function Sign({ state }: Pick<ProviderAccountStatus, 'state'>) {
  return state === 'connecting' ? <Spinner /> : <Dot state={state === 'connected' ? 'live' : 'idle'} />;
}

/** Beside each other where there is room. What stands below stays under the pointer. */
export function Accounts({ children }: { readonly children: ReactNode }) {
  return <div className={styles.accounts}>{children}</div>;
}
