/*
 * Draws a button next to its tip, while `layers` holds which popup is open. The handlers only ask
 * `layers` to show or hide; the outcome comes back as `layers.active` and sets the ARIA state of
 * the button. Leaving button or tip starts a delayed hide, and entering the tip cancels it.
 */
import { type ReactNode, useRef } from 'react';
import styles from './info-tip.module.css';
import type { PopoverLayers } from './popover-layers.ts';

export interface InfoTipProps {
  /**
   * Also the DOM id of the tip, by which `layers` finds the popup, so it must be unique on the
   * page.
   */
  readonly id: string;
  readonly symbol?: string;
  readonly label: string;
  readonly content: ReactNode;
  readonly layers: PopoverLayers;
}

/** Shows its tip while the pointer or the keyboard is on it; a click keeps it open. */
export function InfoTip({ id, symbol = 'i', label, content, layers }: InfoTipProps) {
  const button = useRef<HTMLButtonElement>(null);
  // Null also while another popup is open: leaving this button then schedules nothing.
  const active = layers.active?.id === id ? layers.active : null;
  const show = (pinned: boolean) => {
    if (button.current) layers.show({ id, anchor: button.current, kind: 'info', pinned });
  };
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.button}
        aria-label={label}
        aria-expanded={active !== null}
        aria-describedby={active ? id : undefined}
        onPointerEnter={(event) => {
          // A touch doesn't hover: its click opens the tip, pinned.
          if (event.pointerType === 'touch') return;
          // Showing it again would replace a pinned layer with an unpinned one.
          if (active) layers.cancelHide();
          else show(false);
        }}
        onPointerLeave={() => active && layers.scheduleHide(id)}
        onFocus={(event) => !active && event.target.matches(':focus-visible') && show(false)}
        onBlur={() => active && !active.pinned && layers.scheduleHide(id)}
        onClick={() => (active?.pinned ? layers.hide() : show(true))}
      >
        {symbol}
      </button>
      <div
        id={id}
        role="tooltip"
        popover="manual"
        className={styles.tip}
        onPointerEnter={layers.cancelHide}
        onPointerLeave={() => layers.scheduleHide(id)}
      >
        {content}
      </div>
    </>
  );
}
