import type { BigIntStats } from 'node:fs';

/** The day on which a file was made, as YYYY-MM-DD in UTC. Null: the file system doesn't tell, or it is no file. */
export function dayAdded(status: BigIntStats): string | null {
  return status.isFile() && status.birthtimeMs > 0n ? utcDay(new Date(Number(status.birthtimeMs))) : null;
}

export function utcDay(date: Date): string {
  return date.toISOString().slice(0, 10);
}
