import { useEffect, useState } from 'react';

export interface Answer<Value> {
  /** Null until it has come. */
  readonly current: Value | null;
  /** The one before it until then, so that buttons can stay. */
  readonly last: Value | null;
  readonly failed: boolean;
}

/** Asks whenever the question or the number is another one. What was asked before no longer counts. */
export function useAnswer<Value>(ask: () => Promise<Value>, refreshes: number): Answer<Value> {
  const [answer, setAnswer] = useState<Answer<Value>>({ current: null, last: null, failed: false });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another number asks again.
  useEffect(() => {
    let isWanted = true;
    setAnswer(({ last }) => ({ current: null, last, failed: false }));
    ask().then(
      (value) => isWanted && setAnswer({ current: value, last: value, failed: false }),
      () => isWanted && setAnswer(({ last }) => ({ current: null, last, failed: true })),
    );
    return () => {
      isWanted = false;
    };
  }, [ask, refreshes]);
  return answer;
}
