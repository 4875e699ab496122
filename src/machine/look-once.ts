/**
 * Whoever asks for a file while somebody else still waits for it gets the same answer: on a drive that hangs each look would
 * keep a thread.
 */
export function lookOnce<Found>(look: (path: string) => Promise<Found>): (path: string) => Promise<Found> {
  const underWay = new Map<string, Promise<Found>>();
  return (path) => {
    const found = underWay.get(path) ?? look(path).finally(() => underWay.delete(path));
    underWay.set(path, found);
    return found;
  };
}
