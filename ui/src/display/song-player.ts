import type {
  DisplayErrorCode,
  DisplayEvent,
  DisplaySeekRequest,
  OutputRecovery,
} from '../../../src/bridges/display-event.ts';
import type { DisplayPlayback, DisplayVideo, EarlyVideo, TempoCommand } from '../../../src/bridges/display-state.ts';
import { sentenceOf } from '../../../src/shared/failure.ts';
import { createAudioOutputRouter } from './audio-output-router.ts';
import { type Player, PlayerFailure, type PlayerListener } from './players/player.ts';
import { StemPlayer } from './players/stem-player.ts';
import {
  createEarlyVideo,
  createSongVideo,
  createVideoPlayer,
  holdAtStart,
  releaseVideo,
} from './players/video-player.ts';
import { mayTakeMovedStream } from './return-to-output.ts';

const TIMELINE_EVERY_MS = 350;
const CHECKPOINT_EVERY_MS = 5000;

/** Plays the song that the main process names and tells it what really happens. */
export interface SongPlayer {
  applyPlayback(playback: DisplayPlayback | null, adjustment: TempoCommand | null): void;
  /** Gets ready for the song that may start next, unseen and unheard; null: there is none, or it has started. */
  loadEarly(song: EarlyVideo | null): void;
  handleDisplaySeek(request: DisplaySeekRequest): Promise<void>;
  handleOutputRecovery(recovery: OutputRecovery): void;
  /** The host resumes a song whose file could not be read for a while. */
  handleFileReturn(): void;
  /** Another output has come, and may have taken the song with it. */
  returnToOutput(): void;
  /** The host pressed Pause or Stop, of which the next state tells; false: there will be none, it was refused. */
  silence(isSilent: boolean): void;
  /** Silences the song until the host resumes it. The message is one sentence for the host. */
  reportOutputError(message: string): void;
}

export function createSongPlayer(area: HTMLElement, report: (event: DisplayEvent) => void): SongPlayer {
  const router = createAudioOutputRouter();
  let playback: DisplayPlayback | null = null;
  /** Another one for each performance, and after a failure. */
  let player: Player | null = null;
  /** Of a song that may start next. */
  let early: { readonly src: string; readonly element: HTMLVideoElement } | null = null;
  let hasFailed = false;
  /** The song has stopped by itself, and the show may still have it playing. */
  let hasEnded = false;
  /** Of the last tempo that this player was given; 0: none. */
  let tempoRevision = 0;
  /** Raised with each new wish and each failure: an `applyPlayback` that waited and finds it changed gives up. */
  let applySequence = 0;
  let outputBlocked = false;
  let outputErrorRevision = 0;
  /** The host wants to go on after an output error: the next state starts the song even if nothing in it changed. */
  let recoveryArmed = false;
  let lastTimelineReportAt = Number.NEGATIVE_INFINITY;

  const reportTimeline = (force: boolean) => {
    const now = performance.now();
    if (!playback || !player || (!force && now - lastTimelineReportAt < TIMELINE_EVERY_MS)) return;
    lastTimelineReportAt = now;
    const { duration, position, isSeekable: seekable } = player;
    if (duration === null) return;
    report({ type: 'timeline', generation: playback.generation, position, duration, seekable });
  };

  const reportFailure = (failed: Player, generation: string, code: DisplayErrorCode) => {
    if (failed !== player || hasFailed) return;
    hasFailed = true;
    applySequence += 1;
    const { position } = failed;
    router.invalidate(failed);
    report({ type: 'error', generation, code, position });
  };

  const reportOutputError = (message: string) => {
    if (!playback || !player || outputBlocked) return;
    outputBlocked = true;
    outputErrorRevision += 1;
    recoveryArmed = false;
    applySequence += 1;
    router.invalidate(player);
    const { generation } = playback;
    const { position } = player;
    report({ type: 'output-error', generation, revision: outputErrorRevision, position, message });
  };

  const loadEarly = (song: EarlyVideo | null) => {
    if (early && early.src !== song?.src) {
      releaseVideo(early.element);
      early = null;
    }
    if (!song) return;
    const { src, outputId, isStarting } = song;
    early ??= { src, element: createEarlyVideo(area, src) };
    if (isStarting) holdAtStart(early.element, outputId);
    else early.element.pause();
  };

  /** The one that was loaded early, if it is of this song and could be loaded. */
  const videoOf = (next: DisplayVideo) => {
    if (early?.src !== next.src || early.element.error) return createSongVideo(next);
    const { element } = early;
    early = null;
    return element;
  };

  const replacePlayer = (next: DisplayPlayback): Player => {
    player?.release();
    hasFailed = false;
    hasEnded = false;
    tempoRevision = 0;
    const { generation } = next;
    const reportPosition = (type: 'checkpoint' | 'ended') => {
      if (!hasFailed) report({ type, generation, position: created.position });
    };
    let lastCheckpointAt = Number.NEGATIVE_INFINITY;
    const listener: PlayerListener = {
      moved() {
        reportTimeline(false);
        const now = performance.now();
        if (now - lastCheckpointAt <= CHECKPOINT_EVERY_MS) return;
        lastCheckpointAt = now;
        reportPosition('checkpoint');
      },
      changed: () => reportTimeline(true),
      paused() {
        reportPosition('checkpoint');
        reportTimeline(true);
      },
      ended() {
        hasEnded = true;
        reportPosition('ended');
      },
      failed: (code) => reportFailure(created, generation, code),
      outputFailed() {
        // Told late: the host resumes, and another player takes its place.
        if (recoveryArmed) return;
        reportOutputError('The audio output failed. Check the output in Preferences, then resume when ready.');
      },
    };
    const created: Player =
      next.kind === 'video' ? createVideoPlayer(area, videoOf(next), listener) : new StemPlayer(area, next, listener);
    player = created;
    reportTimeline(true);
    return created;
  };

  /** A player that failed leaves it unanswered: the one that takes its place answers. */
  const applyTempo = (current: Player, { generation, revision, tempo }: TempoCommand) => {
    if (generation !== playback?.generation || revision <= tempoRevision || hasFailed) return;
    tempoRevision = revision;
    const isApplied = current.changeTempo(tempo / 100);
    report(
      isApplied
        ? { type: 'tempoApplied', generation, revision, tempo }
        : { type: 'tempoUnavailable', generation, revision },
    );
  };

  const start = async (current: Player, { generation, outputId }: DisplayPlayback) => {
    const own = applySequence;
    hasEnded = false;
    const stillWanted = () => own === applySequence;
    try {
      if (!(await router.prepare(current, outputId, stillWanted)) || !stillWanted()) return;
    } catch (error) {
      if (stillWanted()) reportOutputError(sentenceOf(error) || 'Could not use the selected output.');
      return;
    }
    try {
      await current.play();
      if (stillWanted() && mayTakeMovedStream()) current.returnToOutput();
    } catch (failure) {
      if (!(failure instanceof PlayerFailure)) throw failure;
      if (stillWanted()) reportFailure(current, generation, failure.code);
    }
  };

  const stop = () => {
    const last = playback;
    applySequence += 1;
    playback = null;
    if (player) {
      router.invalidate(player);
      player.release();
      player = null;
    }
    if (last) report({ type: 'silenced', generation: last.generation });
  };

  const silence = (isSilent: boolean) => {
    if (!player || playback?.status !== 'playing' || outputBlocked) return;
    applySequence += 1;
    if (isSilent) router.invalidate(player);
    else void start(player, playback);
  };

  return {
    applyPlayback(next, adjustment) {
      if (!next) return stop();
      const last = playback;
      const changed = next.generation !== last?.generation || addressesOf(next) !== addressesOf(last);
      // A player whose output was lost may hold on to it, and fail once more.
      const retry = (hasFailed || recoveryArmed) && last?.status === 'paused' && next.status === 'playing';
      if (changed) {
        outputBlocked = false;
        recoveryArmed = false;
      }
      playback = next;
      const current = changed || retry || !player ? replacePlayer(next) : player;
      current.adjust(next);
      if (adjustment) applyTempo(current, adjustment);

      const acts = changed || next.status !== last.status || next.outputId !== last.outputId || recoveryArmed;
      if (!acts) return;
      applySequence += 1;
      if (next.status === 'paused' || outputBlocked) return router.invalidate(current);
      recoveryArmed = false;
      void start(current, next);
    },

    loadEarly,

    async handleDisplaySeek({ id, generation, position }) {
      const current = player;
      if (!current || playback?.generation !== generation) return;
      // Also a player that has yet to load answers: the host's controls wait for it.
      const arrived = await current.seek(position);
      // The application waits for it at its end too, when the song is gone already.
      report({ type: 'seek-result', id, generation, position: current.position, ok: arrived && current === player });
      reportTimeline(true);
      if (arrived && current === player && hasEnded) silence(false);
    },

    handleOutputRecovery({ generation, revision }) {
      if (!outputBlocked || generation !== playback?.generation || revision !== outputErrorRevision) return;
      outputBlocked = false;
      recoveryArmed = true;
    },

    handleFileReturn() {
      // A player that still has something to play notices only then that it gets no more.
      hasFailed = true;
    },

    returnToOutput: () => player?.returnToOutput(),

    silence,

    reportOutputError,
  };
}

function addressesOf(playback: DisplayPlayback): string {
  return playback.kind === 'video' ? playback.src : playback.stems.map(({ src }) => src).join(' ');
}
