/*
 * Draws a message box whose tone picks its class, its icon and how the message is announced: an
 * error as an `alert`, at once, every other tone as a `status`, which waits its turn.
 */
import type { ReactNode } from 'react';
import { classNames } from './class-names.ts';
import { Icon, type IconName } from './icon.tsx';
import styles from './notice.module.css';

export type NoticeTone = 'info' | 'success' | 'warning' | 'error';

/**
 * Warning and error share an icon; the class and the role of the message tell them apart.
 */
const ICONS: Readonly<Record<NoticeTone, IconName>> = {
  info: 'info',
  success: 'check',
  warning: 'warning',
  error: 'warning',
};

export interface HostNoticeProps {
  readonly tone?: NoticeTone;
  readonly title?: string;
  readonly message?: ReactNode;
  /**
   * Without it there is no dismiss button. The notice keeps no state, so the host has to stop
   * drawing it.
   */
  readonly onDismiss?: () => void;
  readonly children?: ReactNode;
}

export function HostNotice({ tone = 'info', title, message, onDismiss, children }: HostNoticeProps) {
  return (
    <section className={classNames(styles.notice, styles[tone])} aria-label={title}>
      {onDismiss && (
        <button
          type="button"
          className={styles.dismiss}
          aria-label={title ? `Dismiss ${title}` : 'Dismiss message'}
          onClick={onDismiss}
        >
          <Icon name="close" />
        </button>
      )}
      <Icon name={ICONS[tone]} />
      {title && <strong>{title}</strong>}
      {message && <p role={tone === 'error' ? 'alert' : 'status'}>{message}</p>}
      {children}
    </section>
  );
}
