import type { DisplayErrorCode } from '../../../../src/bridges/display-event.ts';
import type { DisplayVideo } from '../../../../src/bridges/display-state.ts';
import { loadableMediaAddress } from '../../../../src/shared/media-address.ts';
import { switchInTurn } from '../audio-output-router.ts';
import { returnToOutput, setMuted } from '../return-to-output.ts';
import { latestStart, type Player, PlayerFailure, type PlayerListener } from './player.ts';

const EARLY = 'early';
const LONGEST_SEEK_MS = 4500;
const SMALLEST_SEEK_SECONDS = 0.001;

/** Begins where the song was left, and doesn't sound before its output is chosen. */
export function createSongVideo({
  src,
  position,
  volume,
}: Pick<DisplayVideo, 'src' | 'position' | 'volume'>): HTMLVideoElement {
  const video = document.createElement('video');
  video.muted = true;
  video.volume = volume;
  video.src = loadableMediaAddress(src);
  video.currentTime = position;
  video.addEventListener('loadedmetadata', () => stepBackFromEnd(video));
  return video;
}

/** Loads the video of a song that may start next. It stands in the area already, and nobody sees it. */
export function createEarlyVideo(area: HTMLElement, src: string): HTMLVideoElement {
  const video = createSongVideo({ src, position: 0, volume: 0 });
  video.preload = 'auto';
  video.classList.add(EARLY);
  area.append(video);
  return video;
}

/**
 * Plays the video at no speed. It stands still, mute, and moves at once when a player plays it: sound and pictures take
 * their time to begin.
 */
export function holdAtStart(video: HTMLVideoElement, outputId: string): void {
  video.playbackRate = 0;
  // What fails here is told when the song starts, and fails again. Its player sets the output, too, and comes after this.
  switchInTurn(() => video.setSinkId?.(outputId)).catch(() => {});
  video.play().catch(() => {});
}

/** Shows the video in this area. */
export function createVideoPlayer(area: HTMLElement, video: HTMLVideoElement, listener: PlayerListener): Player {
  video.classList.remove(EARLY);
  if (!video.isConnected) area.append(video);
  const released = new AbortController();
  const on = (events: readonly string[], act: () => void) => {
    for (const event of events) video.addEventListener(event, act, released);
  };
  on(['ended'], listener.ended);
  on(['error'], () => {
    if (isOutputFailure(video.error)) listener.outputFailed();
    else listener.failed(mediaErrorCode(video.error?.code));
  });
  on(['pause'], listener.paused);
  on(['loadedmetadata', 'durationchange', 'progress', 'canplay', 'seeked'], listener.changed);
  on(['timeupdate'], listener.moved);

  return {
    get position() {
      return video.currentTime;
    },
    get duration() {
      return Number.isFinite(video.duration) && video.duration > 0 ? video.duration : null;
    },
    get isSeekable() {
      return video.seekable.length > 0;
    },
    get muted() {
      return video.muted;
    },
    set muted(isMuted) {
      setMuted(video, isMuted);
    },
    adjust({ volume }) {
      video.volume = volume;
    },
    ...(video.setSinkId && { setSinkId: (deviceId: string) => video.setSinkId(deviceId) }),
    pause: () => video.pause(),
    async play() {
      stepBackFromEnd(video);
      video.playbackRate = video.defaultPlaybackRate;
      try {
        await video.play();
      } catch (failure) {
        throw new PlayerFailure(playErrorCode(failure), failure);
      }
    },
    async seek(position) {
      if (!isWithin(video.seekable, position)) return false;
      return Math.abs(position - video.currentTime) < SMALLEST_SEEK_SECONDS || (await seekVideo(video, position));
    },
    changeTempo: (rate) => changeTempo(video, rate),
    returnToOutput: () => void returnToOutput(video),
    release() {
      released.abort();
      releaseVideo(video);
    },
  };
}

function stepBackFromEnd(video: HTMLVideoElement): void {
  if (video.currentTime > latestStart(video.duration)) video.currentTime = latestStart(video.duration);
}

/** Keeps the pitch. The default rate goes along, or loading would set the old one again. False: the player can't. */
function changeTempo(video: HTMLVideoElement, rate: number): boolean {
  const { playbackRate, defaultPlaybackRate, preservesPitch } = video;
  try {
    Object.assign(video, { preservesPitch: true, defaultPlaybackRate: rate, playbackRate: rate });
    if (video.preservesPitch && Math.abs(video.playbackRate - rate) < 1e-6) {
      // Still held at its start.
      if (playbackRate === 0) video.playbackRate = 0;
      return true;
    }
  } catch {
    // A rate that the player doesn't know.
  }
  Object.assign(video, { preservesPitch, defaultPlaybackRate, playbackRate });
  return false;
}

/** Without this the browser keeps the file, and one of its few connections, until it cleans up. */
export function releaseVideo(video: HTMLVideoElement): void {
  video.pause();
  video.removeAttribute('src');
  video.load();
  video.remove();
}

function isWithin(ranges: TimeRanges, position: number): boolean {
  for (let range = 0; range < ranges.length; range += 1) {
    if (position >= ranges.start(range) && position <= ranges.end(range)) return true;
  }
  return false;
}

/**
 * By its code, the browser blames the video for the last output that was unplugged. A video that can't come back to its
 * output has no error.
 */
function isOutputFailure(error: MediaError | null): boolean {
  return error?.message.includes('AUDIO_RENDERER_ERROR') ?? true;
}

function mediaErrorCode(code: number | undefined): DisplayErrorCode {
  switch (code) {
    case MediaError.MEDIA_ERR_ABORTED:
      return 'MEDIA_ERR_ABORTED';
    case MediaError.MEDIA_ERR_NETWORK:
      return 'MEDIA_ERR_NETWORK';
    case MediaError.MEDIA_ERR_DECODE:
      return 'MEDIA_ERR_DECODE';
    case MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED:
      return 'MEDIA_ERR_SRC_NOT_SUPPORTED';
    default:
      return 'PLAY_FAILED';
  }
}

/** Why an element refused to start. */
function playErrorCode(failure: unknown): DisplayErrorCode {
  switch (failure instanceof DOMException ? failure.name : '') {
    case 'AbortError':
      return 'MEDIA_ERR_ABORTED';
    case 'NotAllowedError':
      return 'PLAY_BLOCKED';
    case 'NotSupportedError':
      return 'MEDIA_ERR_SRC_NOT_SUPPORTED';
    default:
      return 'PLAY_FAILED';
  }
}

/** True: the player arrived. */
async function seekVideo(video: HTMLVideoElement, position: number): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const over = new AbortController();
  video.addEventListener('seeked', () => resolve(true), over);
  video.addEventListener('error', () => resolve(false), over);
  video.addEventListener('emptied', () => resolve(false), over);
  const impatience = setTimeout(resolve, LONGEST_SEEK_MS, false);
  video.currentTime = position;
  const arrived = await promise;
  clearTimeout(impatience);
  over.abort();
  return arrived;
}
