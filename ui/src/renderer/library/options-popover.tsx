/*
 * Renders a button and a panel that the browser itself opens and closes as a native popover. The
 * button names the panel through popoverTarget, and a parent can open it through the handle. Both
 * ways lead through the same events: the panel is placed by the button before it opens, then the
 * open state is copied into React, reported to onToggle, and the focus moves to the first enabled
 * input or button inside.
 */
import { type ReactNode, type Ref, useId, useImperativeHandle, useRef, useState } from 'react';
import { positionPopover } from '../../components/place-popover.ts';
import { Tooltip } from '../../components/tooltip.tsx';
import styles from './options-popover.module.css';

export interface OptionsPopoverHandle {
  open(): void;
}

export interface OptionsPopoverProps {
  readonly label: string;
  readonly tip: string;
  /** What the button shows. */
  readonly trigger: ReactNode;
  readonly className?: string | undefined;
  readonly onToggle?: (isOpen: boolean) => void;
  readonly ref?: Ref<OptionsPopoverHandle>;
  readonly children: ReactNode;
}

/** A button with choices that stay open until the host goes elsewhere or presses Escape. */
export function OptionsPopover({ label, tip, trigger, className, onToggle, ref, children }: OptionsPopoverProps) {
  const id = useId();
  // Follows the toggle event and doesn't drive the panel; its one use is to blank the tooltip
  // while the choices are open.
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const panel = useRef<HTMLFieldSetElement>(null);
  // Opening by script names no invoker, so the button is passed as the source, as if it had been
  // pressed.
  useImperativeHandle(ref, () => ({
    open: () => panel.current?.showPopover({ source: button.current ?? undefined }),
  }));
  return (
    <>
      <Tooltip text={isOpen ? '' : tip}>
        <button ref={button} type="button" aria-label={label} className={className} popoverTarget={id}>
          {trigger}
        </button>
      </Tooltip>
      <fieldset
        ref={panel}
        id={id}
        popover="auto"
        aria-label={label}
        className={styles.panel}
        onBeforeToggle={({ newState, currentTarget }) => {
          // The event also comes before closing, when there is nothing to place.
          if (newState !== 'open' || !button.current) return;
          positionPopover(button.current, currentTarget, { width: 222, align: 'end', preferAbove: false });
        }}
        onToggle={({ newState, currentTarget }) => {
          setOpen(newState === 'open');
          onToggle?.(newState === 'open');
          if (newState === 'open') currentTarget.querySelector<HTMLElement>(':is(input, button):enabled')?.focus();
        }}
        onBlur={({ currentTarget, relatedTarget: next }) => {
          // It would lie over what Tab leads to.
          if (next && next !== button.current && !currentTarget.contains(next)) currentTarget.hidePopover();
        }}
      >
        {children}
      </fieldset>
    </>
  );
}
