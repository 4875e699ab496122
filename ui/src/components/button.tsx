import type { ComponentProps } from 'react';
import styles from './button.module.css';
import { classNames } from './class-names.ts';
import { Icon, type IconName } from './icon.tsx';
import { Spinner } from './signs.tsx';
import { Tooltip } from './tooltip.tsx';

export interface ButtonProps extends ComponentProps<'button'> {
  /** One primary button a region or dialog: the main action. */
  readonly tone?: 'plain' | 'primary' | 'danger' | 'quiet' | 'link';
}

export function Button({ tone = 'plain', className, ...rest }: ButtonProps) {
  return <button type="button" className={classNames(styles.button, styles[tone], className)} {...rest} />;
}

export interface IconButtonProps extends ComponentProps<'button'> {
  readonly icon: IconName;
  /** What a screen reader says. */
  readonly label: string;
  /** What the tip says; the label when it isn't given. */
  readonly tip?: string;
  /** What it stands for takes its time: a spinner takes the place of the icon, and it can't be pressed. */
  readonly busy?: boolean;
}

export function IconButton({ icon, label, tip = label, busy = false, className, onClick, ...rest }: IconButtonProps) {
  return (
    <Tooltip text={tip}>
      <button
        type="button"
        className={classNames(styles.button, styles.bare, className)}
        aria-label={label}
        aria-busy={busy || undefined}
        // It keeps the focus: the next key would be meant for the show otherwise.
        aria-disabled={busy || undefined}
        onClick={busy ? undefined : onClick}
        {...rest}
      >
        {busy ? <Spinner /> : <Icon name={icon} />}
      </button>
    </Tooltip>
  );
}
