/*
 * Turns the file that a guest chose into a JPEG data URL within the limit for photos. The file is
 * checked, decoded by the browser, drawn on a canvas at reduced size and then compressed ever more
 * until it fits.
 */
import { MAX_PHOTO_BYTES } from '../../../../../src/remote/guest-photo.ts';
import { Refusal } from '../../../../../src/shared/refusal.ts';

const MOST_FILE_BYTES = 12 * 1024 * 1024;
const MOST_PIXELS = 40_000_000;
const LONGEST_SIDE = 1280;
const JPEG = 'data:image/jpeg;base64,';

/** The photo as a JPEG that is small enough to travel. Fails with a sentence for the guest. */
export async function prepareGuestPhoto(file: File): Promise<string> {
  const isPhoto = file.type === 'image/jpeg' || file.type === 'image/png';
  if (!isPhoto || file.size === 0 || file.size > MOST_FILE_BYTES) {
    throw new Refusal('Choose a JPEG or PNG smaller than 12 MB.');
  }
  // The browser keeps the file's data for this address until it is revoked, so that happens on
  // failure too, but only after the picture is drawn.
  const address = URL.createObjectURL(file);
  try {
    return shrink(draw(await decode(address)));
  } finally {
    URL.revokeObjectURL(address);
  }
}

function decode(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Refusal('The selected image could not be read.'));
    image.src = address;
  });
}

function draw(image: HTMLImageElement): HTMLCanvasElement {
  const { naturalWidth: width, naturalHeight: height } = image;
  if (width === 0 || height === 0 || width * height > MOST_PIXELS)
    throw new Refusal('The selected image is too large.');
  // Never enlarges. A picture of 4000 × 3000 gets the scale 0.32 and becomes 1280 × 960.
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const canvas = document.createElement('canvas');
  // A very narrow side could round to 0, which leaves nothing to encode: 1 × 5000 would become 0 ×
  // 1280.
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Refusal('This device cannot prepare the image.');
  // A JPEG would have black where the picture is transparent.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}

function shrink(canvas: HTMLCanvasElement): string {
  for (const quality of [0.85, 0.7, 0.5, 0.3]) {
    const photo = canvas.toDataURL('image/jpeg', quality);
    // A browser that can't encode the type asked for answers with a PNG, hence the look at the
    // prefix. Four characters of base64 carry three bytes; padding makes the estimate at most two
    // bytes too high.
    if (photo.startsWith(JPEG) && ((photo.length - JPEG.length) * 3) / 4 <= MAX_PHOTO_BYTES) return photo;
  }
  throw new Refusal('The image could not be reduced enough. Choose another image.');
}
