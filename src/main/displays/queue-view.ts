/*
 * Decides when the singer display shows the queue and builds the queue's view for either display.
 * Both go through the same projection of the show and differ in the settings that choose its
 * content.
 */
import { isOnItsWay } from '../../bridges/preparation.ts';
import type { QueueView } from '../../bridges/queue-view.ts';
import { createSingerQueueProjection } from '../../domain/show/singer-queue.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

/** Between two songs the singers see the whole queue. */
export function queueOnSingerDisplay({ settings, state }: Running, { underWay }: Uses<'underWay'>): boolean {
  // A missing start time counts as 0, so the queue appears only when a next start is set.
  return (
    settings.showQueueBetweenSongs &&
    !state.playback &&
    !underWay.has('playbackTransition') &&
    (state.nextStartAtMs ?? 0) > 0
  );
}

/** "venue": on the queue display. "intermission": on the singer display between two songs. */
export function createQueueView(
  running: Running,
  services: Uses<'preparation'>,
  surface: 'venue' | 'intermission',
): () => QueueView {
  // Made once for each view and used again at each call, so the two displays don't share one.
  const projectSingerQueue = createSingerQueueProjection();
  return () => {
    const { state, settings } = running;
    const { coming, missingSongs } = services.preparation;
    const isComing = (versionId: string) => isOnItsWay(coming[versionId]);
    const isVenue = surface === 'venue';
    // Points need the general setting as well as the display's own: with `pointsEnabled` off,
    // `showQueueDisplayPoints` has no effect.
    const options = {
      content: isVenue ? settings.queueDisplayContent : 'rotation',
      showPoints:
        settings.pointsEnabled && (isVenue ? settings.showQueueDisplayPoints : settings.showIntermissionPoints),
      showSongsSung: isVenue ? settings.showQueueDisplaySongsSung : settings.showIntermissionSongsSung,
    } as const;
    return {
      ...projectSingerQueue(state, settings, Date.now(), options, isComing, missingSongs),
      ...options,
      largeText: isVenue && settings.queueDisplayLargeText,
      autoCycle: settings.queueDisplayAutoCycle,
      resetKey: running.showResetKey,
    };
  };
}
