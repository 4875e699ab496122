/*
 * Decides whether a play command may go ahead at this moment, and puts the reason against it into
 * words for the host. One function hands the command to the show's policy for its kind; the other
 * looks at what stands in the way of sound whatever the song is. Null means no objection. Neither
 * changes anything itself, and an answer holds only for the moment, so `createPlaybackStart` asks
 * again after its waits.
 */
import { remainingPauseSeconds } from '../../domain/show/playback-commands.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { type FailedAction, refused } from '../show/failure-answer.ts';
import type { PlayCommand } from './playback-start.ts';
import { playNowRefusal, resumeRefusal, startRefusal } from './start-policy.ts';

/** Why the show doesn't allow it now. `expectedRequestId`: the staged request that was meant; null: any. */
export function policyRefusal(
  { state, settings }: Running,
  command: PlayCommand,
  expectedRequestId: string | null,
): string | null {
  // No default: each kind of `PlayCommand` returns here, and a new kind needs a case of its own.
  switch (command.type) {
    case 'start':
      return startRefusal(state, settings, expectedRequestId);
    case 'resume':
      return resumeRefusal(state, settings);
    case 'playNow':
      return playNowRefusal(state, settings, command.versionId);
  }
}

/** Why nothing can sound now, whichever song it is. */
export function playableRefusal(
  running: Running,
  services: Uses<'bumperMusic' | 'youtubePlayer'>,
  command: PlayCommand,
): FailedAction | null {
  const { state } = running;
  if (services.youtubePlayer.isOpen) {
    return refused('Close the YouTube player before starting or resuming karaoke.');
  }
  if (services.bumperMusic.starting) {
    return refused('Wait for bumper music to finish starting before starting karaoke.');
  }
  // Only a start has to sit out the pause between songs; a resume or `playNow` counts as 0
  // seconds.
  const pause = command.type === 'start' ? remainingPauseSeconds(state, Date.now()) : 0;
  // `passesAtMs` marks this refusal as one that time alone lifts; `playPause` in the playback
  // answers looks for it.
  if (pause > 0) {
    return { ...refused(`Wait ${pause} seconds before starting the next song.`), passesAtMs: state.nextStartAtMs ?? 0 };
  }
  return running.displayReady ? null : refused('Open the singer display before starting or resuming.');
}
