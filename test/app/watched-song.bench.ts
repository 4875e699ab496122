/*
 * Measures how many pictures of a playing song the display loses while the host's preview shows it
 * and a second viewer reads the stream over HTTP. The song starts with the preview off; the work
 * handed to `lostPictures` then turns the preview on and opens the stream. The report sets the
 * losses during that work beside those without it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { prepareNight } from './karaoke-night.ts';
import { lostPictures, STRETCH_MS } from './lost-pictures.ts';
import { startApp } from './start-app.ts';

const PORT = 4762;

export const onlyWhenNamed = true;

/** How many pictures of a playing song are lost while the host's preview shows it and a browser elsewhere watches. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-watched-'));
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 120, size: '1920x1080' }],
    requests: [['Ana', 'a']],
    settings: { singerScreenEnabled: true, singerScreenPort: PORT },
  });
  const screens = [
    { width: 1440, height: 900 },
    { width: 1920, height: 1080 },
  ];
  const app = await startApp({ profile, screens });
  try {
    const { host } = app;
    const display = await app.display();
    const showPreview = (preview: boolean) =>
      host.evaluate(async (shown) => {
        const { settings } = await qmr.getSettings();
        await qmr.saveSettings({ hostVisiblePanels: { ...settings.hostVisiblePanels, preview: shown } });
      }, preview);
    await showPreview(false);
    await host.evaluate(() => qmr.openDisplay());
    await host.evaluate(() => qmr.playPause());
    // A position beyond one second shows that the song is really running, and not still loading,
    // before anything is counted.
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    let bytes = 0;
    const lost = await lostPictures(display, async () => {
      await showPreview(true);
      // Another computer would decode what comes.
      const viewer = get({ port: PORT, path: '/stream' }, (stream) => {
        // Listening for data keeps the stream flowing. The bytes are counted and dropped, so this
        // process spends nothing on decoding.
        stream.on('data', ({ length }: Buffer) => {
          bytes += length;
        });
        // Destroying the request can break off the response, and an error event without a listener
        // would be thrown.
        stream.on('error', () => {});
      });
      await wait(STRETCH_MS);
      viewer.destroy();
      await showPreview(false);
    });
    report(
      'pictures lost while the host’s preview and a browser elsewhere show the song',
      lost.beside,
      '%',
      `${lost.alone.toFixed(1)} % without; ${(bytes / 2 ** 20).toFixed(0)} MB sent`,
    );
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}
