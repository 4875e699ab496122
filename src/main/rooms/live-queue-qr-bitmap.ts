import { correction, generate } from 'lean-qr';
import { PAPER, type QrTheme, qrArt } from '../../shared/qr-art.ts';

const PIXELS_PER_MODULE = 8;

export interface QrBitmap {
  /** In pixels; it is square. */
  readonly width: number;
  /** Blue, green, red and alpha of each. */
  readonly pixels: Uint8Array;
}

/** A QR code for the clipboard, painted without help from a page. Throws when the link is too long for one. */
export function liveQueueQrBitmap(link: string, theme: QrTheme): QrBitmap {
  const code = generate(link, { minCorrectionLevel: correction.M, maxCorrectionLevel: correction.M });
  const { size, tiles, ink } = qrArt(code, theme);
  const width = size * PIXELS_PER_MODULE;
  const pixels = new Uint32Array(width * width).fill(pixelOf(PAPER));
  for (const tile of tiles) {
    const [left, top, across, down, radius] = [tile.x, tile.y, tile.width, tile.height, tile.radius].map(
      (modules) => modules * PIXELS_PER_MODULE,
    ) as [number, number, number, number, number];
    const colour = pixelOf(tile.paper ? PAPER : ink);
    for (let y = 0; y < down; y++) {
      const beyondY = beyondCorner(y, down, radius);
      for (let x = 0; x < across; x++) {
        if (beyondCorner(x, across, radius) ** 2 + beyondY ** 2 > radius ** 2) continue;
        pixels[(top + y) * width + left + x] = colour;
      }
    }
  }
  return { width, pixels: new Uint8Array(pixels.buffer) };
}

/** How far the middle of a pixel lies in the rounded end of its line; 0 between the ends. */
function beyondCorner(place: number, length: number, radius: number): number {
  return Math.max(radius - place - 0.5, place + 0.5 - (length - radius), 0);
}

/** Every computer that the application runs on keeps the lowest byte first, so blue comes first. */
function pixelOf(colour: string): number {
  return (0xff000000 | Number.parseInt(colour.slice(1), 16)) >>> 0;
}
