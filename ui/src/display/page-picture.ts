import type { PictureRequest, PictureResult } from '../../../src/bridges/display-picture.ts';
import { drawElement } from './draw-element.ts';
import { thinVideo } from './thinned-video.ts';

/** Another one for each picture would cost more than all that is drawn on it. */
let canvas = document.createElement('canvas');

/**
 * Pictures what the singers see while something moves: the browser's own pictures take several times as long, and would
 * cost a video half its frames.
 */
export async function picturePage({ id, width, height, quality, always }: PictureRequest): Promise<PictureResult> {
  try {
    if (!always && standsStill()) return { id, ok: true, jpeg: null };
    const scale = Math.min(devicePixelRatio, width / innerWidth, height / innerHeight);
    fitCanvas(Math.round(innerWidth * scale), Math.round(innerHeight * scale));
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) return { id, ok: false };
    const video = document.querySelector<HTMLVideoElement>('video:not(.early)');
    const thinned = video && (await thinVideo(video, canvas.width, canvas.height));
    context.setTransform(canvas.width / innerWidth, 0, 0, canvas.height / innerHeight, 0, 0);
    drawElement(context, document.body, (one) => (one === video && thinned) || one);
    // A Blob would first go to another process and back.
    const address = canvas.toDataURL('image/jpeg', quality / 100);
    return { id, ok: true, jpeg: address.slice(address.indexOf(',') + 1) };
  } catch (error) {
    // A song whose file was exchanged while it played spoils the canvas for good.
    canvas = document.createElement('canvas');
    reportError(error);
    return { id, ok: false };
  }
}

/** Also the full queue, in which things move for seconds only: it is more than `drawElement` can draw. */
function standsStill(): boolean {
  const { mode } = document.body.dataset;
  return mode === 'queue' || document.getAnimations().every(({ playState }) => playState !== 'running');
}

function fitCanvas(width: number, height: number): void {
  if (canvas.width !== width) canvas.width = Math.max(1, width);
  if (canvas.height !== height) canvas.height = Math.max(1, height);
}
