/*
 * Compares the pictures that a playing song loses during a large download with those lost without
 * one. A shell script takes the place of yt-dlp and copies a prepared file, so the network plays
 * no part in the result. Each download is added and started through the host's bridge, and is
 * awaited until its job is completed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { median } from '../fixtures/median.ts';
import { isInVenue } from '../fixtures/private-network.ts';
import { standInYtDlp } from '../fixtures/stand-in-yt-dlp.ts';
import { makeSong, prepareNight } from './karaoke-night.ts';
import { lostPictures } from './lost-pictures.ts';
import { startApp } from './start-app.ts';

/** It makes a file of 1 GB. */
const VIDEO_SECONDS = 2_200;
/** Three of them fit into the song. */
const LONGEST_DOWNLOAD_MS = 240_000;

export const onlyWhenNamed = true;

/** How many pictures of a playing song are lost while a long video is written, brought together with its sound and read. */
export default async function (report: Report): Promise<void> {
  // Elsewhere the benchmark ends without a report.
  if (!isInVenue('app/download')) return;
  const profile = mkdtempSync(join(tmpdir(), 'melvane-download-'));
  const long = join(profile, 'long.mp4');
  // The copy stands for the download. ffmpeg then writes the file once more without encoding it
  // again, so the load is mostly reading and writing.
  const ytDlpExecutable = standInYtDlp(
    profile,
    `echo "QMR_ID:$id"; cp '${long}' video.f137.mp4 && ffmpeg -v error -i video.f137.mp4 -c copy video.mp4`,
  );
  const settings = { ytDlpExecutable, karaokeNerdsCacheDirectory: join(profile, 'videos') };
  // The song has to outlast the downloads: three of the longest take 3 × 240 = 720 of its 900
  // seconds.
  prepareNight(profile, { songs: [{ id: 'a', seconds: 900, size: '1920x1080' }], requests: [['Ana', 'a']], settings });
  // The script copies this file, so it must exist before the first download.
  makeSong(long, { id: 'long', seconds: VIDEO_SECONDS });

  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const display = await app.display();
    await app.host.evaluate(() => qmr.playPause());
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    const seconds: number[] = [];
    const lost = await lostPictures(display, async () => {
      const start = performance.now();
      // Eleven characters, different for each download: ten underscores and 0, then ten
      // underscores and 1.
      const id = String(seconds.length).padStart(11, '_');
      await app.host.evaluate(async (url) => {
        const added = await qmr.addYouTube({ url, title: `Long ${url}`, artist: '' });
        if (!added.ok) throw new Error('The video can’t be added.');
        await qmr.youtubeDownloads.start(added.versionId);
      }, id);
      await app.host.waitForFunction(
        async () => {
          const { job } = await qmr.youtubeDownloads.status();
          if (job?.phase === 'failed') throw new Error(job.message);
          return job?.phase === 'completed';
        },
        { polling: 100, timeout: LONGEST_DOWNLOAD_MS },
      );
      // Added only after the download is completed, because the length of the list also gives the
      // next id.
      seconds.push((performance.now() - start) / 1000);
    });
    const took = `${lost.alone.toFixed(1)} % without; each download took ${median(seconds).toFixed(0)} s`;
    report('pictures lost while a video of 1 GB is downloaded', lost.beside, '%', took);
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}
