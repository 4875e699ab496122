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
    data: bytesOf(atob(image.slice(image.indexOf(',') + 1))),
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

/** `Uint8Array.from` would take longer than the browser needs to decode the picture. */
function bytesOf(letters: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(letters.length);
  for (let index = 0; index < letters.length; index += 1) bytes[index] = letters.charCodeAt(index);
  return bytes;
}

function show(canvas: HTMLCanvasElement, picture: VideoFrame): void {
  const { displayWidth, displayHeight } = picture;
  if (canvas.width !== displayWidth) canvas.width = displayWidth;
  if (canvas.height !== displayHeight) canvas.height = displayHeight;
  canvas.getContext('2d', { alpha: false })?.drawImage(picture, 0, 0);
}
