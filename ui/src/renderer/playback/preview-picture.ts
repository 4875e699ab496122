import type { SingerPreviewFrame } from '../../../../src/bridges/singer-preview.ts';
import { bytesOfBase64 } from '../../components/base64.ts';
import { createFrameCanvas } from '../../components/frame-canvas.ts';
import { createNewestSave } from '../host/newest-save.ts';

export interface PreviewPicture {
  show(frame: SingerPreviewFrame): void;
  end(): void;
}

/**
 * Shows picture after picture, each as large as the canvas stands on the page. An `img` would decode them at their full
 * size, which takes twenty times as long, and the browser would keep all that it ever showed: gigabytes in a night.
 */
export function createPreviewPicture(canvas: HTMLCanvasElement): PreviewPicture {
  // Drawn from outside, the canvas changes without the page being painted.
  const putOnCanvas = createFrameCanvas(canvas.transferControlToOffscreen());
  let latest: SingerPreviewFrame | null = null;
  let width = 0;
  // A slow computer would begin each before the last is drawn, and come to nothing else.
  const draw = createNewestSave<SingerPreviewFrame>({
    async save(frame) {
      const picture = await decode(frame, width * devicePixelRatio);
      await putOnCanvas(picture);
      picture.close();
    },
    failed: reportError,
    ended() {},
  });
  const drawLatest = () => {
    if (latest && width > 0) void draw(latest);
  };
  // It also tells the size at the start.
  const observer = new ResizeObserver(([entry]) => {
    width = entry?.contentRect.width ?? 0;
    drawLatest();
  });
  observer.observe(canvas);
  return {
    show(frame) {
      latest = frame;
      drawLatest();
    },
    end: () => observer.disconnect(),
  };
}

async function decode({ image, width, height }: SingerPreviewFrame, wantedWidth: number): Promise<VideoFrame> {
  // JPEGs are decoded at whole eighths of their size, rounded down.
  const scale = Math.min(1, wantedWidth / width + 1 / 8);
  const decoder = new ImageDecoder({
    type: 'image/jpeg',
    data: bytesOfBase64(image.slice(image.indexOf(',') + 1)),
    desiredWidth: Math.ceil(width * scale),
    desiredHeight: Math.ceil(height * scale),
  });
  try {
    const { image: picture } = await decoder.decode();
    return picture;
  } finally {
    decoder.close();
  }
}
