import type { HostActionResult } from '../../bridges/show.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { Services } from '../services.ts';

/** What the show does by itself: stage the next request, start it, play bumper music between songs. */
export interface ShowAutomation {
  /** Hears of every show that becomes current, so that an automatic start never acts on an older one. */
  observe(): void;
  /** The show with the next request staged, or the same show. */
  stageNext(state: ShowState, settings: Settings, now: number): ShowState;
  suspendStaging(): void;
  allowStaging(): void;
  /** A song ended by itself or was skipped: bumper music and the next song may follow. */
  songEnded(generationId: string): void;
  /** Something changed that the automatic advance may have waited for. */
  changed(): void;
  cancelBumper(): void;
  cancelAdvance(): void;
  /** The automatic advance starts nothing until it is released. */
  holdAdvance(): void;
  releaseAdvance(): void;
  /** For good. */
  shutdown(): void;
}

/** From here on the host decides: nothing starts by itself until another song has ended. */
export function stopAutomation({ showAutomation, bumperMusic }: Readonly<Services>): void {
  showAutomation.cancelAdvance();
  showAutomation.cancelBumper();
  bumperMusic.skipLaunch();
}

/** For Play, pressed by the host: the show starts nothing beside it, and goes on by itself when Play was refused. */
export async function insteadOfAutomation(
  { showAutomation, bumperMusic }: Readonly<Services>,
  play: () => Promise<HostActionResult>,
): Promise<HostActionResult> {
  showAutomation.holdAdvance();
  showAutomation.cancelBumper();
  bumperMusic.skipLaunch();
  const answer = await play();
  if (!answer.ok) showAutomation.releaseAdvance();
  return answer;
}

export const absentShowAutomation: ShowAutomation = {
  observe() {},
  stageNext: (state) => state,
  suspendStaging() {},
  allowStaging() {},
  songEnded() {},
  changed() {},
  cancelBumper() {},
  cancelAdvance() {},
  holdAdvance() {},
  releaseAdvance() {},
  shutdown() {},
};
