import { useRef, useState } from 'react';
import { failureText } from './action-runner.ts';

/** What a panel does at the host's word: one thing after the other, also under a hasty hand. */
export interface Action {
  readonly busy: boolean;
  /** What came of the last one; empty: there is nothing to say. */
  readonly message: string;
  readonly hasFailed: boolean;
  /**
   * Ignored while another one runs. `successText` may be empty; `failedText` takes the place of the failure's own. True:
   * it worked.
   */
  run(work: () => Promise<unknown>, successText: string, failedText?: string): Promise<boolean>;
  /** Ends what runs, and takes its place: what comes of that no longer counts. */
  end(work: () => Promise<unknown>): Promise<void>;
  /** What it said last is no longer true. */
  forget(): void;
}

const NOTHING = { message: '', hasFailed: false };

export function useAction(): Action {
  const running = useRef<{ readonly isEnd: boolean } | null>(null);
  const [busy, setBusy] = useState(false);
  const [{ message, hasFailed }, setOutcome] = useState(NOTHING);

  const perform = async (work: () => Promise<unknown>, successText: string, failedText: string, isEnd: boolean) => {
    const mine = { isEnd };
    running.current = mine;
    setBusy(true);
    setOutcome(NOTHING);
    const outcome = await work().then(
      () => ({ message: successText, hasFailed: false }),
      (error: unknown) => ({ message: failedText || failureText(error), hasFailed: true }),
    );
    if (running.current !== mine) return false;
    running.current = null;
    setOutcome(outcome);
    setBusy(false);
    return !outcome.hasFailed;
  };
  return {
    busy,
    message,
    hasFailed,
    run: async (work, successText, failedText = '') =>
      running.current === null && (await perform(work, successText, failedText, false)),
    async end(work) {
      if (!running.current?.isEnd) await perform(work, '', '', true);
    },
    forget: () => setOutcome(NOTHING),
  };
}
