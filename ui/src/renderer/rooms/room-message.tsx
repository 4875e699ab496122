import { Note, Problem, Spinner } from '../../components/signs.tsx';
import type { Action } from '../host/use-action.ts';
import styles from './room-message.module.css';

interface RoomMessageProps {
  readonly action: Action;
  /** What takes its time right now; empty: nothing. */
  readonly doing: string;
}

/** Below the buttons of a room, on a line that is kept while there is nothing to say. */
export function RoomMessage({ action: { message, hasFailed }, doing }: RoomMessageProps) {
  return (
    <div className={styles.message}>
      <Note role="status">
        {doing && <Spinner />}
        {doing || (hasFailed ? '' : message)}
      </Note>
      <Problem>{hasFailed && !doing ? message : ''}</Problem>
    </div>
  );
}
