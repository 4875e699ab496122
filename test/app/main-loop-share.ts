import { readFileSync } from 'node:fs';

/** So much of its time, in percent, the main thread of the process is at work until `work` is done. */
export async function mainLoopShare(processId: number, work: Promise<unknown>): Promise<number> {
  const [before, start] = [usedMs(processId), performance.now()];
  await work;
  return ((usedMs(processId) - before) / (performance.now() - start)) * 100;
}

function usedMs(processId: number): number {
  return Number(readFileSync(`/proc/${processId}/task/${processId}/schedstat`, 'utf8').split(' ')[0]) / 1e6;
}
