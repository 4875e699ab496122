import { playback } from '../../bridges/playback.ts';
import { trackAdjustments as adjustments } from '../../bridges/track-adjustments.ts';
import { vocalMix as mix } from '../../bridges/vocal-mix.ts';
import { isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import type { WindowChannels } from '../window-channels.ts';

export function servePlayback(
  channels: WindowChannels,
  {
    transportActions,
    playbackTimeline,
    showAutomation,
    trackAdjustments,
    vocalMix,
  }: Uses<'playbackTimeline' | 'showAutomation' | 'trackAdjustments' | 'transportActions' | 'vocalMix'>,
): void {
  channels.answer('host', adjustments, {
    getTrackAdjustments: trackAdjustments.snapshot,
    applyTrackAdjustment: trackAdjustments.apply,
    saveTrackAdjustment: trackAdjustments.save,
    checkTrackAdjustment: trackAdjustments.check,
  });
  channels.answer('host', mix, {
    vocalMix: { status: () => vocalMix.status, set: (command) => vocalMix.set(command) },
  });
  channels.answer('host', playback, {
    playPause: () => transportActions.playPause(() => true),
    playSongNow: (song) =>
      shortString(song) || isRecord(song)
        ? transportActions.playSongNow(song)
        : refused('The song is unavailable under the current show policy.'),
    restartTrack: transportActions.restart,
    getTimeline: playbackTimeline.snapshot,
    getAdvance: () => showAutomation.advances,
    seek: (input) => {
      if (!isRecord(input)) return refused('Invalid playback position.');
      const { generation, position } = input;
      return playbackTimeline.seek({
        generation: typeof generation === 'string' ? generation : '',
        position: typeof position === 'number' ? position : Number.NaN,
      });
    },
  });
}
