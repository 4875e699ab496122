import { useEffect, useState } from 'react';

/*
 * To add a panel: a component in the folder of its capability, which stands in a view (`shell/views.tsx`) or in the
 * preferences (`preferences/preference-sections.ts`). It follows a service with `useTold`, and does with `useAction` what
 * the host asks of it. One that he can hide in the Window menu is also named in `HOST_PANELS`, and stands in
 * `shell/workspace.tsx`.
 */

/** Something that the main process tells of: asked for once, then pushed whenever it changes. */
export interface ToldSource<Value> {
  readonly ask: () => Promise<Value>;
  /** Returns the function that ends it. */
  readonly hear: (take: (value: Value) => void) => () => void;
}

/** Returns the function that ends it. `failed` hears of a question that found no answer; the next push tells anyway. */
export function followTold<Value>(
  { ask, hear }: ToldSource<Value>,
  take: (value: Value) => void,
  failed: (error: unknown) => void,
): () => void {
  // A push is newer than the reply to a question that was asked before it.
  let isReplyWanted = true;
  const end = hear((value) => {
    isReplyWanted = false;
    take(value);
  });
  ask().then(
    (reply) => isReplyWanted && take(reply),
    (error: unknown) => isReplyWanted && failed(error),
  );
  return () => {
    isReplyWanted = false;
    end();
  };
}

export interface Told<Value> {
  /** Null until it is known. */
  readonly value: Value | null;
  /** Why the question found no answer; null: it did, or will. */
  readonly failure: unknown;
  /** What an action has answered is newer, too. */
  take(value: Value): void;
}

/** For panels: `ask` and `hear` are members of the bridge, the same ones at each drawing. */
export function useTold<Value>(ask: ToldSource<Value>['ask'], hear: ToldSource<Value>['hear']): Told<Value> {
  const [value, setValue] = useState<Value | null>(null);
  const [failure, setFailure] = useState<unknown>(null);
  useEffect(() => {
    const take = (told: Value) => {
      setValue(() => told);
      setFailure(null);
    };
    return followTold({ ask, hear }, take, setFailure);
  }, [ask, hear]);
  return { value, failure, take: setValue };
}
