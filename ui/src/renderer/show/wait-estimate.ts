import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';

/** How long a song of the queue is taken to be. */
const SONG_SECONDS = 240;

export interface StartTimesInput {
  /** Of the performance on stage; null: nobody sings. */
  readonly generation: string | null;
  readonly playing: boolean;
  readonly autoAdvance: boolean;
  readonly timeline: TimelineSnapshot | null;
  /** Percent; null while it isn't known. */
  readonly tempo: number | null;
  readonly intervalSeconds: number;
  /** In the order in which they will be sung. */
  readonly items: readonly { readonly id: string; readonly ready: boolean }[];
}

/** Seconds until each request starts, by its id; null where nobody can say. */
export function estimateStartTimes(input: StartTimesInput): ReadonlyMap<string, number | null> {
  let wait = secondsUntilNext(input);
  const waits = new Map<string, number | null>();
  for (const { id, ready } of input.items) {
    if (!ready) wait = null;
    waits.set(id, wait);
    if (wait !== null) wait += SONG_SECONDS + input.intervalSeconds;
  }
  return waits;
}

function secondsUntilNext({ generation, playing, autoAdvance, timeline, tempo, intervalSeconds }: StartTimesInput) {
  if (!playing || !autoAdvance || generation === null || timeline?.generation !== generation || timeline.seeking) {
    return null;
  }
  const { position, duration } = timeline;
  const isPlace = Number.isFinite(duration) && duration > 0 && position >= 0 && position <= duration;
  const isPace = tempo !== null && Number.isFinite(tempo) && tempo > 0;
  if (!isPlace || !isPace || !Number.isFinite(intervalSeconds) || intervalSeconds < 0) return null;
  return ((duration - position) * 100) / tempo + intervalSeconds;
}

export function formatApproxWait(seconds: number): string {
  return `~${Math.max(1, Math.ceil(seconds / 60))} min`;
}
