/** Breaks the operation off, and fails, when it takes longer. */
export async function withRequestTimeout<T>(operation: (signal: AbortSignal) => Promise<T>, ms: number): Promise<T> {
  const controller = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      // Comes before the abort, so that the caller gets this error and not the one of the aborted
      // operation.
      fail(new Error('There was no answer in time.'));
      controller.abort();
    }, ms);
  });
  try {
    return await Promise.race([operation(controller.signal), tooLate]);
  } finally {
    // Otherwise the timer would still abort after the operation has ended.
    clearTimeout(timer);
  }
}
