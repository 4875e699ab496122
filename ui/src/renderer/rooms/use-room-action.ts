import { useRef, useState } from 'react';
import { failureText } from '../shell/action-runner.ts';

export interface RoomAction {
  readonly busy: boolean;
  /** What came of the last one; empty: there is nothing to say. */
  readonly message: string;
  readonly hasFailed: boolean;
  /** Ignored while another one runs. */
  run(action: () => Promise<void>, successText: string): Promise<void>;
}

/** What the host does with a room: one thing after the other, also under a hasty hand. */
export function useRoomAction(): RoomAction {
  const isRunning = useRef(false);
  const [busy, setBusy] = useState(false);
  const [{ message, hasFailed }, setEnd] = useState({ message: '', hasFailed: false });
  return {
    busy,
    message,
    hasFailed,
    async run(action, successText) {
      if (isRunning.current) return;
      isRunning.current = true;
      setBusy(true);
      setEnd({ message: '', hasFailed: false });
      try {
        await action();
        setEnd({ message: successText, hasFailed: false });
      } catch (error) {
        setEnd({ message: failureText(error), hasFailed: true });
      }
      isRunning.current = false;
      setBusy(false);
    },
  };
}
