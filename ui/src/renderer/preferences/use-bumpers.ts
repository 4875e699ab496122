import { useEffect, useState } from 'react';
import type { BumperBridge, BumperInfo } from '../../../../src/bridges/bumpers.ts';
import { failureText } from '../host/action-runner.ts';

export interface Bumpers {
  /** Null: not known yet. */
  readonly info: BumperInfo | null;
  /** Why it isn't known; empty: it will be soon. */
  readonly failure: string;
  /** What an action answered. */
  take(info: BumperInfo): void;
}

export function useBumpers({ getBumpers, onBumperState }: BumperBridge): Bumpers {
  const [info, setInfo] = useState<BumperInfo | null>(null);
  const [failure, setFailure] = useState('');
  useEffect(() => {
    // A push is newer than the reply to a question that was asked before it.
    let isReplyWanted = true;
    const end = onBumperState((pushed) => {
      isReplyWanted = false;
      setInfo(pushed);
    });
    getBumpers().then(
      (reply) => isReplyWanted && setInfo(reply),
      (error) => isReplyWanted && setFailure(failureText(error)),
    );
    return () => {
      isReplyWanted = false;
      end();
    };
  }, [getBumpers, onBumperState]);
  return { info, failure, take: setInfo };
}
