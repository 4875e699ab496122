import type { DisplayErrorCode } from '../../../src/bridges/display-event.ts';
import type { DisplayPlayback } from '../../../src/bridges/display-state.ts';
import { loadableMediaAddress } from '../../../src/shared/media-address.ts';

/** A player that starts at its very end hangs, or begins the song again. */
const SHORTEST_REST_SECONDS = 0.05;
const LONGEST_SEEK_MS = 4500;

/** Begins where the song was left, and doesn't sound before its output is chosen. */
export function createSongVideo({
  src,
  position,
  volume,
}: Pick<DisplayPlayback, 'src' | 'position' | 'volume'>): HTMLVideoElement {
  const video = document.createElement('video');
  video.muted = true;
  video.volume = volume;
  video.src = loadableMediaAddress(src);
  video.currentTime = position;
  video.addEventListener('loadedmetadata', () => stepBackFromEnd(video));
  return video;
}

export function stepBackFromEnd(video: HTMLVideoElement): void {
  if (video.currentTime > latestStart(video)) video.currentTime = latestStart(video);
}

function latestStart({ duration }: HTMLVideoElement): number {
  return Math.max(0, duration - SHORTEST_REST_SECONDS);
}

/** Keeps the pitch. The default rate goes along, or loading would set the old one again. False: the player can't. */
export function changeTempo(video: HTMLVideoElement, rate: number): boolean {
  const { playbackRate, defaultPlaybackRate, preservesPitch } = video;
  try {
    Object.assign(video, { preservesPitch: true, defaultPlaybackRate: rate, playbackRate: rate });
    if (video.preservesPitch && Math.abs(video.playbackRate - rate) < 1e-6) return true;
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

export function isSeekable({ seekable }: HTMLVideoElement, position: number): boolean {
  for (let range = 0; range < seekable.length; range += 1) {
    if (position >= seekable.start(range) && position <= seekable.end(range)) return true;
  }
  return false;
}

export function mediaErrorCode(code: number | undefined): DisplayErrorCode {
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
export function playErrorCode(failure: unknown): DisplayErrorCode {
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
export async function seekVideo(video: HTMLVideoElement, position: number): Promise<boolean> {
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
