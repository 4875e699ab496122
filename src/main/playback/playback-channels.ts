/*
 * Connects the bridges for track adjustments, vocal mix and playback to the services that do the
 * work. Most calls go straight through, while some playback calls first test at run time what they
 * were given, as the declared types prove nothing about a value from outside. Refusals come back
 * as ordinary answers, not as exceptions.
 */
import type { Answers } from '../../bridges/members.ts';
import type { playback } from '../../bridges/playback.ts';
import type { trackAdjustments as adjustments } from '../../bridges/track-adjustments.ts';
import type { vocalMix as mix } from '../../bridges/vocal-mix.ts';
import { isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';

export function trackAdjustmentsAnswers({ trackAdjustments }: Uses<'trackAdjustments'>): Answers<typeof adjustments> {
  return {
    getTrackAdjustments: trackAdjustments.snapshot,
    applyTrackAdjustment: trackAdjustments.apply,
    saveTrackAdjustment: trackAdjustments.save,
    checkTrackAdjustment: trackAdjustments.check,
  };
}

export function vocalMixAnswers({ vocalMix }: Uses<'vocalMix'>): Answers<typeof mix> {
  // The arrows call `set` on the service itself, so its `this` holds, and read `status` anew with
  // each call.
  return { vocalMix: { status: () => vocalMix.status, set: (command) => vocalMix.set(command) } };
}

export function playbackAnswers({
  transportActions,
  playbackTimeline,
  showAutomation,
}: Uses<'playbackTimeline' | 'showAutomation' | 'transportActions'>): Answers<typeof playback> {
  return {
    async playPause(meansPlay) {
      // Anything but a boolean becomes null, which says nothing about whether Play or Pause was
      // meant.
      const answer = await transportActions.playPause(() => true, typeof meansPlay === 'boolean' ? meansPlay : null);
      // A refused Pause ends here: it must not lead to a song starting after the pause.
      if (answer.ok || meansPlay === false) return answer;
      // Pressed elsewhere in the pause, Play starts nothing.
      if (answer.passesAtMs !== undefined) showAutomation.startAfterPause();
      return answer;
    },
    playSongNow: (song) =>
      shortString(song) || isRecord(song)
        ? transportActions.playSongNow(song)
        : refused('The song is unavailable under the current show policy.'),
    restartTrack: transportActions.restart,
    getTimeline: playbackTimeline.snapshot,
    // A function and not a stored value: the answer is read when it is asked for.
    getAdvance: () => showAutomation.advances,
    getHangingSong: () => playbackTimeline.hanging,
    seek: (input) => {
      if (!isRecord(input)) return refused('Invalid playback position.');
      const { generation, position } = input;
      // Fields of a wrong type are replaced by values of the right type, and `seek` decides about
      // them. NaN equals no number and fails each comparison.
      return playbackTimeline.seek({
        generation: typeof generation === 'string' ? generation : '',
        position: typeof position === 'number' ? position : Number.NaN,
      });
    },
  };
}
