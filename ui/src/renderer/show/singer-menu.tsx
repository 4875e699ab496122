/*
 * Shows the actions for one singer: rename, send away for some minutes, hold, bring back and
 * remove. Which of them appear depends on whether the singer is on hold or away, and a running
 * command disables them. The written minutes belong to the caller, so each key press goes out
 * through `onAbsence` and comes back as `absence`. An action closes the menu before it starts.
 */
import type { KeyboardEvent } from 'react';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { Menu, MenuItem } from '../../components/menu.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { changeSingerAvailability, putSingerOnHold, removeSinger } from './singer-actions.ts';
import styles from './singer-menu.module.css';

export interface SingerMenuProps {
  readonly singer: Singer;
  readonly isOnHold: boolean;
  /** For a time. */
  readonly isAway: boolean;
  /**
   * Disables the removal and shows the note that says what to do first.
   */
  readonly removeBlocked: boolean;
  /** Minutes, as written. */
  readonly absence: string;
  readonly onAbsence: (written: string) => void;
  readonly onRename: () => void;
  readonly x: number;
  readonly y: number;
  readonly onClose: () => void;
}

const ROOM = { width: 280, height: 260 };

export function SingerMenu(props: SingerMenuProps) {
  const { singer, isOnHold, isAway, removeBlocked, absence, onAbsence, onRename, x, y, onClose } = props;
  const host = useHost();
  const busy = useHostState(isBusy);
  // Only plain digits count: "15" gives 15, while "", "-5" and "1.5" give 0 and so can't be sent.
  const minutes = /^\d+$/.test(absence) ? Number(absence) : 0;
  // The lower limit matters beyond the field's own `min`: 0 minutes would tell
  // `changeSingerAvailability` that the singer is back.
  const canLeave = !busy && minutes >= 1 && minutes <= 60;

  // Makes a click handler that closes the menu first and then acts. What `act` returns isn't
  // awaited, so a question or a command goes on after the menu has closed.
  const choose = (act: () => unknown) => () => {
    onClose();
    act();
  };
  const leave = choose(() => changeSingerAvailability(host, singer.id, minutes));
  const keyDownInField = (event: KeyboardEvent) => {
    // On to the next item, in place of closing the menu.
    if (event.key === 'Tab') event.stopPropagation();
    // Does the same as "Mark unavailable". With minutes out of range nothing happens and the menu
    // stays open.
    if (event.key === 'Enter' && canLeave) leave();
  };
  return (
    <Menu label={`${singer.name} actions`} x={x} y={y} room={ROOM} onClose={onClose}>
      <MenuItem disabled={busy} onClick={choose(onRename)}>
        Rename Singer…
      </MenuItem>
      {!isOnHold && (
        <>
          <label className={styles.absence}>
            Unavailable for
            <input
              type="number"
              min={1}
              max={60}
              step={1}
              aria-label={`${singer.name} unavailable minutes`}
              value={absence}
              disabled={busy}
              onChange={(event) => onAbsence(event.target.value)}
              onKeyDown={keyDownInField}
            />
            min
          </label>
          <MenuItem disabled={!canLeave} onClick={leave}>
            Mark unavailable
          </MenuItem>
          <MenuItem disabled={busy} onClick={choose(() => putSingerOnHold(host, singer.id))}>
            Hold until returned
          </MenuItem>
        </>
      )}
      {(isOnHold || isAway) && (
        <MenuItem disabled={busy} onClick={choose(() => changeSingerAvailability(host, singer.id, 0))}>
          Return now
        </MenuItem>
      )}
      <hr />
      {removeBlocked && <p className={styles.note}>Remove or reassign this singer’s queued songs first.</p>}
      <MenuItem disabled={busy || removeBlocked} onClick={choose(() => removeSinger(host, singer))}>
        Remove from show…
      </MenuItem>
    </Menu>
  );
}
