/*
 * Puts one photo at a time into the overlay, hidden until it is decoded, and answers each request
 * with whether it was shown.
 */
import type { PhotoRequest, PhotoResult } from '../../../src/bridges/display-photo.ts';

const SHOWN_MS = 10_000;
const LONGEST_LOAD_MS = 5_000;
/**
 * Counted in characters of the address. Base64 takes four for three bytes, so the photo itself may
 * have about 2.25 MiB.
 */
const LONGEST_ADDRESS = 3 * 1024 * 1024;
const JPEG = /^data:image\/jpeg;base64,[A-Za-z0-9+/]+={0,2}$/;

/** Shows guests' photos, one at a time. Gives the function that is asked for one. */
export function createPhotoOverlay(
  overlay: HTMLElement,
  answer: (result: PhotoResult) => void,
): (request: PhotoRequest) => void {
  return async ({ id, dataUrl }) => {
    // The photo is a child from loading until its removal, so a request in that time is refused,
    // not queued.
    if (overlay.hasChildNodes() || dataUrl.length > LONGEST_ADDRESS || !JPEG.test(dataUrl)) {
      return answer({ id, ok: false });
    }
    const photo = new Image();
    photo.alt = 'Photo shared by a singer';
    photo.src = dataUrl;
    overlay.append(photo);
    const { promise: late, resolve } = Promise.withResolvers<boolean>();
    const impatience = setTimeout(resolve, LONGEST_LOAD_MS, false);
    // A failure becomes `false` here, so one that comes after the time limit doesn't end as an
    // unhandled rejection.
    const read = photo.decode().then(
      () => true,
      () => false,
    );
    const ok = await Promise.race([read, late]);
    clearTimeout(impatience);
    if (ok) {
      overlay.hidden = false;
      setTimeout(() => {
        overlay.hidden = true;
        photo.remove();
      }, SHOWN_MS);
    } else {
      photo.remove();
    }
    answer({ id, ok });
  };
}
