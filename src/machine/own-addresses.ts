import { networkInterfaces } from 'node:os';

const EVERY_MS = 1_000;

/** All that this computer has at this moment, also those that only itself can reach. */
export function ownAddresses(): ReadonlySet<string> {
  const interfaces = Object.values(networkInterfaces());
  return new Set(interfaces.flatMap((entries) => entries ?? []).map(({ address }) => address));
}

/** Calls back when one has come or gone; the system doesn't tell. Gives what ends it. */
export function watchOwnAddresses(changed: () => void): () => void {
  let known = ownAddresses();
  const timer = setInterval(() => {
    const now = ownAddresses();
    if (now.symmetricDifference(known).size === 0) return;
    known = now;
    changed();
  }, EVERY_MS);
  return () => clearInterval(timer);
}
