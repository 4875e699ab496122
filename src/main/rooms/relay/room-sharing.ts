/*
 * Hands the room's current link to the desktop, as an address to open, as text or as a QR picture.
 * Each action asks for the link anew, and without one it rejects before anything is opened or the
 * clipboard changes.
 */
import { resolveMelvaneTheme } from '../../../domain/settings/workspace.ts';
import { encodePng } from '../../../machine/encode-png.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import { liveQueueQrBitmap } from '../live-queue-qr-bitmap.ts';

/** Passes the room's link on. Each fails with its sentence while there is none. */
export interface RoomSharing {
  openLink(): Promise<void>;
  copyLink(): Promise<void>;
  copyQr(): Promise<void>;
}

/** `link`: of this moment; null: nobody could join. */
export function createRoomSharing(running: Running, link: () => string | null): RoomSharing {
  // Called only inside async methods, so its throw reaches their callers as a rejected promise.
  const currentLink = () => {
    const current = link();
    if (current === null) throw new Refusal('Start Dada Rorav to share its URL.');
    return current;
  };
  return {
    async openLink() {
      await running.desktop.programs.openAddress(currentLink());
    },
    async copyLink() {
      await running.desktop.clipboard.writeText(currentLink());
      // Comes after the awaited write: when that fails, no success is shown.
      running.showNotice('Dada Rorav URL copied.', 'success');
    },
    async copyQr() {
      const { clipboard, colourScheme } = running.desktop;
      // Read at each copy, so a changed appearance counts from the next picture on.
      const theme = resolveMelvaneTheme(running.settings.appearance, colourScheme.prefersDark);
      const { width, pixels } = liveQueueQrBitmap(currentLink(), theme);
      await clipboard.writePng(encodePng(width, pixels));
      running.showNotice('Dada Rorav QR code copied.', 'success');
    },
  };
}
