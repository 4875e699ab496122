import type { HostActionResult } from '../../bridges/show.ts';
import { failureAnswer, refused } from '../show/failure-answer.ts';
import type { UnderWay } from '../under-way.ts';

export type TransportAction = 'playPause' | 'playNow' | 'restart';

export const CANCELLED = refused('Playback was cancelled.');

/** Lets one action of the host's transport controls run at a time. */
export interface HostTransport {
  /** Gives a check that holds until the next `cancel`. To be taken when the host wishes, before any wait. */
  capture(): () => boolean;
  cancel(): void;
  /** The same action asked for again while it runs gets the same answer. */
  run(
    action: TransportAction,
    operation: (isCurrent: () => boolean) => Promise<HostActionResult>,
  ): Promise<HostActionResult>;
}

/** `cancelled` hears of every `cancel`. */
export function createHostTransport(
  underWay: UnderWay,
  cancelled: () => void,
  reportFault: (error: unknown) => void,
): HostTransport {
  let revision = 0;
  let pending: { readonly action: TransportAction; readonly answer: Promise<HostActionResult> } | null = null;

  const capture = () => {
    const captured = revision;
    return () => revision === captured;
  };

  return {
    capture,
    cancel() {
      revision += 1;
      cancelled();
    },
    async run(action, operation) {
      if (pending) {
        return pending.action === action ? pending.answer : refused('Wait for the current playback action to finish.');
      }
      const isCurrent = capture();
      const end = underWay.begin('transportAction');
      const answer = Promise.resolve()
        .then(() => (isCurrent() ? operation(isCurrent) : CANCELLED))
        .catch((error: unknown) => failureAnswer(error, 'Playback action failed.', reportFault))
        .finally(() => {
          pending = null;
          end();
        });
      pending = { action, answer };
      return answer;
    },
  };
}
