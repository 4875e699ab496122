import { memo } from 'react';
import { classNames } from '../../components/class-names.ts';
import { Choice, type ChoicePlace } from '../../components/long-list.tsx';
import { Tooltip } from '../../components/tooltip.tsx';
import styles from './queue-row.module.css';
import { formatApproxWait } from './wait-estimate.ts';

export interface QueueRowProps extends ChoicePlace {
  readonly singer: string;
  readonly title: string;
  readonly status: string;
  readonly isNext: boolean;
  /** What is being done about a song that can't be played yet; null: it can. */
  readonly preparing: string | null;
  readonly failed: boolean;
  /** In words; null when nobody can say. */
  readonly wait: string | null;
  /** A dragged turn would land above this one. */
  readonly isDropTarget: boolean;
}

const ABOUT_WAITS =
  'Approximate wait assumes four minutes per queued song, the configured gap, uninterrupted playback, and playable files. Actual wait can change.';

/** One turn of the rotation. */
export const QueueRow = memo(function QueueRow(props: QueueRowProps) {
  const { singer, title, status, isNext, preparing, failed, wait, isDropTarget, ...place } = props;
  const look = classNames(
    styles.turn,
    place.index === 0 && styles.first,
    preparing !== null && styles.pending,
    isDropTarget && styles.dropTarget,
  );
  return (
    <Choice {...place} className={look} draggable>
      <span className={styles.number}>{String(place.index + 1).padStart(2, '0')}</span>
      <span className={styles.line}>
        <strong dir="auto" title={singer}>
          {singer}
        </strong>
        {wait && (
          <Tooltip text={ABOUT_WAITS}>
            <span
              role="note"
              tabIndex={place.current ? 0 : -1}
              aria-label={`Approximate wait ${wait}`}
              className={styles.wait}
            >
              {wait}
            </span>
          </Tooltip>
        )}
      </span>
      <span className={styles.line}>
        <span className={styles.title} dir="auto" title={title}>
          {title}
        </span>
        <span className={classNames(styles.status, isNext && styles.next)}>{status}</span>
      </span>
      {preparing && <span className={classNames(styles.preparing, failed && styles.failed)}>{preparing}</span>}
    </Choice>
  );
});

export const waitText = (seconds: number | null): string | null =>
  seconds === null ? null : formatApproxWait(seconds);
