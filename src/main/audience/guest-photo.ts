import type { Pictures } from '../../platform/platform.ts';
import { MAX_PHOTO_BYTES, validPhotoDataUrl } from '../../remote/guest-photo.ts';
import { Refusal } from '../../shared/refusal.ts';
import { jpegDimensions } from './jpeg-dimensions.ts';

const JPEG = 'data:image/jpeg;base64,';
const MAX_SIDE = 1280;
/** The first that makes it small enough. */
const QUALITIES = [85, 70, 50, 30];

/**
 * Draws a guest's photo anew, so that the room never gets the guest's own bytes. `dataUrl`: as the guest sent it. Fails
 * with its sentence.
 */
export async function normalizeGuestPhoto(dataUrl: string, pictures: Pictures): Promise<string> {
  if (!validPhotoDataUrl(dataUrl)) throw new Refusal('Choose a supported JPEG or PNG image.');
  const base64 = dataUrl.slice(JPEG.length);
  const photo = Buffer.from(base64, 'base64');
  if (photo.length === 0 || photo.length > MAX_PHOTO_BYTES || photo.toString('base64') !== base64) {
    throw new Refusal('The photo is invalid or too large.');
  }
  const size = jpegDimensions(photo);
  if (!size || Math.min(size.width, size.height) === 0 || Math.max(size.width, size.height) > MAX_SIDE) {
    throw new Refusal('The photo dimensions are invalid.');
  }
  for (const quality of QUALITIES) {
    const drawn = await pictures.redraw(photo, { width: MAX_SIDE, height: MAX_SIDE, quality });
    if (!drawn || !isSameSize(drawn, size)) throw new Refusal('The photo could not be decoded.');
    if (drawn.jpeg.length <= MAX_PHOTO_BYTES) return JPEG + Buffer.from(drawn.jpeg).toString('base64');
  }
  throw new Refusal('The photo could not be reduced enough.');
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** A photo may say that it wants to be turned. */
function isSameSize(one: Size, other: Size): boolean {
  return (
    Math.max(one.width, one.height) === Math.max(other.width, other.height) &&
    Math.min(one.width, one.height) === Math.min(other.width, other.height)
  );
}
