import { correction, generate } from 'lean-qr';
import { PAPER, type QrTheme, qrArt } from '../../../src/shared/qr-art.ts';

/** By itself the picture is as small as a phone can still read it off a screen. */
const PIXELS_PER_MODULE = 5;

/** A QR code as a data URL, sharp at any size. Throws when the link is too long for one. */
export function liveQueueQrImage(link: string, theme: QrTheme): string {
  const code = generate(link, { minCorrectionLevel: correction.M, maxCorrectionLevel: correction.M });
  const { size, tiles, ink } = qrArt(code, theme);
  const drawn = tiles.map(
    ({ x, y, width, height, radius, paper }) =>
      `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}"${paper ? ` fill="${PAPER}"` : ''}/>`,
  );
  const across = size * PIXELS_PER_MODULE;
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${across}" height="${across}" viewBox="0 0 ${size} ${size}" fill="${ink}"><path fill="${PAPER}" d="M0 0h${size}v${size}H0z"/>${drawn.join('')}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}
