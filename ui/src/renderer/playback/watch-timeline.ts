import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';

/** Gives where the song is, now and whenever it changes, until the returned function is called. */
export function watchTimeline(
  bridge: HostBridge,
  take: (timeline: TimelineSnapshot) => void,
  unavailable: () => void,
): () => void {
  // The first answer may come too late to count.
  let answerCounts = true;
  const unsubscribe = bridge.onTimeline((timeline) => {
    answerCounts = false;
    take(timeline);
  });
  bridge.getTimeline().then(
    (timeline) => answerCounts && take(timeline),
    () => answerCounts && unavailable(),
  );
  return () => {
    answerCounts = false;
    unsubscribe();
  };
}
