import { createFrameCanvas } from '../components/frame-canvas.ts';

/** Both are kept for the next picture: the system takes longer to hand out such memory than we to fill it. */
let whole = new Uint8Array(0);
let thinned = new Uint8Array(0);
const canvas = new OffscreenCanvas(1, 1);
const putOnCanvas = createFrameCanvas(canvas);

/**
 * What the video shows now, for a picture of this size. Of a large one the dots are left out that the picture has no room
 * for: the browser would first give each of them its colour, which takes longer than all else.
 */
export async function thinVideo(video: HTMLVideoElement, width: number, height: number): Promise<CanvasImageSource> {
  const frame = currentFrame(video);
  try {
    // One that lies on the graphics card is drawn there, and one that is turned would come unturned.
    const isPlain =
      frame?.format === 'I420' && frame.visibleRect?.width === video.videoWidth && !Reflect.get(frame, 'rotation');
    if (!isPlain) return video;
    const scale = Math.min(width / video.videoWidth, height / video.videoHeight);
    const drawn = scale > 1 / 2 ? frame : await thin(frame, scale);
    await putOnCanvas(drawn);
    drawn.close();
    return canvas;
  } finally {
    frame?.close();
  }
}

async function thin(frame: VideoFrame, scale: number): Promise<VideoFrame> {
  const { displayWidth, displayHeight } = frame;
  const [width, height] = [Math.round(displayWidth * scale), Math.round(displayHeight * scale)];
  const size = frame.allocationSize();
  if (whole.length < size) whole = new Uint8Array(size);
  const planes = await frame.copyTo(whole);
  if (thinned.length !== 3 * width * height) thinned = new Uint8Array(3 * width * height);
  let place = 0;
  for (const [index, { offset, stride }] of planes.entries()) {
    // Colours have half as many dots as light, in each direction.
    const part = index === 0 ? 1 : 1 / 2;
    const [across, down] = [(part * displayWidth) / width, (part * displayHeight) / height];
    for (let row = 0; row < height; row += 1) {
      const start = offset + Math.floor(row * down) * stride;
      for (let column = 0; column < width; column += 1)
        thinned[place++] = whole[start + Math.floor(column * across)] ?? 0;
    }
  }
  return new VideoFrame(thinned, {
    ...{ format: 'I444', codedWidth: width, codedHeight: height },
    ...{ colorSpace: frame.colorSpace.toJSON(), timestamp: 0 },
  });
}

/** Null: it has none yet. */
function currentFrame(video: HTMLVideoElement): VideoFrame | null {
  try {
    return new VideoFrame(video);
  } catch {
    return null;
  }
}
