/** Of this thread: what the computer does besides doesn't count. Linux may count it in steps of 4 ms. */
function usedMs(): number {
  const { user, system } = process.threadCpuUsage();
  return (user + system) / 1000;
}

export function processorTime(work: () => void): number {
  const start = usedMs();
  work();
  return usedMs() - start;
}

/** How long the work keeps the main loop from everything else at most. */
export async function longestStretch(work: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = usedMs();
  const look = () => {
    const now = usedMs();
    longest = Math.max(longest, now - last);
    last = now;
    next = setImmediate(look);
  };
  let next = setImmediate(look);
  await work();
  clearImmediate(next);
  return Math.max(longest, usedMs() - last);
}
