import type { HostBridge } from '../../../src/bridges/host-bridge.ts';
import type { HostActionResult } from '../../../src/bridges/show.ts';

/** Where the song that plays is. */
export interface TimelineSnapshot {
  readonly generation: string | null;
  /** Seconds. */
  readonly position: number;
  readonly duration: number;
  readonly seekable: boolean;
  readonly seeking: boolean;
}

/**
 * What comes to `qmr` with a later capability, as far as this page uses it. While a member is absent, so is everything
 * that needs it. Once its channel stands in `src/bridges`, its line here goes.
 */
interface LaterMembers {
  playPause(): Promise<HostActionResult>;
  restartTrack(): Promise<HostActionResult>;
  getTimeline(): Promise<TimelineSnapshot>;
  onTimeline(callback: (timeline: TimelineSnapshot) => void): () => void;
  getLocalControlStatus(): Promise<unknown>;
  seek(input: { readonly generation: string; readonly position: number }): Promise<HostActionResult>;
}

export type PageBridge = HostBridge & Partial<LaterMembers>;
