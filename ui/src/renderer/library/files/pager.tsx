import { SteadyButton } from '../../../components/steady-button.tsx';
import styles from './pager.module.css';

export interface PagerProps {
  /** Which page it is. */
  readonly text: string;
  /** Null on the first page. */
  readonly onPrevious: (() => void) | null;
  /** Null on the last page. */
  readonly onNext: (() => void) | null;
  /** What the buttons say after "Previous" and "Next". */
  readonly unit?: string;
}

export function Pager({ text, onPrevious, onNext, unit = '' }: PagerProps) {
  return (
    <div className={styles.pager}>
      <SteadyButton disabled={!onPrevious} onClick={() => onPrevious?.()}>
        {`Previous${unit}`}
      </SteadyButton>
      <span>{text}</span>
      <SteadyButton disabled={!onNext} onClick={() => onNext?.()}>
        {`Next${unit}`}
      </SteadyButton>
    </div>
  );
}
