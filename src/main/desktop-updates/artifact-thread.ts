import { ReadyThread } from '../../machine/ready-thread.ts';
import type { ArtifactAnswer, ArtifactTask } from './artifact-worker.ts';
import { DesktopUpdateError, throwIfCancelled } from './desktop-update-error.ts';

const IDLE_MS = 10_000;

const thread = new ReadyThread<ArtifactTask, ArtifactAnswer>(new URL('./artifact-worker.ts', import.meta.url), IDLE_MS);

/**
 * Downloads or checks a file of up to 2 GB in a thread, so that the main loop stays free for what plays. Who cancels hears
 * so when nothing writes to the file any more. False: the file isn't what it should be.
 */
export async function runArtifactTask(task: ArtifactTask, signal: AbortSignal): Promise<boolean> {
  const answer = await thread.ask(task, signal).catch((error: unknown) => {
    throwIfCancelled(signal);
    throw error;
  });
  if (typeof answer === 'boolean') return answer;
  throw new DesktopUpdateError(answer.failure, answer.reason);
}
