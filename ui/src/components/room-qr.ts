import type { QrTheme } from '../../../src/shared/qr-art.ts';
import { liveQueueQrImage } from './live-queue-qr-image.ts';

/** The QR code of the room's link as a data URL. Null: there is no link, or it is too long for a code. */
export function roomQrImage(link: string | null, theme: QrTheme): string | null {
  try {
    return link && liveQueueQrImage(link, theme);
  } catch {
    return null;
  }
}

/** Keeps the box on a screen of the room as its link is, and drawn only when that changes. `box` goes without a code. */
export function createRoomQrBox(
  box: HTMLElement,
  picture: HTMLImageElement,
): (link: string | null, theme: QrTheme) => void {
  let shown = '';
  return (link, theme) => {
    const wanted = link ? `${theme}:${link}` : '';
    if (wanted === shown) return;
    shown = wanted;
    const image = roomQrImage(link, theme);
    box.hidden = image === null;
    if (image === null) picture.removeAttribute('src');
    else picture.src = image;
  };
}
