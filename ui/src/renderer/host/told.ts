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
