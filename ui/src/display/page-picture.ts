import type { PictureRequest, PictureResult } from '../../../src/bridges/display-picture.ts';
import { drawElement } from './draw-element.ts';

/** Pictures what the singers see while a song plays: the browser's own pictures would cost the video half its frames. */
export async function picturePage({ id, width, height, quality }: PictureRequest): Promise<PictureResult> {
  try {
    const scale = Math.min(devicePixelRatio, width / innerWidth, height / innerHeight);
    const canvas = new OffscreenCanvas(
      Math.max(1, Math.round(innerWidth * scale)),
      Math.max(1, Math.round(innerHeight * scale)),
    );
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) return { id, ok: false };
    context.scale(canvas.width / innerWidth, canvas.height / innerHeight);
    drawElement(context, document.body);
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 });
    return { id, ok: true, jpeg: await base64Of(jpeg) };
  } catch (error) {
    reportError(error);
    return { id, ok: false };
  }
}

async function base64Of(blob: Blob): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const reader = new FileReader();
  reader.onload = () => resolve(String(reader.result));
  reader.onerror = () => reject(reader.error);
  reader.readAsDataURL(blob);
  const address = await promise;
  return address.slice(address.indexOf(',') + 1);
}
