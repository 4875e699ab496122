import { useRef, useState } from 'react';
import { failureText } from '../host/action-runner.ts';

export interface RoomAction {
  readonly busy: boolean;
  /** What came of the last one; empty: there is nothing to say. */
  readonly message: string;
  readonly hasFailed: boolean;
  /** Ignored while another one runs. */
  run(action: () => Promise<void>, successText: string): Promise<void>;
  /** Ends what runs, and takes its place: what comes of that no longer counts. */
  end(action: () => Promise<void>): Promise<void>;
}

const NOTHING = { message: '', hasFailed: false };

/** What the host does with a room: one thing after the other, also under a hasty hand. */
export function useRoomAction(): RoomAction {
  const running = useRef<{ readonly isEnd: boolean } | null>(null);
  const [busy, setBusy] = useState(false);
  const [{ message, hasFailed }, setOutcome] = useState(NOTHING);

  const perform = async (action: () => Promise<void>, successText: string, isEnd: boolean) => {
    const mine = { isEnd };
    running.current = mine;
    setBusy(true);
    setOutcome(NOTHING);
    const outcome = await action().then(
      () => ({ message: successText, hasFailed: false }),
      (error: unknown) => ({ message: failureText(error), hasFailed: true }),
    );
    if (running.current !== mine) return;
    running.current = null;
    setOutcome(outcome);
    setBusy(false);
  };
  return {
    busy,
    message,
    hasFailed,
    async run(action, successText) {
      if (running.current === null) await perform(action, successText, false);
    },
    async end(action) {
      if (!running.current?.isEnd) await perform(action, '', true);
    },
  };
}
