import { playback } from '../../bridges/playback.ts';
import { trackAdjustments as adjustments } from '../../bridges/track-adjustments.ts';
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
    trackAdjustments,
  }: Uses<'playbackTimeline' | 'trackAdjustments' | 'transportActions'>,
): void {
  channels.serve(playback.playPause, () => transportActions.playPause(() => true));
  channels.serve(playback.playSongNow, (versionId) =>
    shortString(versionId)
      ? transportActions.playSongNow(versionId)
      : refused('The song is unavailable under the current show policy.'),
  );
  channels.serve(playback.restartTrack, transportActions.restart);
  channels.serve(playback.getTimeline, playbackTimeline.snapshot);
  channels.serve(adjustments.getTrackAdjustments, trackAdjustments.snapshot);
  channels.serve(adjustments.applyTrackAdjustment, trackAdjustments.apply);
  channels.serve(adjustments.saveTrackAdjustment, trackAdjustments.save);
  channels.serve(adjustments.checkTrackAdjustment, trackAdjustments.check);
  channels.serve(playback.seek, (input) => {
    if (!isRecord(input)) return refused('Invalid playback position.');
    const { generation, position } = input;
    return playbackTimeline.seek({
      generation: typeof generation === 'string' ? generation : '',
      position: typeof position === 'number' ? position : Number.NaN,
    });
  });
}
