import { loadableMediaAddress } from '../../../../src/shared/media-address.ts';

/** The silent video that loops behind the words of a song. Where it can't be played they stand on a plain ground. */
export function createBackdrop(src: string): HTMLVideoElement {
  const video = document.createElement('video');
  return Object.assign(video, { muted: true, loop: true, autoplay: true, src: loadableMediaAddress(src) });
}
