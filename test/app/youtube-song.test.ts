import { existsSync, mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { testsInVenue } from '../fixtures/private-network.ts';
import { standInYtDlp } from '../fixtures/stand-in-yt-dlp.ts';
import { prepareNight, songFile } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const patiently = { timeout: 60_000 };

testsInVenue(import.meta.filename, () => {
  test('a video that was on its way when the application died comes after the next start, and is sung', async () => {
    const profile = realpathSync(mkdtempSync(join(tmpdir(), 'melvane-youtube-')));
    onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
    const lineWorks = join(profile, 'line-works');
    const ytDlpExecutable = standInYtDlp(
      profile,
      `echo "QMR_ID:$id"; echo part > video.mp4.part
      while [ ! -e '${lineWorks}' ]; do sleep 0.1; done
      cp '${songFile(profile, 'a')}' video.mp4`,
    );
    const cache = join(profile, 'videos');
    const settings = { ytDlpExecutable, karaokeNerdsCacheDirectory: cache };
    prepareNight(profile, { songs: [{ id: 'a', seconds: 1 }], requests: [], settings });
    const start = async () => {
      const app = await startApp({ profile, screens: [{ width: 1280, height: 800 }] });
      onTestFinished(app.kill);
      return app;
    };
    const files = () => (existsSync(cache) ? readdirSync(cache, { recursive: true, encoding: 'utf8' }) : []);

    const first = await start();
    await first.host.evaluate(async () => {
      const added = await qmr.addYouTube({ url: 'https://youtu.be/umbrellas17', title: 'Umbrellas', artist: 'Lo' });
      if (!added.ok) throw new Error(added.error);
      await qmr.command({ type: 'addSinger', singer: { id: 's1', name: 'Ana' } });
      await qmr.command({ type: 'request', requestId: 'r1', singerId: 's1', versionId: added.versionId });
    });
    await expect.poll(() => files().some((name) => name.endsWith('video.mp4.part')), patiently).toBe(true);
    await first.kill();

    writeFileSync(lineWorks, '');
    const { host, quit } = await start();
    const video = 'youtube/Lo/Lo - Umbrellas.mp4';
    await expect.poll(() => files().sort(), patiently).toEqual(['youtube', 'youtube/Lo', video, `${video}.qmr.json`]);
    await expect.poll(() => host.evaluate(() => qmr.getComingSongs()), patiently).toEqual({});
    expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
    const status = () => host.evaluate(() => qmr.getState().then(({ requests }) => requests[0]?.status));
    await expect.poll(status, patiently).toBe('completed');
    expect(await quit()).toBe(0);
  });
});
