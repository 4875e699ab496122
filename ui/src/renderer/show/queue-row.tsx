import { memo, useLayoutEffect, useRef } from 'react';
import { classNames } from '../../components/class-names.ts';
import { Choice, type ChoicePlace } from '../../components/long-list.tsx';
import { Tooltip } from '../../components/tooltip.tsx';
import type { SingersOfTurn } from './describe-request.ts';
import styles from './queue-row.module.css';
import { SingerNames } from './singer-names.tsx';
import { formatApproxWait } from './wait-estimate.ts';

export interface QueueRowProps extends ChoicePlace, SingersOfTurn {
  readonly id: string;
  readonly title: string;
  readonly status: string;
  readonly isNext: boolean;
  /** Its singers are named whole, on as many lines as that takes. */
  readonly isWhole: boolean;
  readonly isMissing: boolean;
  /** What is being done about a song that can't be played yet; null: it can. */
  readonly preparing: string | null;
  readonly failed: boolean;
  /** In words; null when nobody can say. */
  readonly wait: string | null;
  readonly isDragged: boolean;
  /** A dragged turn would land above this one. */
  readonly isDropTarget: boolean;
  /** Hears how high a name is that may take several lines. */
  readonly onNameHeight: (id: string, height: number) => void;
}

const ABOUT_WAITS =
  'Approximate wait assumes four minutes per queued song, the configured gap, uninterrupted playback, and playable files. Actual wait can change.';

/** One turn of the rotation. */
export const QueueRow = memo(function QueueRow(props: QueueRowProps) {
  const { id, singer, partner, title, status, isNext, isWhole, isMissing, ...others } = props;
  const { preparing, failed, wait, isDragged, isDropTarget, onNameHeight, ...place } = others;
  const look = classNames(
    styles.turn,
    isWhole && styles.whole,
    isNext && styles.next,
    (preparing !== null || isMissing) && styles.pending,
    isDragged && styles.dragged,
    isDropTarget && styles.dropTarget,
  );
  const name = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another name may take other lines.
  useLayoutEffect(() => {
    const element = name.current;
    if (!element || !isWhole) return;
    const tell = () => onNameHeight(id, element.offsetHeight);
    tell();
    const observer = new ResizeObserver(tell);
    observer.observe(element);
    return () => observer.disconnect();
  }, [id, singer, partner, isWhole, isNext, onNameHeight]);
  return (
    <Choice {...place} className={look} draggable>
      <span className={styles.number}>{String(place.index + 1).padStart(2, '0')}</span>
      <span className={styles.line}>
        <strong ref={name} title={partner === null ? singer : `${singer} & ${partner}`}>
          <SingerNames singer={singer} partner={partner} />
        </strong>
        <span className={styles.wait}>
          {wait && (
            <Tooltip text={ABOUT_WAITS}>
              <span role="note" tabIndex={place.current ? 0 : -1} aria-label={`Approximate wait ${wait}`}>
                {wait}
              </span>
            </Tooltip>
          )}
        </span>
      </span>
      <span className={styles.line}>
        <span className={styles.title} dir="auto" title={title}>
          {title}
        </span>
        <span className={classNames(styles.status, isMissing && styles.missing)}>{status}</span>
      </span>
      {preparing && (
        <span className={classNames(styles.preparing, failed && styles.failed)} title={preparing}>
          {preparing}
        </span>
      )}
    </Choice>
  );
});

export const waitText = (seconds: number | null): string | null =>
  seconds === null ? null : formatApproxWait(seconds);
