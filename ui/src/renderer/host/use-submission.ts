import { useState } from 'react';
import { failureText } from './action-runner.ts';

export interface Submission {
  readonly submitting: boolean;
  /** Why the last try failed; empty: it didn't. */
  readonly problem: string;
  /** The operation closes the dialog once it has worked. */
  submit(operation: () => Promise<void>): Promise<void>;
}

/** A dialog that waits for the end of what it was opened for, and stays open when that fails. */
export function useSubmission(): Submission {
  const [submitting, setSubmitting] = useState(false);
  const [problem, setProblem] = useState('');
  return {
    submitting,
    problem,
    async submit(operation) {
      setProblem('');
      setSubmitting(true);
      try {
        await operation();
      } catch (error) {
        setProblem(failureText(error));
        setSubmitting(false);
      }
    },
  };
}
