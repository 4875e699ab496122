/*
 * Renders a save button and its two-item popup menu, which reports through onSave whether a value
 * is kept for the track as a whole or for one singer on it. The component holds no open state:
 * layers.active says which popover is open, and opening or closing goes through layers.show and
 * layers.hide. A click or an arrow key on the button opens the menu, keyDown moves the focus
 * within it, and choose closes it and passes the scope on.
 */
import type { KeyboardEvent } from 'react';
import type { AdjustmentKind } from '../../../../src/shared/track-adjustments.ts';
import { MenuItem } from '../../components/menu.tsx';
import type { PopoverLayers } from '../../components/popover-layers.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import styles from './key-tempo.module.css';

export interface SaveMenuProps {
  readonly id: string;
  readonly kind: AdjustmentKind;
  readonly canSave: boolean;
  /** Null: it can't be saved for one singer. */
  readonly singer: string | null;
  readonly layers: PopoverLayers;
  readonly onSave: (scope: 'track' | 'singer') => void;
}

/** For whom the value is kept. */
export function SaveMenu({ id, kind, canSave, singer, layers, onSave }: SaveMenuProps) {
  const label = `Save ${kind} defaults`;
  const isOpen = layers.active?.id === id;
  const open = (anchor: HTMLElement, last: boolean) => layers.show({ id, anchor, kind: 'menu', last });
  const choose = (scope: 'track' | 'singer') => {
    // Closing comes first, so the menu is told to close whatever the caller's save then does.
    layers.hide(true);
    onSave(scope);
  };
  const keyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Tab') return layers.hide(true);
    // Disabled items are left out, so the arrows skip the singer's item while no singer is
    // assigned.
    const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
    const at = items.findIndex((item) => item.matches(':focus'));
    // With two enabled items, Down on the second gives 2 % 2 = 0, the first; Up on the first gives
    // -1, which at() reads as the last. With no enabled item the remainder is NaN, at() finds
    // nothing and no focus moves.
    const places: Readonly<Record<string, number>> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 };
    const place = places[event.key];
    if (place === undefined) return;
    event.preventDefault();
    items.at(place % items.length)?.focus();
  };
  return (
    <>
      <SteadyButton
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        disabled={!canSave}
        className={styles.save}
        onClick={({ currentTarget }) => (isOpen ? layers.hide() : open(currentTarget, false))}
        onKeyDown={(event) => {
          // Up passes last as true and Down as false; any other key keeps its usual effect on the
          // button.
          if (!canSave || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return;
          event.preventDefault();
          open(event.currentTarget, event.key === 'ArrowUp');
        }}
      />
      <div
        id={id}
        role="menu"
        tabIndex={-1}
        aria-label={label}
        popover="manual"
        className={styles.menu}
        onKeyDown={keyDown}
      >
        <MenuItem disabled={!canSave} onClick={() => choose('track')}>
          Save Globally<small>All singers for this track</small>
        </MenuItem>
        <MenuItem disabled={!canSave || singer === null} onClick={() => choose('singer')}>
          Save for User<small>{singer === null ? 'Assign a singer first' : `${singer} for this track`}</small>
        </MenuItem>
      </div>
    </>
  );
}
