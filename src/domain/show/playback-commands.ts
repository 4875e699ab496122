/*
 * Moves a show's playback through start, pause, resume, stop, completion and skipping. Starting
 * runs through `startable`, which refuses, and then `play`, which changes the state; a running
 * song leaves through `interrupt`, back into the queue, or through `finish`, for good. The
 * playback entry and the status of its request change together. A generation id names one playback
 * and is accepted once per show, so late messages about an earlier playback can be told apart.
 * Refusals are thrown before a new state is returned.
 */
import { allowedVersion } from './allowed-versions.ts';
import { NO_MISSING_SONGS, turnObstacle } from './coming-up.ts';
import type { CommandOf } from './commands.ts';
import type { CommandContext } from './context.ts';
import { nonempty } from './field-checks.ts';
import { byId, ids } from './keyed-lists.ts';
import { CommandRefusal } from './refusal.ts';
import { advanceRound, beginFinalTurn } from './rounds.ts';
import { releaseStaged, stagedRequest, withRequest } from './staged-request.ts';
import type { QueueRequest, ShowState } from './state.ts';

/** The whole seconds left before the next song may start. */
export function remainingPauseSeconds(state: ShowState, nowMs: number): number {
  // Rounded up, so that 0 means the pause is really over: with the next start at 30,000 and the
  // time at 25,800, 4.2 seconds are left and 5 are reported.
  return Math.ceil(Math.max(0, (state.nextStartAtMs ?? 0) - nowMs) / 1000);
}

export function start(state: ShowState, { generationId }: CommandOf<'start'>, context: CommandContext): ShowState {
  const request = startable(state, stagedRequest(state), generationId, context);
  // The round is advanced while the request is still staged; the final turn is judged on the state
  // in which it already plays.
  const playing = play(advanceRound(state, request, context), request, generationId);
  return beginFinalTurn(playing, request, context);
}

/** Plays any allowed song at once, without a singer and outside the rounds. */
export function playNow(state: ShowState, command: CommandOf<'playNow'>, context: CommandContext): ShowState {
  const { requestId, versionId, generationId } = command;
  checkAllowed(state, versionId, context);
  // The id must be new even if a waiting request is played below and the id goes unused.
  if (!nonempty(requestId) || byId.has(state.requests, requestId)) {
    throw new CommandRefusal('INVALID', 'Playback request must be new');
  }
  // Looked up before the playback is cleared, as it can't be found afterwards.
  const interrupted = performance(state);
  // `startable` refuses while a track is active or a pause is running, so both are cleared first.
  // The interrupted and the staged song go back to the queue.
  const idle = {
    ...releaseStaged(interrupted ? interrupt(state, interrupted) : state),
    playback: null,
    nextStartAtMs: 0,
  };
  // A waiting request for the same song without a singer is used instead of adding a second one.
  // The interrupted one is accepted again by now and has to be left out, or it would simply start
  // over.
  const waiting = idle.requests.find(
    (request) =>
      request.status === 'accepted' &&
      request.singerId === null &&
      request.versionId === versionId &&
      request.id !== interrupted?.id,
  );
  if (waiting !== undefined) return play(idle, startable(idle, waiting, generationId, context), generationId);

  // Staged only within this call: `play` sets it to playing before the state is returned.
  const added: QueueRequest = {
    id: requestId,
    singerId: null,
    versionId,
    status: 'staged',
    round: idle.currentRound,
    order: idle.nextOrder,
  };
  // Taking order 5 moves nextOrder to 6, so the next request doesn't get the same order.
  const longer = { ...idle, requests: byId.append(idle.requests, [added]), nextOrder: idle.nextOrder + 1 };
  return play(longer, startable(longer, added, generationId, context), generationId);
}

export function pause(state: ShowState): ShowState {
  if (state.playback?.status !== 'playing') throw new CommandRefusal('INVALID_STATE', 'No playing track');
  return { ...state, playback: { ...state.playback, status: 'paused' } };
}

export function resume(state: ShowState, context: CommandContext): ShowState {
  const { playback } = state;
  if (playback?.status !== 'paused') throw new CommandRefusal('INVALID_STATE', 'No paused track');
  // The policy or the blacklist may have changed during the pause. A song forbidden meanwhile
  // can't go on, but it can still be stopped or skipped.
  checkAllowed(state, performance(state)?.versionId ?? '', context);
  return { ...state, playback: { ...playback, status: 'playing' } };
}

/**
 * Needs no generation id: it ends whatever is being sung. Unlike `finish`, it starts no pause
 * interval.
 */
export function stop(state: ShowState): ShowState {
  const request = performance(state);
  if (request === undefined) throw new CommandRefusal('INVALID_STATE', 'No active track');
  return interrupt(state, request);
}

export function complete(
  state: ShowState,
  { generationId }: CommandOf<'complete'>,
  context: CommandContext,
): ShowState {
  // If 'g2' is playing, a late completion of 'g1' is refused and doesn't end the new song.
  return finish(state, performanceOf(state, generationId), 'completed', context);
}

export function skip(state: ShowState, command: CommandOf<'skip'>, context: CommandContext): ShowState {
  // Checked before the confirmation, so an outdated skip is reported as outdated even if it is
  // unconfirmed.
  const request = performanceOf(state, command.generationId);
  if (command.confirmed !== true) throw new CommandRefusal('CONFIRMATION_REQUIRED', 'Skip must be confirmed');
  return finish(state, request, 'skipped', context);
}

/** The request that is being sung, also while it is paused. */
function performance(state: ShowState): QueueRequest | undefined {
  const request = state.playback === null ? undefined : byId.find(state.requests, state.playback.requestId);
  // Playback alone isn't enough: the request it points to must have the status 'playing' too.
  return request?.status === 'playing' ? request : undefined;
}

function performanceOf(state: ShowState, generationId: string): QueueRequest {
  const request = performance(state);
  if (request === undefined || state.playback?.generationId !== generationId) {
    throw new CommandRefusal('STALE_GENERATION', 'Playback generation is no longer active');
  }
  return request;
}

function checkAllowed(state: ShowState, versionId: string, { blacklist }: CommandContext): void {
  if (!allowedVersion(state, byId.find(state.versions, versionId), blacklist)) {
    throw new CommandRefusal('NOT_AVAILABLE', 'Version is not available');
  }
}

/**
 * Returns the request unchanged if it may start now. The order of the checks decides which reason
 * is reported when several apply: a running pause, for example, comes before an absent singer.
 */
function startable(
  state: ShowState,
  request: QueueRequest | undefined,
  generationId: string,
  context: CommandContext,
): QueueRequest {
  if (state.playback !== null) throw new CommandRefusal('INVALID_STATE', 'A track is already active');
  if (request === undefined) throw new CommandRefusal('INVALID_STATE', 'No queued next song');
  const seconds = remainingPauseSeconds(state, context.nowMs);
  if (seconds > 0) {
    throw new CommandRefusal('PAUSE_INTERVAL', `Wait ${seconds} seconds before starting the next song.`);
  }
  const obstacle = turnObstacle(state, context.settings, context.nowMs, NO_MISSING_SONGS, request);
  if (obstacle === 'held' || obstacle === 'away') {
    throw new CommandRefusal('UNAVAILABLE', 'A singer is unavailable; wait until they return or change the queue');
  }
  if (obstacle !== null) throw new CommandRefusal('NOT_AVAILABLE', 'Version is not available');
  // `play` adds each id to this list and nothing here takes one out, not even when the song is
  // stopped.
  if (!nonempty(generationId) || ids.has(state.usedGenerationIds, generationId)) {
    throw new CommandRefusal('INVALID', 'Playback generation must be new');
  }
  return request;
}

/**
 * Expects a request that has passed `startable`; it checks nothing itself.
 */
function play(state: ShowState, request: QueueRequest, generationId: string): ShowState {
  return {
    ...withRequest(state, { ...request, status: 'playing' }),
    stagedRequestId: null,
    playback: { requestId: request.id, generationId, status: 'playing' },
    usedGenerationIds: ids.append(state.usedGenerationIds, [generationId]),
  };
}

/** The song waits in the queue again, so its round isn't over yet. */
function interrupt(state: ShowState, request: QueueRequest): ShowState {
  // A final turn that has begun is taken back only if the song belongs to the current round. In
  // round 2, stopping a song of round 2 clears the flag; stopping one left from round 1 keeps it.
  // A promotion isn't touched, so the song can still go first.
  return {
    ...withRequest(state, { ...request, status: 'accepted' }),
    playback: null,
    finalTurnBegun: state.finalTurnBegun && request.round !== state.currentRound,
  };
}

function finish(
  state: ShowState,
  request: QueueRequest,
  status: 'completed' | 'skipped',
  { settings, nowMs }: CommandContext,
): ShowState {
  // A finished song uses up its own promotion but leaves another request's alone. With 20 seconds
  // set, finishing at 10,000 puts the next start at 30,000; without a setting it is the present
  // time, so there is no wait.
  return {
    ...withRequest(state, { ...request, status }),
    ...(state.promotedRequestId === request.id && { promotedRequestId: null }),
    playback: null,
    nextStartAtMs: nowMs + (settings.pauseIntervalSeconds ?? 0) * 1000,
  };
}
