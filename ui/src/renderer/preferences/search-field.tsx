/*
 * A search box whose text is held by the caller: typing and clearing both go through onChange.
 */
import { Icon } from '../../components/icon.tsx';
import styles from './search-field.module.css';

interface SearchFieldProps {
  readonly label: string;
  readonly value: string;
  readonly autoFocus: boolean;
  readonly onChange: (text: string) => void;
}

/** Escape first clears it, and only then is the dialog's. */
export function SearchField({ label, value, onChange, ...rest }: SearchFieldProps) {
  return (
    <div className={styles.search}>
      <Icon name="search" />
      <input
        className={styles.field}
        type="search"
        aria-label={label}
        placeholder={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        {...rest}
        onKeyDown={(event) => {
          // While an input method composes text, Enter and Escape belong to it.
          if (event.nativeEvent.isComposing) return;
          const clears = event.key === 'Escape' && value !== '';
          if (clears) onChange('');
          // Enter never reaches the form around it, whereas Escape in an empty field keeps its
          // usual effect.
          if (clears || event.key === 'Enter') event.preventDefault();
        }}
      />
    </div>
  );
}
