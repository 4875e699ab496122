/*
 * Two tests run the real application on a temporary profile, with a shell script standing in for
 * the video downloader. The script waits for a file in the profile, so the test decides when a
 * download goes on, succeeds or fails by writing that file. The first test kills the application
 * in mid-download and starts it again on the same profile. The second keeps a download waiting,
 * then lets it fail and succeed, and compares the next singer on all screens after each step.
 */
import { existsSync, mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { testsInVenue } from '../fixtures/private-network.ts';
import { standInYtDlp } from '../fixtures/stand-in-yt-dlp.ts';
import { click } from './hands.ts';
import { prepareNight, songFile } from './karaoke-night.ts';
import { startApp } from './start-app.ts';
import { openScreens, readNext } from './watch-room.ts';

const patiently = { timeout: 60_000 };

function makeProfile(): string {
  // On macOS the temporary directory is reached through a symbolic link. Resolving it gives one
  // spelling of the path for settings, scripts and comparisons.
  const profile = realpathSync(mkdtempSync(join(tmpdir(), 'melvane-youtube-')));
  // Vitest runs these hooks in reverse order. Registered before any application starts, this one
  // runs last, when the applications have been killed and no longer write here.
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  return profile;
}

/** Adds the video to the library, and asks for it in the singer's name. */
async function requestVideo(host: Page, singer: string): Promise<void> {
  await host.evaluate(async (name) => {
    // This runs in the page, so it sees nothing of the test but `name`. A throw here rejects
    // `evaluate` and fails the test. The request goes last because it needs the `versionId` from
    // this answer and the singer added next.
    const added = await qmr.addYouTube({ url: 'https://youtu.be/umbrellas17', title: 'Umbrellas', artist: 'Lo' });
    if (!added.ok) throw new Error(added.error);
    await qmr.command({ type: 'addSinger', singer: { id: name, name } });
    await qmr.command({ type: 'request', requestId: 'video', singerId: name, versionId: added.versionId });
  }, singer);
}

testsInVenue(import.meta.filename, () => {
  test('a video that was on its way when the application died comes after the next start, and is sung', async () => {
    const profile = makeProfile();
    const lineWorks = join(profile, 'line-works');
    // The script leaves a partial file, then blocks until `line-works` exists. The first
    // application therefore cannot finish the download, however slow or fast the computer is.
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
      // For the first application `kill` is called twice, by the test itself and by this hook.
      onTestFinished(app.kill);
      return app;
    };
    // The folder may not exist yet, and `readdirSync` would throw then. The recursive listing
    // holds directories too, relative to `cache`.
    const files = () => (existsSync(cache) ? readdirSync(cache, { recursive: true, encoding: 'utf8' }) : []);

    const first = await start();
    await requestVideo(first.host, 'Ana');
    // Killing earlier could hit the application before the download had begun, and the test would
    // show nothing.
    await expect.poll(() => files().some((name) => name.endsWith('video.mp4.part')), patiently).toBe(true);
    await first.kill();

    writeFileSync(lineWorks, '');
    const { host, quit } = await start();
    const video = 'youtube/Lo/Lo - Umbrellas.mp4';
    // The whole listing is compared, so a partial file left over from the killed run would fail
    // here.
    await expect.poll(() => files().sort(), patiently).toEqual(['youtube', 'youtube/Lo', video, `${video}.qmr.json`]);
    await expect.poll(() => host.evaluate(() => qmr.getComingSongs()), patiently).toEqual({});
    expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
    const status = () => host.evaluate(() => qmr.getState().then(({ requests }) => requests[0]?.status));
    await expect.poll(status, patiently).toBe('completed');
    expect(await quit()).toBe(0);
  });

  test('every screen names the same next singer, and nobody whose video has failed until it comes after all', async () => {
    const profile = makeProfile();
    const end = join(profile, 'end');
    // The script waits for `end`, then reads it: "badly" lacks the word "well" and gives exit code
    // 2, "well" gives the video.
    const ytDlpExecutable = standInYtDlp(
      profile,
      `echo "QMR_ID:$id"
      while [ ! -e '${end}' ]; do sleep 0.1; done
      grep -q well '${end}' || exit 2
      cp '${songFile(profile, 'b')}' video.mp4`,
    );
    // Ana's song lasts 300 seconds so that she is still singing during all the comparisons. Song
    // `b` is both Cem's song and the content of Bo's video.
    prepareNight(profile, {
      songs: [
        { id: 'a', seconds: 300 },
        { id: 'b', seconds: 1 },
      ],
      requests: [['Ana', 'a']],
      settings: {
        ytDlpExecutable,
        karaokeNerdsCacheDirectory: join(profile, 'videos'),
        showNextSingers: true,
        localControlEnabled: true,
      },
    });
    const screen = { width: 1280, height: 800 };
    const app = await startApp({ profile, screens: [screen, screen, screen] });
    onTestFinished(app.kill);
    const { host } = app;
    await requestVideo(host, 'Bo');
    await host.evaluate(async () => {
      await qmr.command({ type: 'addSinger', singer: { id: 'Cem', name: 'Cem' } });
      await qmr.command({ type: 'request', requestId: 'last', singerId: 'Cem', versionId: 'b' });
    });
    expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
    const screens = await openScreens(app, profile);
    const nextSinger = () => readNext(screens);
    const all = (name: string) => ({ host: name, display: name, board: name, scripts: name });

    await expect.poll(nextSinger, patiently).toEqual(all('Bo'));
    writeFileSync(end, 'badly');
    await expect.poll(nextSinger, patiently).toEqual(all('Cem'));
    // `textContent` joins the pieces without spaces. Bo is passed over as the next singer, yet his
    // entry stays in the board's list.
    expect(await screens.board.$eval('ol', ({ textContent }) => textContent)).toBe('2BoUmbrellas');
    // Written before the click: `end` already exists, so the retried script passes its loop at
    // once and must find the new word.
    writeFileSync(end, 'well');
    await click(host, 'Retry download', 'button');
    await expect.poll(nextSinger, patiently).toEqual(all('Bo'));
    await expect.poll(() => host.evaluate(() => qmr.getComingSongs()), patiently).toEqual({});
    // Asked again once nothing is on its way: the arrival of the video must not change the order.
    expect(await nextSinger()).toEqual(all('Bo'));
    expect(await app.quit()).toBe(0);
  });
});
