/*
 * Draws a select for the host's rating with a remark beneath it. It holds no state: the vote, the
 * right to vote and the effect of a choice come from the rating object.
 */
import { SelectField } from '../../../components/field.tsx';
import styles from './text-area.module.css';
import type { HostRating } from './use-host-rating.ts';

const STARS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10];

interface HostRatingFieldProps {
  readonly rating: HostRating;
  readonly disabled: boolean;
}

export function HostRatingField({ rating, disabled }: HostRatingFieldProps) {
  // A select deals in strings: no vote appears as the empty value and is handed back as null,
  // while "7" becomes the number 7.
  const { vote, canVote, remark, choose } = rating;
  return (
    <div className={styles.field}>
      <SelectField
        label="Your host rating"
        value={vote ?? ''}
        disabled={disabled || !canVote}
        onChange={({ target: { value } }) => choose(value === '' ? null : Number(value))}
      >
        <option value="">Not rated</option>
        {STARS.map((stars) => (
          <option key={stars} value={stars}>
            {`${'★'.repeat(stars)} ${stars}`}
          </option>
        ))}
      </SelectField>
      <span className={styles.help} role="status">
        {remark}
      </span>
    </div>
  );
}
