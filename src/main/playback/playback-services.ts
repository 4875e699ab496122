import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { SongFileCheck } from '../media/check-song-file.ts';
import type { StemRecording } from '../preparation/song-supplier.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import type { UnderWay } from '../under-way.ts';
import { createDisplayEvents } from './display-events.ts';
import { noticeHanging } from './hanging-song.ts';
import { createPlaybackParts } from './playback-parts.ts';
import { createPlaybackStart, type PlaybackStart } from './playback-start.ts';
import { createPlaybackTimeline, type PlaybackTimeline } from './playback-timeline.ts';
import { createBackdropServer } from './serve-backdrop.ts';
import { createSongServer } from './serve-song.ts';
import { createStemServer } from './serve-stem.ts';
import { createShowAutomation, type ShowAutomation } from './show-automation.ts';
import { createTransportActions, type TransportActions } from './transport-actions.ts';
import { VocalMix } from './vocal-mix.ts';

/** Songs on the singer display. */
export interface PlaybackServices {
  showAutomation: ShowAutomation;
  playbackStart: PlaybackStart;
  playbackTimeline: PlaybackTimeline;
  transportActions: TransportActions;
  songOnDisplay: SongOnDisplay;
  vocalMix: VocalMix;
}

/** The active song, for the singer display's page. */
export interface SongOnDisplay {
  /** From here on the page gets the song's video. */
  open(): void;
  /** The page may show and play it: its file is enough, or the right to play it still holds. */
  isAllowed(version: LibraryVersion): boolean;
  /** The parts and words of the active song, as long as it may be heard. Null: it is a video, or there is none. */
  readonly recording: StemRecording | null;
  /** `event`: what the page tells of it. */
  readonly follow: (event: unknown) => void;
}

export function createPlaybackServices(
  running: Running,
  services: Readonly<Services>,
  underWay: UnderWay,
  songFiles: SongFileCheck,
): PlaybackServices {
  const parts = createPlaybackParts(running, underWay, songFiles.check);
  return {
    showAutomation: createShowAutomation(running, services, parts),
    playbackStart: createPlaybackStart(running, services, parts),
    playbackTimeline: createPlaybackTimeline(running, services, parts.song),
    transportActions: createTransportActions(running, services, parts),
    songOnDisplay: {
      open() {
        running.desktop.serveMedia(
          'play',
          noticeHanging(running, parts.song, createSongServer(running, services, parts)),
        );
        running.desktop.serveMedia('stem', createStemServer(running, services));
        running.desktop.serveMedia('lyric-backdrop', createBackdropServer(running, services));
        songFiles.prepare();
      },
      get recording() {
        const { right } = parts.song;
        return (running.state.playback && !right?.ended.aborted && right?.recording) || null;
      },
      isAllowed: (version) => services.preparation.mayPlay(version, parts.song.right),
      follow: createDisplayEvents(running, services, parts.song),
    },
    vocalMix: new VocalMix(running, services),
  };
}
