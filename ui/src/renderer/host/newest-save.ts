export interface NewestSave<Value> {
  save(value: Value): Promise<void>;
  /** Only of the newest value: what an older one came to is of no interest any more. */
  failed(error: unknown): void;
  /** Nothing is being saved any more. */
  ended(): void;
}

/**
 * For what changes faster than it can be saved or drawn, like a slider: one at a time, and after it the newest value. Those
 * in between are left out.
 */
export function createNewestSave<Value extends object | number>({
  save,
  failed,
  ended,
}: NewestSave<Value>): (value: Value) => Promise<void> {
  let newest: Value | null = null;
  let running = false;
  return async (value) => {
    newest = value;
    if (running) return;
    running = true;
    while (newest !== null) {
      const sent: Value = newest;
      newest = null;
      try {
        await save(sent);
      } catch (error) {
        if (newest === null) failed(error);
      }
    }
    running = false;
    ended();
  };
}
