import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { prepareLargeNight } from './large-night.ts';
import { startApp } from './start-app.ts';

/** Makes a file of 100 MB. */
const SONG_SECONDS = 230;
const SILENCE_MS = 60_000;

/** From Play, and from the end of one song, to the moving picture: with 50,000 songs, and files of 100 MB. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-frame-'));
  prepareLargeNight(profile, { state: largeShow(), seconds: SONG_SECONDS, settings: { autoAdvance: true } });
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const { host } = app;
    const display = await app.display();
    await watchPictures(display);
    // The host window has read its library.
    await host.evaluate(() => new Promise((resolve) => void requestIdleCallback(resolve)));
    const play = async () => {
      const clickedAt = await host.evaluate(() => {
        void qmr.playPause();
        return performance.timeOrigin + performance.now();
      });
      const movedAt = await nextPicture(display);
      return { clickedAt, movedAt, startedAt: (await watchedOn(display)).startedAt };
    };

    const first = await play();
    report('from Play to the moving picture, file checked', first.movedAt - first.startedAt, 'ms', null);
    report('  with the check of 100 MB', first.movedAt - first.clickedAt, 'ms', null);
    const gaps: number[] = [];
    for (let song = 0; song < 5; song += 1) {
      await host.waitForFunction(
        async (position) => {
          const { generation } = await qmr.getTimeline();
          return (await qmr.seek({ generation: generation ?? '', position })).ok;
        },
        { polling: 50 },
        SONG_SECONDS - 1,
      );
      const movedAt = await nextPicture(display);
      gaps.push(movedAt - (await watchedOn(display)).endedAt);
    }
    report('from one song’s end to the next one’s picture', Math.max(...gaps), 'ms', 'slowest of 5, 100 MB each');

    await host.evaluate(() => qmr.command({ type: 'stop' }));
    await wait(SILENCE_MS);
    const late = await play();
    report('from Play to the moving picture after a minute of silence', late.movedAt - late.startedAt, 'ms', null);
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

interface Watched {
  /** The singer display was told to play, which comes right after the check of the file. */
  startedAt: number;
  movedAt: number[];
  endedAt: number;
}

/** Notes when the picture of each song has begun to move, and when a song ends. */
async function watchPictures(display: Page): Promise<void> {
  await display.evaluate(() => {
    const watched: Watched = { startedAt: 0, movedAt: [], endedAt: 0 };
    Object.assign(globalThis, { watched });
    const now = () => performance.timeOrigin + performance.now();
    let generation = '';
    qmrDisplay.subscribe(({ playback }) => {
      if (playback && playback.generation !== generation) watched.startedAt = now();
      generation = playback?.generation ?? '';
    });
    const videoOf = ({ target }: Event) => target instanceof HTMLVideoElement && target;
    document.addEventListener(
      'play',
      (event) => {
        const video = videoOf(event);
        if (!video) return;
        const look: VideoFrameRequestCallback = (_, { mediaTime }) => {
          if (mediaTime > 0) watched.movedAt.push(now());
          else video.requestVideoFrameCallback(look);
        };
        video.requestVideoFrameCallback(look);
      },
      true,
    );
    document.addEventListener(
      'ended',
      (event) => {
        if (videoOf(event)) watched.endedAt = now();
      },
      true,
    );
  });
}

async function nextPicture(display: Page): Promise<number> {
  const moved = await display.waitForFunction(
    () => (globalThis as unknown as { watched: Watched }).watched.movedAt.shift(),
    { polling: 20 },
  );
  return Number(await moved.jsonValue());
}

function watchedOn(display: Page): Promise<Watched> {
  return display.evaluate(() => (globalThis as unknown as { watched: Watched }).watched);
}
