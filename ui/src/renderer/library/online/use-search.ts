import { useCallback, useEffect, useState } from 'react';
import { validProviderQuery } from '../../../../../src/domain/settings/provider-query.ts';

const REST_MS = 300;

export interface Search<Answer> {
  readonly phase: 'idle' | 'waiting' | 'searching' | 'complete';
  /**
   * Null until the search is complete, and when it failed. While the same is asked anew, what was answered before stays:
   * rows must not go and come back.
   */
  readonly answer: Answer | null;
  /** Asks anew, also for the same. */
  restart(): void;
}

export interface SearchInput<Answer> {
  readonly query: string;
  readonly enabled: boolean;
  /** Nothing is asked meanwhile. The answer stays, and afterwards the same is asked anew. */
  readonly paused?: boolean;
  /** Stands for all else that the answer depends on: when it is another one, the same is asked anew. */
  readonly scope: unknown;
  /** A single letter is enough where little else can be meant. */
  readonly mayBeLetter?: boolean;
  /** Typing costs one question for each rest of the hand, which is so long. */
  readonly restMs?: number;
  /** The same function at each drawing. */
  readonly ask: (query: string) => Promise<Answer>;
  /** Ends the question that was asked last, when its answer no longer counts. The same function at each drawing. */
  readonly cancel?: () => Promise<void>;
}

interface Told<Answer> {
  readonly phase: 'waiting' | 'searching' | 'complete';
  readonly answer: Answer | null;
  readonly of: readonly unknown[];
}

const NOTHING = { phase: 'waiting', answer: null, of: [] } as const;

/** Asks a catalog for what the host looks for. An answer counts only for the query that it was asked for. */
export function useSearch<Answer>(input: SearchInput<Answer>): Search<Answer> {
  const { query, enabled, paused = false, scope, mayBeLetter, restMs = REST_MS, ask, cancel } = input;
  const wanted = enabled ? searchableText(query, mayBeLetter) : null;
  const [attempt, setAttempt] = useState(0);
  const [told, setTold] = useState<Told<Answer>>(NOTHING);
  useEffect(() => {
    if (wanted === null || paused) return;
    let isCurrent = true;
    const of = [wanted, ask, scope, attempt];
    const take = (answer: Answer | null) => isCurrent && setTold({ phase: 'complete', answer, of });
    const timer = setTimeout(() => {
      setTold((last) => ({ phase: 'searching', answer: answerTo(last, wanted, ask), of }));
      ask(wanted).then(take, () => take(null));
    }, restMs);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
      cancel?.().catch(() => {});
    };
  }, [wanted, paused, scope, ask, attempt, restMs, cancel]);

  const isTold = [wanted, ask, scope, attempt].every((part, index) => part === told.of[index]);
  return {
    phase: wanted === null ? 'idle' : isTold ? told.phase : 'waiting',
    answer: answerTo(told, wanted, ask),
    restart: useCallback(() => setAttempt((last) => last + 1), []),
  };
}

const answerTo = <Answer>({ answer, of }: Told<Answer>, wanted: unknown, ask: unknown): Answer | null =>
  of[0] === wanted && of[1] === ask ? answer : null;

/** Null: no catalog is asked for it. */
export function searchableText(query: string, mayBeLetter = false): string | null {
  const text = query.trim();
  // A letter is as long as it must be once it stands twice.
  return validProviderQuery(mayBeLetter && text.length === 1 ? text + text : text) ? text : null;
}
