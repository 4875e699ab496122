import { Button, type ButtonProps } from './button.tsx';
import { classNames } from './class-names.ts';
import styles from './steady-button.module.css';
import { Tooltip } from './tooltip.tsx';

export interface SteadyButtonProps extends ButtonProps {
  /** Why there is nothing to press for now, said in its tip; null: there is. */
  readonly reason?: string | null;
  /** What its tip says otherwise. */
  readonly tip?: string;
}

/**
 * A button that keeps the focus while it can't be pressed. One that is really disabled loses it, so a host
 * who works by keyboard would start anew after each action.
 */
export function SteadyButton(props: SteadyButtonProps) {
  const { disabled = false, reason = null, tip = '', className, onClick, ...rest } = props;
  const isOff = disabled || reason !== null;
  return (
    <Tooltip text={reason ?? tip}>
      <Button
        className={classNames(styles.steady, className)}
        aria-disabled={isOff || undefined}
        onClick={(event) => {
          if (isOff) event.preventDefault();
          else onClick?.(event);
        }}
        {...rest}
      />
    </Tooltip>
  );
}
