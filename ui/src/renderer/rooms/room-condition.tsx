/*
 * Condenses the room's status and the outcome of the host's last action into one line with a sign.
 * It remembers the last text of each source and compares them during render to learn which changed
 * last. The sign then follows from the room's state and from whether a told outcome was a failure.
 */
import { useState } from 'react';
import type { InternetRoomStatus } from '../../../../src/bridges/internet-room.ts';
import { classNames } from '../../components/class-names.ts';
import { Icon } from '../../components/icon.tsx';
import { Dot, Spinner } from '../../components/signs.tsx';
import type { Action } from '../host/use-action.ts';
import styles from './room-condition.module.css';

interface RoomConditionProps {
  readonly status: InternetRoomStatus | null;
  readonly isUnavailable: boolean;
  readonly action: Action;
}

/** One line says how the room is, or what came of the host's press: whichever is newer. */
export function RoomCondition({ status, isUnavailable, action }: RoomConditionProps) {
  const ownText =
    status?.message ?? (isUnavailable ? 'Internet session status is unavailable.' : 'Loading internet session…');
  const outcome = action.message;
  // Starts with the outcome if there is one already, otherwise with the room's own text.
  const [told, setTold] = useState({ ownText, outcome, tellsOutcome: outcome !== '' });
  // Setting state during render makes React render again before it shows anything. The comparison
  // must stay, or this would loop without end. If both texts change at once the outcome wins; an
  // outcome cleared to '' gives the line back to the room.
  if (told.outcome !== outcome) setTold({ ownText, outcome, tellsOutcome: outcome !== '' });
  else if (told.ownText !== ownText) setTold({ ownText, outcome, tellsOutcome: false });

  // Without a status the line shows a warning if asking has failed, and a spinner until then.
  const state = status?.state ?? (isUnavailable ? 'failed' : 'starting');
  // Of a room that failed, only the room itself says what the host can do.
  const tellsOutcome = told.tellsOutcome && state !== 'failed';
  // A failed action, such as a refused room code, marks the line as failed though the room itself
  // is merely stopped.
  const hasFailed = state === 'failed' || (tellsOutcome && action.hasFailed);
  const isAway = !hasFailed && state === 'reconnecting';
  return (
    <p className={classNames(styles.condition, hasFailed && styles.failed, isAway && styles.away)} role="status">
      <span className={styles.sign}>
        {hasFailed ? (
          <Icon name="warning" />
        ) : state === 'online' || state === 'stopped' ? (
          <Dot state={state === 'online' ? 'live' : 'idle'} />
        ) : (
          <Spinner />
        )}
      </span>
      <span>{tellsOutcome ? outcome : ownText}</span>
    </p>
  );
}
