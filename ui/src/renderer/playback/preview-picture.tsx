import { useEffect, useRef } from 'react';
import type { SingerPreviewFrame } from '../../../../src/bridges/singer-preview.ts';

/**
 * An `img` would decode each picture at its full size, which takes twenty times as long, and the browser would keep all
 * that it ever showed: gigabytes in a night.
 */
export function PreviewPicture({ frame }: { readonly frame: SingerPreviewFrame }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const taken = useRef(0);
  const drawn = useRef(0);
  useEffect(() => {
    const { current } = canvas;
    if (!current) return;
    const draw = async () => {
      taken.current += 1;
      const turn = taken.current;
      const picture = await decode(frame, current.clientWidth * devicePixelRatio);
      if (turn > drawn.current) {
        drawn.current = turn;
        show(current, picture);
      }
      picture.close();
    };
    // It also tells the size at the start.
    const observer = new ResizeObserver(draw);
    observer.observe(current);
    return () => observer.disconnect();
  }, [frame]);
  return <canvas ref={canvas} role="img" aria-label="Live singer display preview" />;
}

async function decode({ image, width, height }: SingerPreviewFrame, wantedWidth: number): Promise<VideoFrame> {
  // JPEGs are decoded at whole eighths of their size, rounded down.
  const scale = Math.min(1, wantedWidth / width + 1 / 8);
  const decoder = new ImageDecoder({
    type: 'image/jpeg',
    data: Uint8Array.from(atob(image.slice(image.indexOf(',') + 1)), (letter) => letter.charCodeAt(0)),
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

function show(canvas: HTMLCanvasElement, picture: VideoFrame): void {
  const { displayWidth, displayHeight } = picture;
  if (canvas.width !== displayWidth) canvas.width = displayWidth;
  if (canvas.height !== displayHeight) canvas.height = displayHeight;
  canvas.getContext('2d', { alpha: false })?.drawImage(picture, 0, 0);
}
