import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';

/** The day on which a file was made, as YYYY-MM-DD in UTC. Null: the file system doesn't tell, or it is no file. */
export function dayAdded(status: BigIntStats): string | null {
  return status.isFile() && status.birthtimeMs > 0n ? utcDay(new Date(Number(status.birthtimeMs))) : null;
}

export async function dayAddedAt(path: string): Promise<string | null> {
  try {
    return dayAdded(await lstat(path, { bigint: true }));
  } catch {
    return null;
  }
}

export function utcDay(date: Date): string {
  return date.toISOString().slice(0, 10);
}
