/*
 * Measures the time until a song's picture moves: by file size, after the end of another song, and
 * after a silence. A watcher on the singer display notes when playback was ordered, when a picture
 * first moved and when a song ended. The measurements start songs through the host's bridge and
 * take these notes from the page. The watcher must be in place before the first song starts. The
 * pages' times are comparable because they add the time origin to the page's own clock.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { median } from '../fixtures/median.ts';
import { prepareNight } from './karaoke-night.ts';
import { prepareLargeNight } from './large-night.ts';
import { startApp } from './start-app.ts';

/** They make files of so many MB. */
const SONGS = [
  { id: '30', seconds: 69 },
  { id: '100', seconds: 230 },
  { id: '200', seconds: 460 },
];
/**
 * Each size is played this often; with three sizes that makes 15 songs.
 */
const ROUNDS = 5;

/**
 * As long as the song of 100 MB above.
 */
const SONG_SECONDS = 230;
const SILENCE_MS = 20_000;

export default async function (report: Report): Promise<void> {
  await measureSizes(report);
  await measureNight(report);
}

/** From Play to the moving picture, which comes after the whole file was read. */
async function measureSizes(report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-frame-'));
  // The sizes take turns, 30, 100, 200 and again from 30, so a slow spell doesn't hit one size
  // alone. The round in the singer's name makes each name different.
  const requests = Array.from({ length: ROUNDS }, (_, round) =>
    SONGS.map(({ id }) => [`${id}, ${round}`, id] as const),
  );
  // With these off, a song starts only when it is asked for, which the measured time relies on.
  const settings = { autoAdvance: false, autoBumper: false, bumperOnLaunch: false };
  prepareNight(profile, { songs: SONGS, requests: requests.flat(), settings });
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const display = await app.display();
    await watchPictures(display);
    const took = new Map(SONGS.map(({ id }) => [id, [] as number[]]));
    // Goes through the requests in the order they were queued, so each time is booked under the
    // size that was played.
    for (const [, id] of requests.flat()) {
      const { clickedAt, movedAt } = await play(app.host, display);
      took.get(id)?.push(movedAt - clickedAt);
      // Ends the song at once, so the next call to play starts the next request instead of pausing
      // this one.
      await app.host.evaluate(async () => {
        const { generation } = await qmr.getTimeline();
        await qmr.command({ type: 'skip', generationId: generation ?? '', confirmed: true });
      });
    }
    for (const [id, times] of took) {
      const beside = `median of ${ROUNDS}, best ${Math.min(...times).toFixed(0)} ms`;
      report(`from Play to the moving picture, ${id} MB`, median(times), 'ms', beside);
    }
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

/** From Play, and from the end of one song, to the moving picture: with 50,000 songs, and files of 100 MB. */
async function measureNight(report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-frame-'));
  prepareLargeNight(profile, { state: largeShow(), seconds: SONG_SECONDS, settings: { autoAdvance: true } });
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const { host } = app;
    const display = await app.display();
    await watchPictures(display);
    // The host window has read its library.
    await host.evaluate(() => new Promise((resolve) => void requestIdleCallback(resolve)));

    // The first figure begins when the display is told to play, the second when the host clicks.
    // Their difference is the time before the order, with the check of the file.
    const first = await play(host, display);
    report('from Play to the moving picture, file checked', first.movedAt - first.startedAt, 'ms', null);
    report('  with the check of 100 MB', first.movedAt - first.clickedAt, 'ms', null);
    const gaps: number[] = [];
    for (let song = 0; song < 5; song += 1) {
      // Jumps to second 229 of 230, so the song ends by itself a second later. The generation is
      // read anew on each try, because it changes with the song and a seek can be refused until
      // the new one is ready.
      await host.waitForFunction(
        async (position) => {
          const { generation } = await qmr.getTimeline();
          return (await qmr.seek({ generation: generation ?? '', position })).ok;
        },
        { polling: 50 },
        SONG_SECONDS - 1,
      );
      // The picture is awaited first. By then the song before has ended, and its end is the last
      // one noted.
      const movedAt = await nextPicture(display);
      gaps.push(movedAt - (await watchedOn(display)).endedAt);
    }
    // The slowest gap is reported, not the median, because a single long pause is already noticed
    // in the room.
    report('from one song’s end to the next one’s picture', Math.max(...gaps), 'ms', 'slowest of 5, 100 MB each');

    await host.evaluate(() => qmr.command({ type: 'stop' }));
    await wait(SILENCE_MS);
    const late = await play(host, display);
    report('from Play to the moving picture after 20 s of silence', late.movedAt - late.startedAt, 'ms', null);
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

async function play(host: Page, display: Page) {
  // The call isn't awaited: the time is taken right after the click, not after its answer.
  const clickedAt = await host.evaluate(() => {
    void qmr.playPause();
    return performance.timeOrigin + performance.now();
  });
  const movedAt = await nextPicture(display);
  // Read only after the picture has moved, so it belongs to this song and not to the one before.
  return { clickedAt, movedAt, startedAt: (await watchedOn(display)).startedAt };
}

interface Watched {
  /** The singer display was told to play, which comes right after the check of the file. */
  startedAt: number;
  /**
   * A waiting line: the watcher adds at the end, and each reader takes the oldest away.
   */
  movedAt: number[];
  /**
   * Only the latest end is kept.
   */
  endedAt: number;
}

/** Notes when the picture of each song has begun to move, and when a song ends. */
async function watchPictures(display: Page): Promise<void> {
  await display.evaluate(() => {
    const watched: Watched = { startedAt: 0, movedAt: [], endedAt: 0 };
    // Kept on the page itself, where the later calls find it.
    Object.assign(globalThis, { watched });
    const now = () => performance.timeOrigin + performance.now();
    let generation = '';
    qmrDisplay.subscribe(({ playback }) => {
      // Only a new generation counts as a start; further messages about the same song leave the
      // time alone. Without playback the generation is cleared.
      if (playback && playback.generation !== generation) watched.startedAt = now();
      generation = playback?.generation ?? '';
    });
    // It may have been told to play before it stands on the page.
    const follow = (video: HTMLVideoElement) => {
      // The callback runs once per request, so it asks again until a picture lies past time 0. The
      // still first picture doesn't count. After that it stops, which leaves one time for each
      // video element.
      const look: VideoFrameRequestCallback = (_, { mediaTime }) => {
        if (mediaTime > 0) watched.movedAt.push(now());
        else video.requestVideoFrameCallback(look);
      };
      video.requestVideoFrameCallback(look);
    };
    for (const video of document.querySelectorAll('video')) follow(video);
    // Video elements that are added later are followed too, not just those found above.
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
        if (node instanceof HTMLVideoElement) follow(node);
      }
    }).observe(document, { childList: true, subtree: true });
    // The ended event doesn't bubble, so it is caught on its way down, in the capture phase.
    document.addEventListener(
      'ended',
      (event) => {
        if (event.target instanceof HTMLVideoElement) watched.endedAt = now();
      },
      true,
    );
  });
}

/**
 * Waits for a time and removes it, so no picture is counted twice. While the list is empty, shift
 * gives undefined and the wait goes on.
 */
async function nextPicture(display: Page): Promise<number> {
  const moved = await display.waitForFunction(
    () => (globalThis as unknown as { watched: Watched }).watched.movedAt.shift(),
    { polling: 20 },
  );
  return Number(await moved.jsonValue());
}

/**
 * Gives a copy from the page; what the watcher notes later doesn't appear in it.
 */
function watchedOn(display: Page): Promise<Watched> {
  return display.evaluate(() => (globalThis as unknown as { watched: Watched }).watched);
}
