import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { threadEnvironment } from '../../machine/run-in-thread.ts';
import type { ArtifactAnswer, ArtifactTask } from './artifact-worker.ts';
import { DesktopUpdateError, throwIfCancelled } from './desktop-update-error.ts';

/**
 * Downloads or checks a file of up to 2 GB in a thread of its own, so that the main loop stays free for what plays. It
 * has ended when this settles, also when it was cancelled. False: the file isn't what it should be.
 */
export async function runArtifactTask(task: ArtifactTask, signal: AbortSignal): Promise<boolean> {
  throwIfCancelled(signal);
  const thread = new Worker(new URL('./artifact-worker.ts', import.meta.url), {
    workerData: task,
    env: threadEnvironment(),
  });
  try {
    const [answer]: ArtifactAnswer[] = await once(thread, 'message', { signal });
    if (answer === undefined) throw new Error('The thread ended without an answer.');
    if (typeof answer === 'boolean') return answer;
    throw new DesktopUpdateError(answer.failure, answer.reason);
  } catch (error) {
    throwIfCancelled(signal);
    throw error;
  } finally {
    await thread.terminate();
  }
}
