import { NO_MISSING_SONGS, turnObstacle } from '../../../../src/domain/show/coming-up.ts';
import { remainingPauseSeconds } from '../../../../src/domain/show/playback-commands.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import { derived } from '../../components/live-record.ts';
import { type HostState, isBusy } from '../host/host-state.ts';
import { isSongAllowed, orderedQueue, stagedRequest } from '../show/queue.ts';

/** Also while it is paused. Looked for once in each new list: to note where all requests are would take longer. */
export const playingRequest = derived(
  ({ show }: HostState) => [show?.playback ? show.requests : null, show?.playback?.requestId],
  (requests, playingId): QueueRequest | null => requests?.find(({ id }) => id === playingId) ?? null,
);

export const isSounding = ({ show }: Pick<HostState, 'show'>): boolean => show?.playback?.status === 'playing';

/** The room is silent, or will be in a moment: nothing comes of the song's file. */
export const isHanging = (state: HostState): boolean =>
  isSounding(state) && state.show?.playback?.generationId === state.hangingSong;

/** Pause and Stop: they work whatever else the window waits for. */
export const silencesRoom = (state: Pick<HostState, 'show'>, action: string): boolean =>
  action === 'stop' || (action === 'playPause' && isSounding(state));

/** What is next may not be played under the policy that counts now. */
export const isStagedBlocked = (state: HostState): boolean => {
  const staged = stagedRequest(state);
  return staged !== null && !isSongAllowed(state, staged.versionId);
};

export const pauseSecondsLeft = ({ show, now }: HostState): number => (show ? remainingPauseSeconds(show, now) : 0);

/** Someone who waits could sing now. */
const isAnyoneReady = derived(
  (state: HostState) => [state.show, state.settings, state.now, orderedQueue(state)],
  (show, settings, now, queue) =>
    show !== null &&
    queue.some(
      (request) =>
        request.status === 'accepted' && turnObstacle(show, settings, now, NO_MISSING_SONGS, request) === null,
    ),
);

export const canPlay = (state: HostState): boolean => {
  if (state.playPauseRunning || (isBusy(state) && !isSounding(state))) return false;
  if (playingRequest(state)) return true;
  return (
    !isStagedBlocked(state) && pauseSecondsLeft(state) === 0 && (stagedRequest(state) !== null || isAnyoneReady(state))
  );
};

export const canSeek = (state: HostState): boolean =>
  playingRequest(state) !== null && state.timeline?.seekable === true && !state.timeline.seeking;
