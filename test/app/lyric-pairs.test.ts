/*
 * Imports a lyric disc with its sound through the host's window, plays it and looks at the pixels
 * that the display shows. It then starts a second, very long conversion, kills the application in
 * the middle of it and starts it again on the same profile. The folder `cdg-library` in the
 * profile ties the checks together: `tracks` lists what lies in it, `converting` finds processes
 * that work on it.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { cdgDisc, writeTone } from '../../src/main/library/lyric-pairs/pairs.fixture.ts';
import { mouse } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let home = '';
let app: StartedApp | null = null;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'melvane-pairs-'));
  vi.stubEnv('HOME', home);
});
afterEach(async () => {
  await app?.kill();
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/** Conversions get only what the rest of the computer leaves them: these are small. */
const patiently = { timeout: 240_000 };

const start = () => startApp({ profile: join(home, 'profile'), screens: [{ width: 1440, height: 900 }] });
const tracks = () => readdirSync(join(home, 'profile/cdg-library'));
/**
 * With -f, pgrep compares whole command lines, so a process counts when it was given a path in
 * this folder. The output is empty when there is none.
 */
const converting = () => spawnSync('pgrep', ['-f', join(home, 'profile/cdg-library')], { encoding: 'utf8' }).stdout;

test('a disc that the host picks is sung the same evening, and a crash leaves no conversion behind', async () => {
  mkdirSync(join(home, 'Discs'));
  writeTone(join(home, 'Discs/Ida Pell - Fog.mp3'), 4);
  // A blue ground, and from 0.3 seconds on a white box in the middle. A disc's picture has 50
  // columns and 18 rows, so its centre, column 25 and row 9, lies within columns 20 to 29 and rows
  // 7 to 10.
  const steps = [
    {
      at: 0,
      colours: [
        [0, 0, 15],
        [15, 15, 15],
      ],
    },
    { at: 0, fill: 0 },
    { at: 0.3, colour: 1, column: 20, row: 7, columns: 10, rows: 4 },
  ] as const;
  writeFileSync(join(home, 'Discs/Ida Pell - Fog.cdg'), cdgDisc(4, steps));
  // Twenty minutes of sound keep the conversion busy long enough to be killed halfway.
  writeTone(join(home, 'Discs/Long.mp3'), 1200);
  writeFileSync(join(home, 'Discs/Long.lrc'), '[00:00]Hey');
  prepareNight(join(home, 'profile'), { songs: [], requests: [], settings: { lyricBackdrop: 'none' } });

  app = await start();
  const { host } = app;
  await host.waitForSelector('main h2');
  await mouse.chooseFromMenu(host, 'File', 'Import CD+G / LRC / ZIP…');
  await mouse.chooseFile(host, 'Discs/Ida Pell - Fog.cdg', 'Import');
  const status = () => host.evaluate(() => qmr.cdg.status());
  await expect.poll(status, patiently).toMatchObject({ phase: 'completed', outcome: 'imported' });
  const display = await app.display();
  await host.evaluate(async () => {
    const [version] = (await qmr.getState()).versions;
    await qmr.command({ type: 'request', requestId: 'wish', singerId: null, versionId: version?.id ?? '' });
    await qmr.playPause();
  });
  /** The middle of the picture, and a place where the disc is empty. */
  const seen = await display.waitForFunction(
    () => {
      // Null makes the page look again. At 0.8 seconds the box, due at 0.3, has long been drawn.
      const video = document.querySelector('video');
      const drawing = new OffscreenCanvas(64, 36).getContext('2d', { willReadFrequently: true });
      if (!video || !drawing || video.currentTime < 0.8) return null;
      drawing.drawImage(video, 0, 0, 64, 36);
      return [32, 10].map((column) => [...drawing.getImageData(column, 18, 1, 1).data.subarray(0, 3)]);
    },
    { polling: 20, ...patiently },
  );
  const [word = [], behind = []] = (await seen.jsonValue()) ?? [];
  // The darkest of the three channels is bright, so the point is white. Video compression shifts
  // colours a little, hence limits instead of exact values.
  expect(Math.min(...word)).toBeGreaterThan(230);
  expect(behind[2]).toBeGreaterThan(200);

  await mouse.chooseFromMenu(host, 'File', 'Import CD+G / LRC / ZIP…');
  await mouse.chooseFile(host, 'Long.lrc', 'Import');
  await expect.poll(converting, patiently).not.toBe('');
  // The finished track of the first disc and the one just begun.
  expect(tracks()).toHaveLength(2);
  await app.kill();
  await expect.poll(converting).toBe('');
  app = await start();
  // The next start clears away what the killed conversion left and keeps the finished track.
  await expect.poll(tracks, patiently).toHaveLength(1);
  expect((await app.host.evaluate(() => qmr.getState())).versions).toMatchObject([
    { artist: 'Ida Pell', title: 'Fog' },
  ]);
});
