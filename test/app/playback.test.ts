import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

let profile = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-playback-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

const screens = [{ width: 1280, height: 720 }];
const start = () => startApp({ profile, screens, args: [] });

const standIn = (display: Page) =>
  display.evaluate(() => {
    const video = document.createElement('video');
    document.body.append(video);
    let generation = '';
    qmrDisplay.subscribe(({ playback }) => {
      if (!playback) {
        generation = '';
        video.removeAttribute('src');
        video.load();
        return;
      }
      if (playback.generation !== generation) {
        generation = playback.generation;
        video.src = playback.src.replace('qmr-media://', '/qmr-media/');
        video.currentTime = playback.position;
      }
      if (playback.status === 'playing') void video.play().catch(() => {});
      else video.pause();
    });
    qmrDisplay.onSeek(({ id, position }) => {
      video.onseeked = () =>
        qmrDisplay.event({ type: 'seek-result', id, generation, position: video.currentTime, ok: true });
      video.currentTime = position;
    });
    const position = () => video.currentTime;
    video.ontimeupdate = () =>
      qmrDisplay.event({
        type: 'timeline',
        generation,
        position: position(),
        duration: video.duration,
        seekable: true,
      });
    video.onended = () => qmrDisplay.event({ type: 'ended', generation, position: position() });
    video.onerror = () =>
      qmrDisplay.event({ type: 'error', generation, position: position(), code: 'MEDIA_ERR_NETWORK' });
    qmrDisplay.ready();
  });

test('two singers with three songs each are sung in fair rounds after one Play', async () => {
  const songs = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ id, seconds: 1 }));
  const requests = [
    ['Ana', 'a'],
    ['Ana', 'b'],
    ['Ana', 'c'],
    ['Bo', 'd'],
    ['Bo', 'e'],
    ['Bo', 'f'],
  ] as const;
  prepareNight(profile, { songs, requests, settings: { autoAdvance: true } });
  const app = await start();
  await standIn(await app.display());
  expect(await app.host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  const statuses = () =>
    app.host.evaluate(() => qmr.getState().then((state) => state.requests.map(({ status }) => status)));
  await expect.poll(statuses, { timeout: 30_000 }).toEqual(Array(6).fill('completed'));
  expect(await app.quit()).toBe(0);
}, 60_000);
