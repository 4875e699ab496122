import type { HostSeekRequest, TimelineSnapshot } from '../../bridges/playback.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import { Refusal } from '../../shared/refusal.ts';
import { refused } from '../show/failure-answer.ts';

/** The player hangs when it is sent to its very end. */
const SHORTEST_REST_SECONDS = 0.05;
const OTHER_SONG = refused('The playing track changed. Try again.');
const NO_SONG: TimelineSnapshot = { generation: null, position: 0, duration: 0, seekable: false, seeking: false };

export interface SongTimelinePorts {
  /** Gives the position at which the player arrived. */
  seekMedia(generation: string, position: number): Promise<number>;
  /** Keeps where the song goes on after a restart; throws when another song plays now. */
  checkpoint(generation: string, position: number): void;
  publish(): void;
  reportFault(error: unknown): void;
}

/** Follows the player through one song after the other. */
export interface SongTimeline {
  /** `startOf`: where a song begins that it doesn't know yet. */
  follow(generation: string | null, startOf: () => number): void;
  snapshot(): TimelineSnapshot;
  /** What the player tells of itself. False: it doesn't count. */
  report(event: Readonly<Record<string, unknown>>): boolean;
  /** One at a time; the player's reports don't count meanwhile. */
  seek(request: HostSeekRequest): Promise<HostActionResult>;
  /** Resolves when no seek is under way. */
  waitForSeek(): Promise<void>;
}

export function createSongTimeline({ seekMedia, checkpoint, publish, reportFault }: SongTimelinePorts): SongTimeline {
  let value = NO_SONG;
  let revision = 0;
  let completion = Promise.resolve();

  const notify = () => {
    try {
      publish();
    } catch (error) {
      reportFault(error);
    }
  };

  const seekTo = async (generation: string, position: number): Promise<HostActionResult> => {
    const started = ++revision;
    value = { ...value, seeking: true };
    notify();
    try {
      const actual = await seekMedia(generation, position);
      if (revision !== started) return OTHER_SONG;
      if (!isPosition(actual) || actual > value.duration) throw new Error(`The player arrived at ${actual}.`);
      checkpoint(generation, actual);
      value = { ...value, position: actual };
      return { ok: true };
    } catch (error) {
      if (revision !== started) return OTHER_SONG;
      if (!(error instanceof Refusal)) reportFault(error);
      return refused('Could not seek this track. Check the player and try again.');
    } finally {
      if (revision === started) {
        value = { ...value, seeking: false };
        notify();
      }
    }
  };

  return {
    follow(generation, startOf) {
      if (generation === value.generation) return;
      revision += 1;
      value = { ...NO_SONG, generation, position: startOf() };
    },
    snapshot: () => value,
    report({ generation, position, duration, seekable }) {
      if (generation !== value.generation || value.seeking) return false;
      if (!isPosition(position) || !isPosition(duration) || duration === 0 || typeof seekable !== 'boolean')
        return false;
      value = { ...value, position: Math.min(position, duration), duration, seekable };
      return true;
    },
    async seek(request) {
      const { generation, duration, seekable, seeking } = value;
      if (generation === null || request.generation !== generation) return OTHER_SONG;
      if (!isPosition(request.position) || request.position > duration) {
        return refused('Choose a position within this track.');
      }
      if (!seekable || seeking) return refused('Wait until the track is ready to seek.');
      const answer = seekTo(generation, Math.min(request.position, Math.max(0, duration - SHORTEST_REST_SECONDS)));
      completion = answer.then(() => {});
      return answer;
    },
    waitForSeek: () => completion,
  };
}

function isPosition(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}
