const PAUSE_MS = 1_000;

/** Does it at once, but never twice within a second: all that is wished for meanwhile is done together, at its end. */
export function onceASecond(work: () => void): () => void {
  let isResting = false;
  let isDue = false;
  const run = () => {
    isResting = true;
    isDue = false;
    setTimeout(() => {
      isResting = false;
      if (isDue) run();
    }, PAUSE_MS).unref();
    work();
  };
  return () => {
    if (isResting) isDue = true;
    else run();
  };
}
