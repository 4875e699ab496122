const JPEG = 'data:image/jpeg;base64,';

export const MAX_PHOTO_BYTES = 256 * 1024;
const MAX_PHOTO_DATA_URL = JPEG.length + 4 * Math.ceil(MAX_PHOTO_BYTES / 3);
/** Of the whole message that carries a photo. */
export const MAX_PHOTO_BODY_BYTES = MAX_PHOTO_DATA_URL + 2048;

/** Only the form: whether there is a picture in it shows when it is drawn. */
export function validPhotoDataUrl(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > MAX_PHOTO_DATA_URL || !value.startsWith(JPEG)) return false;
  const base64 = value.slice(JPEG.length);
  return base64.length % 4 === 0 && /^[A-Za-z0-9+/]+={0,2}$/.test(base64);
}
