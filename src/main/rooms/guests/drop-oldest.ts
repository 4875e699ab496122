/** Keeps the latest entries of a map that is filled from outside. */
export function dropOldest(entries: Map<unknown, unknown>, most: number): void {
  for (const key of entries.keys()) {
    if (entries.size <= most) return;
    entries.delete(key);
  }
}
