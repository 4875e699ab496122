import { type HostSeekRequest, playback, type TimelineSnapshot } from '../../bridges/playback.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import type { ActiveSong } from './active-song.ts';
import { createDisplaySeeks } from './display-seeks.ts';
import { createSongTimeline } from './song-timeline.ts';

/** Where the current song stands. */
export interface PlaybackTimeline {
  snapshot(): TimelineSnapshot;
  /** The song that plays while nothing comes of its file. */
  readonly hanging: string | null;
  seek(request: HostSeekRequest): Promise<HostActionResult>;
  /** Tells the host window. */
  publish(): void;
  /** What the singer display's page reports of its player. */
  playerMoved(event: Readonly<Record<string, unknown>>): void;
  playerSought(event: Readonly<Record<string, unknown>>): void;
  /** The singer display's page is gone. Another one goes on where the song was. */
  outputLost(): void;
  /** Resolves when no seek is under way. */
  shutdown(): Promise<void>;
}

export function createPlaybackTimeline(
  running: Running,
  services: Uses<'localShowPresence' | 'showReports' | 'underWay'>,
  song: ActiveSong,
): PlaybackTimeline {
  const seeks = createDisplaySeeks(running);
  const publish = () => {
    const current = snapshot();
    if (current.seeking || running.state.playback?.status !== 'playing') {
      services.localShowPresence.resetObservation();
      services.showReports.resetObservation();
    }
    running.tellHost(playback.onTimeline, current);
  };
  const timeline = createSongTimeline({
    seekMedia: seeks.seek,
    checkpoint(generation, position) {
      if (running.state.playback?.generationId !== generation) throw new Error('Track changed.');
      running.store.checkpoint(generation, position);
    },
    publish,
    reportFault: running.reportFault,
  });

  /** Turns to the song that is active now, before the timeline is read. */
  const snapshot = () => {
    const { playback: active } = running.state;
    const generation = active?.generationId ?? null;
    // The page answers no seek of a song that it no longer holds.
    if (generation !== timeline.snapshot().generation) seeks.giveUp();
    timeline.follow(generation, () => (active ? running.store.position(active.generationId) : 0));
    return timeline.snapshot();
  };

  /** The page keeps it only now and then. */
  const keepPosition = () => {
    const { generation, position } = snapshot();
    if (generation === null) return;
    try {
      running.store.checkpoint(generation, position);
    } catch (error) {
      running.reportFault(error);
    }
  };

  return {
    snapshot,
    get hanging() {
      return song.hanging;
    },
    async seek(request) {
      if (running.shuttingDown || services.underWay.has('playbackTransition') || !running.displayReady) {
        return refused('The player is not ready to seek.');
      }
      snapshot();
      return services.underWay.during('seek', () => timeline.seek(request));
    },
    publish,
    playerMoved(event) {
      snapshot();
      if (!timeline.report(event)) return;
      publish();
      const { position } = timeline.snapshot();
      services.localShowPresence.observe(position);
      services.showReports.observe(position);
    },
    playerSought: seeks.answer,
    outputLost() {
      song.recovery = null;
      seeks.giveUp();
      if (!running.shuttingDown) keepPosition();
    },
    shutdown: timeline.waitForSeek,
  };
}
