import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { prepareNight } from './karaoke-night.ts';
import { lostPictures } from './lost-pictures.ts';
import { startApp } from './start-app.ts';

/** How many pictures of a playing song are lost while the host's preview shows it. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-watched-'));
  prepareNight(profile, { songs: [{ id: 'a', seconds: 120 }], requests: [['Ana', 'a']], settings: {} });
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
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    const lost = await lostPictures(display, async () => {
      await showPreview(true);
      return () => showPreview(false);
    });
    report(
      'pictures lost while the host’s preview shows the song',
      lost.beside,
      '%',
      `${lost.alone.toFixed(1)} % without`,
    );
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}
