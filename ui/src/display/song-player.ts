import type {
  DisplayErrorCode,
  DisplayEvent,
  DisplaySeekRequest,
  OutputRecovery,
} from '../../../src/bridges/display-event.ts';
import type { DisplayPlayback, TempoCommand } from '../../../src/bridges/display-state.ts';
import { sentenceOf } from '../../../src/shared/failure.ts';
import { createAudioOutputRouter } from './audio-output-router.ts';
import {
  changeTempo,
  createSongVideo,
  isSeekable,
  mediaErrorCode,
  playErrorCode,
  releaseVideo,
  seekVideo,
  stepBackFromEnd,
} from './song-video.ts';

const TIMELINE_EVERY_MS = 350;
const CHECKPOINT_EVERY_MS = 5000;
const SMALLEST_SEEK_SECONDS = 0.001;

/** Plays the song that the main process names and tells it what really happens. */
export interface SongPlayer {
  applyPlayback(playback: DisplayPlayback | null, adjustment: TempoCommand | null): void;
  /** Loads a song that may start next, unseen and unheard; null: it won't, or has started. */
  loadEarly(src: string | null): void;
  handleDisplaySeek(request: DisplaySeekRequest): Promise<void>;
  handleOutputRecovery(recovery: OutputRecovery): void;
  /** The host pressed Pause or Stop, of which the next state tells; false: there will be none, it was refused. */
  silence(isSilent: boolean): void;
  /** Silences the song until the host resumes it. The message is one sentence for the host. */
  reportOutputError(message: string): void;
}

export function createSongPlayer(area: HTMLElement, report: (event: DisplayEvent) => void): SongPlayer {
  const router = createAudioOutputRouter();
  let playback: DisplayPlayback | null = null;
  /** Another one for each performance, and after a failure. */
  let video: HTMLVideoElement | null = null;
  /** Of a song that may start next. */
  let early: { readonly src: string; readonly element: HTMLVideoElement } | null = null;
  let videoFailed = false;
  /** Of the last tempo that this video was given; 0: none. */
  let tempoRevision = 0;
  /** Raised with each new wish and each failure: an `applyPlayback` that waited and finds it changed gives up. */
  let applySequence = 0;
  let outputBlocked = false;
  let outputErrorRevision = 0;
  /** The host wants to go on after an output error: the next state starts the song even if nothing in it changed. */
  let recoveryArmed = false;
  let lastTimelineReportAt = Number.NEGATIVE_INFINITY;

  const reportVideoTimeline = (force: boolean) => {
    const now = performance.now();
    if (!playback || !video || (!force && now - lastTimelineReportAt < TIMELINE_EVERY_MS)) return;
    lastTimelineReportAt = now;
    const { duration, currentTime: position, seekable } = video;
    if (!Number.isFinite(duration) || duration <= 0) return;
    report({
      type: 'timeline',
      generation: playback.generation,
      position,
      duration,
      seekable: seekable.length > 0,
    });
  };

  const reportVideoError = (element: HTMLVideoElement, generation: string, code: DisplayErrorCode) => {
    if (element !== video || videoFailed) return;
    videoFailed = true;
    applySequence += 1;
    const position = element.currentTime;
    router.invalidate(element);
    report({ type: 'error', generation, code, position });
  };

  const reportOutputError = (message: string) => {
    if (!playback || !video || outputBlocked) return;
    outputBlocked = true;
    outputErrorRevision += 1;
    recoveryArmed = false;
    applySequence += 1;
    router.invalidate(video);
    const { generation } = playback;
    report({ type: 'output-error', generation, revision: outputErrorRevision, position: video.currentTime, message });
  };

  const loadEarly = (src: string | null) => {
    if (early) releaseVideo(early.element);
    early = src === null ? null : { src, element: createSongVideo({ src, position: 0, volume: 0 }) };
  };

  /** The one that was loaded early, if it is of this song and could be loaded. */
  const videoOf = (next: DisplayPlayback) => {
    if (early?.src !== next.src || early.element.error) return createSongVideo(next);
    const { element } = early;
    early = null;
    return element;
  };

  const replaceVideo = (next: DisplayPlayback) => {
    if (video) releaseVideo(video);
    const element = videoOf(next);
    video = element;
    videoFailed = false;
    tempoRevision = 0;
    area.append(element);

    const { generation } = next;
    const on = (events: readonly string[], act: () => void) => {
      for (const event of events) element.addEventListener(event, () => element === video && act());
    };
    const reportPosition = (type: 'checkpoint' | 'ended') => {
      if (!videoFailed) report({ type, generation, position: element.currentTime });
    };
    let lastCheckpointAt = Number.NEGATIVE_INFINITY;
    on(['ended'], () => reportPosition('ended'));
    on(['error'], () => reportVideoError(element, generation, mediaErrorCode(element.error?.code)));
    on(['pause'], () => reportPosition('checkpoint'));
    on(['pause', 'loadedmetadata', 'durationchange', 'progress', 'canplay', 'seeked'], () => reportVideoTimeline(true));
    on(['timeupdate'], () => {
      reportVideoTimeline(false);
      const now = performance.now();
      if (now - lastCheckpointAt <= CHECKPOINT_EVERY_MS) return;
      lastCheckpointAt = now;
      reportPosition('checkpoint');
    });
    reportVideoTimeline(true);
    return element;
  };

  /** A video that failed leaves it unanswered: the one that takes its place answers. */
  const applyTempo = (element: HTMLVideoElement, { generation, revision, tempo }: TempoCommand) => {
    if (generation !== playback?.generation || revision <= tempoRevision || videoFailed) return;
    tempoRevision = revision;
    const isApplied = changeTempo(element, tempo / 100);
    report(
      isApplied
        ? { type: 'tempoApplied', generation, revision, tempo }
        : { type: 'tempoUnavailable', generation, revision },
    );
  };

  const start = async (element: HTMLVideoElement, { generation, outputId }: DisplayPlayback) => {
    const own = applySequence;
    const stillWanted = () => own === applySequence;
    try {
      if (!(await router.prepare(element, outputId, stillWanted)) || !stillWanted()) return;
    } catch (error) {
      if (stillWanted()) reportOutputError(sentenceOf(error) || 'Could not use the selected output.');
      return;
    }
    stepBackFromEnd(element);
    try {
      await element.play();
    } catch (failure) {
      if (stillWanted()) reportVideoError(element, generation, playErrorCode(failure));
    }
  };

  const stop = () => {
    const last = playback;
    applySequence += 1;
    playback = null;
    if (video) {
      router.invalidate(video);
      releaseVideo(video);
      video = null;
    }
    if (last) report({ type: 'silenced', generation: last.generation });
  };

  return {
    applyPlayback(next, adjustment) {
      if (!next) return stop();
      const last = playback;
      const changed = next.generation !== last?.generation || next.src !== last.src;
      const retry = videoFailed && last?.status === 'paused' && next.status === 'playing';
      if (changed) {
        outputBlocked = false;
        recoveryArmed = false;
      }
      playback = next;
      const element = changed || retry || !video ? replaceVideo(next) : video;
      element.volume = next.volume;
      if (adjustment) applyTempo(element, adjustment);

      const acts = changed || next.status !== last.status || next.outputId !== last.outputId || recoveryArmed;
      if (!acts) return;
      applySequence += 1;
      if (next.status === 'paused' || outputBlocked) return router.invalidate(element);
      recoveryArmed = false;
      void start(element, next);
    },

    loadEarly,

    async handleDisplaySeek({ id, generation, position }) {
      const element = video;
      if (!element || playback?.generation !== generation) return;
      const isThere = Math.abs(position - element.currentTime) < SMALLEST_SEEK_SECONDS;
      // Also a player that has yet to load answers: the host's controls wait for it.
      const arrived = isSeekable(element, position) && (isThere || (await seekVideo(element, position)));
      // The application waits for it at its end too, when the song is gone already.
      const ok = arrived && element === video;
      report({ type: 'seek-result', id, generation, position: element.currentTime, ok });
      reportVideoTimeline(true);
    },

    handleOutputRecovery({ generation, revision }) {
      if (!outputBlocked || generation !== playback?.generation || revision !== outputErrorRevision) return;
      outputBlocked = false;
      recoveryArmed = true;
    },

    silence(isSilent) {
      if (!video || playback?.status !== 'playing' || outputBlocked) return;
      applySequence += 1;
      if (isSilent) router.invalidate(video);
      else void start(video, playback);
    },

    reportOutputError,
  };
}
