import { useCallback, useEffect, useState } from 'react';
import { validProviderQuery } from '../../../../../src/domain/settings/provider-query.ts';

/** Typing costs one question for each rest of the hand. */
const REST_MS = 300;

export interface SearchState<Answer> {
  readonly phase: 'idle' | 'waiting' | 'searching' | 'complete';
  /** Null until the search is complete, and when it failed. */
  readonly answer: Answer | null;
}

export interface Search<Answer> extends SearchState<Answer> {
  /** Asks anew, also for the same. */
  restart(): void;
}

export interface SearchInput<Answer> {
  readonly query: string;
  readonly enabled: boolean;
  /** Stands for all else that the answer depends on: when it is another one, the search begins anew. */
  readonly scope: unknown;
  /** A single letter is enough where little else can be meant. */
  readonly mayBeLetter?: boolean;
  /** The same function at each drawing. */
  readonly ask: (query: string) => Promise<Answer>;
}

const IDLE = { phase: 'idle', answer: null } as const;
const WAITING = { phase: 'waiting', answer: null } as const;

/** Asks a catalog for what the host looks for. An answer counts only for the query and scope that it was asked for. */
export function useSearch<Answer>(input: SearchInput<Answer>): Search<Answer> {
  const { query, enabled, scope, mayBeLetter, ask } = input;
  const wanted = enabled ? searchableText(query, mayBeLetter) : null;
  const [attempt, setAttempt] = useState(0);
  const [told, setTold] = useState<SearchState<Answer> & { readonly of: readonly unknown[] }>({ ...IDLE, of: [] });
  useEffect(() => {
    if (wanted === null) return;
    let isCurrent = true;
    const of = [wanted, scope, ask, attempt];
    const tell = (state: SearchState<Answer>) => isCurrent && setTold({ ...state, of });
    tell(WAITING);
    const timer = setTimeout(() => {
      tell({ phase: 'searching', answer: null });
      ask(wanted).then(
        (answer) => tell({ phase: 'complete', answer }),
        () => tell({ phase: 'complete', answer: null }),
      );
    }, REST_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [wanted, scope, ask, attempt]);

  const isTold = [wanted, scope, ask, attempt].every((part, index) => part === told.of[index]);
  const { phase, answer } = wanted === null ? IDLE : isTold ? told : WAITING;
  return { phase, answer, restart: useCallback(() => setAttempt((last) => last + 1), []) };
}

/** Null: no catalog is asked for it. */
export function searchableText(query: string, mayBeLetter = false): string | null {
  const text = query.trim();
  // A letter is as long as it must be once it stands twice.
  return validProviderQuery(mayBeLetter && text.length === 1 ? text + text : text) ? text : null;
}
