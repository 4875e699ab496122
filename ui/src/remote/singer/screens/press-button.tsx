import type { ComponentProps } from 'react';
import { classNames } from '../../../components/class-names.ts';

export interface PressButtonProps extends ComponentProps<'button'> {
  /** Not now. It keeps the focus, which a disabled button would lose. */
  readonly blocked?: boolean;
}

export function PressButton({ blocked = false, className, onClick, ...rest }: PressButtonProps) {
  return (
    <button
      type="button"
      className={classNames('button', className)}
      aria-disabled={blocked || undefined}
      onClick={(event) => {
        if (blocked) event.preventDefault();
        else onClick?.(event);
      }}
      {...rest}
    />
  );
}
