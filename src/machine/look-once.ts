/** A drive that hangs may have gone since then, with another one at its place. */
const LONGEST_SHARED_MS = 60_000;

/**
 * Whoever asks for a file while somebody else still waits for it gets the same answer: on a drive that hangs each look would
 * keep a thread.
 */
export function lookOnce<Found>(look: (path: string) => Promise<Found>): (path: string) => Promise<Found> {
  const underWay = new Map<string, { readonly found: Promise<Found>; readonly since: number }>();
  return (path) => {
    const now = performance.now();
    const known = underWay.get(path);
    if (known && now < known.since + LONGEST_SHARED_MS) return known.found;
    const found = look(path).finally(() => {
      if (underWay.get(path)?.found === found) underWay.delete(path);
    });
    underWay.set(path, { found, since: now });
    return found;
  };
}
