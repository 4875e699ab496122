import type { ReactNode, SubmitEvent } from 'react';
import { TextField } from '../../components/field.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { searchableText } from '../library/online/use-search.ts';
import styles from './sources-view.module.css';

interface CatalogQuestionProps {
  readonly label: string;
  /** What a screen reader says in its place. */
  readonly name?: string;
  readonly text: string;
  readonly onType: (text: string) => void;
  /** Nothing can be asked now. */
  readonly locked: boolean;
  readonly onSubmit: (event: SubmitEvent) => void;
  /** What stands on the button. */
  readonly children: ReactNode;
}

/** Asks a catalog at the host's word, not while he types. */
export function CatalogQuestion({ label, name, text, onType, locked, onSubmit, children }: CatalogQuestionProps) {
  const cannotAsk = locked || searchableText(text) === null;
  return (
    <form
      className={styles.ask}
      onSubmit={(event) => {
        if (cannotAsk) event.preventDefault();
        else onSubmit(event);
      }}
    >
      <TextField
        type="search"
        label={label}
        aria-label={name}
        maxLength={200}
        value={text}
        onChange={(event) => onType(event.target.value)}
      />
      <SteadyButton type="submit" disabled={cannotAsk}>
        {children}
      </SteadyButton>
    </form>
  );
}
