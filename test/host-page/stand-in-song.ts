/*
 * Answers the page's playback and track adjustment calls out of two closure variables, the place
 * in the song and the tempo, while the show itself stays with the caller. Each answer reads the
 * state anew, so a change of song shows at the next call. Seeking and tempo changes push the new
 * values to the page, whereas play and pause turn into commands for the given perform.
 */
import type { HostCommand } from '../../src/bridges/host-command.ts';
import { type HostSeekRequest, playback, type TimelineSnapshot } from '../../src/bridges/playback.ts';
import type { HostActionResult } from '../../src/bridges/show.ts';
import {
  EMPTY_TRACK_ADJUSTMENTS,
  type TrackAdjustmentSnapshot,
  trackAdjustments,
} from '../../src/bridges/track-adjustments.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

interface StandInStage {
  state(): ShowState;
  perform(command: HostCommand): HostActionResult;
}

const DURATION = 252;

/** Takes the singer display's part: a song of 4:12 that stands at 1:24 until someone moves it. */
export function answerSong({ answer, push }: AnsweredBridge, { state, perform }: StandInStage): void {
  let place = { generation: state().playback?.generationId ?? null, position: 84 };
  const timeline = (): TimelineSnapshot => {
    const generation = state().playback?.generationId ?? null;
    // A new generation starts at 0. The 84 seconds above therefore hold only for the song that is
    // on stage when the page loads.
    if (generation !== place.generation) place = { generation, position: 0 };
    const isActive = generation !== null;
    return { ...place, duration: isActive ? DURATION : 0, seekable: isActive, seeking: false };
  };
  const seek = ({ generation, position }: HostSeekRequest): HostActionResult => {
    // Calling timeline() also brings place up to date before the comparison, so a request made for
    // the previous song is refused.
    if (generation !== timeline().generation) return { ok: false, error: 'The playing track changed. Try again.' };
    // Stops just short of the end: a seek to 300 lands at 251.95.
    place = { generation, position: Math.min(position, DURATION - 0.05) };
    push(playback.onTimeline, timeline());
    return { ok: true };
  };
  answer(playback.getTimeline, timeline);
  answer(playback.getAdvance, () => false);
  answer(playback.getHangingSong, () => null);
  let tempo = 100;
  const adjustments = (): TrackAdjustmentSnapshot => {
    const generation = state().playback?.generationId ?? null;
    if (generation === null) return EMPTY_TRACK_ADJUSTMENTS;
    const reason = 'Independent key adjustment is unavailable for this playback source.';
    return {
      generation,
      trackTitle: 'The Night Bus Knows My Name',
      artist: 'Velda Quince',
      singer: 'Ottoline Marsh',
      canSaveForSinger: true,
      key: { state: 'unavailable', value: 0, target: null, reason },
      tempo: { state: 'ready', value: tempo, target: null, reason: '' },
    };
  };
  answer(trackAdjustments.getTrackAdjustments, adjustments);
  answer(trackAdjustments.applyTrackAdjustment, ({ value }) => {
    tempo = value;
    push(trackAdjustments.onTrackAdjustments, adjustments());
  });
  answer(trackAdjustments.saveTrackAdjustment, () => {});
  answer(playback.seek, seek);
  answer(playback.restartTrack, () => seek({ generation: place.generation ?? '', position: 0 }));
  answer(playback.playPause, () => {
    // With nothing on stage a song has to be staged before it can start. One that is already
    // staged skips that step, and a refused staging is returned without trying to start.
    const { playback: current, stagedRequestId } = state();
    if (current) return perform({ type: current.status === 'playing' ? 'pause' : 'resume' });
    const staged: HostActionResult = stagedRequestId ? { ok: true } : perform({ type: 'stage' });
    return staged.ok ? perform({ type: 'start' }) : staged;
  });
}
