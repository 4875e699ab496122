import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { isInVenue } from '../fixtures/private-network.ts';
import { standInYtDlp } from '../fixtures/stand-in-yt-dlp.ts';
import { prepareNight, songFile } from './karaoke-night.ts';
import { lostPictures } from './lost-pictures.ts';
import { startApp } from './start-app.ts';

const LONG_SONG_BYTES = 2 ** 30;

/** How many pictures of a playing song are lost while a long video is written, brought together with its sound and read. */
export default async function (report: Report): Promise<void> {
  if (!isInVenue('app/download')) return;
  const profile = mkdtempSync(join(tmpdir(), 'melvane-download-'));
  const long = join(profile, 'long.mp4');
  const ytDlpExecutable = standInYtDlp(
    profile,
    `echo "QMR_ID:$id"; cp '${long}' video.f137.mp4 && ffmpeg -v error -i video.f137.mp4 -c copy video.mp4`,
  );
  const settings = { ytDlpExecutable, karaokeNerdsCacheDirectory: join(profile, 'videos') };
  prepareNight(profile, { songs: [{ id: 'a', seconds: 120 }], requests: [['Ana', 'a']], settings });
  const song = songFile(profile, 'a');
  const times = String(Math.ceil(LONG_SONG_BYTES / statSync(song).size));
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', times, '-i', song, '-c', 'copy', long]);

  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const display = await app.display();
    await app.host.evaluate(() => qmr.playPause());
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    let downloads = 0;
    let saved = 0;
    const lost = await lostPictures(display, async () => {
      downloads += 1;
      const id = String(downloads).padStart(11, '_');
      await app.host.evaluate(async (url) => {
        const added = await qmr.addYouTube({ url, title: `Long ${url}`, artist: '' });
        if (added.ok) await qmr.youtubeDownloads.start(added.versionId);
      }, id);
      return async () => {
        const job = await app.host.evaluate(async () => {
          const status = await qmr.youtubeDownloads.status();
          if (status.job) await qmr.youtubeDownloads.cancel(status.job.id);
          return status.job;
        });
        if (job?.phase === 'completed') saved += 1;
      };
    });
    const without = `${lost.alone.toFixed(1)} % without; ${saved} of ${downloads} downloads came to their end`;
    report('pictures lost while 1 GB is downloaded', lost.beside, '%', without);
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}
