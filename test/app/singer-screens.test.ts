/*
 * Follows the singer's picture to two places besides the singer display: the preview in the host's
 * window and a stream over HTTP. The port is occupied at first, so that sharing fails and has to
 * be retried. Then a song plays, the preview is watched and closed, and the stream is counted and
 * cut, to show that the picture is made only while one of them is looked at.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, get, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { click, find } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const patiently = { timeout: 30_000 };

test('the host and a browser elsewhere see the song while the singer display is hidden, and only while they look', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-mirror-'));
  // These run in reverse order: the application, registered later, is killed before its folder
  // goes.
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  // Port 0 lets the system choose a free one, which this server then keeps from the application.
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 120 }],
    requests: [['Ana', 'a']],
    settings: { singerScreenPort: port },
  });
  const app = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
  onTestFinished(app.kill);
  const { host } = app;
  await app.display();

  await click(host, 'Dada Rorav', 'button');
  await host.locator('details:has([aria-label="LAN singer screens"]) > summary').click();
  await click(host, 'Start Singer-Screen Sharing', 'button');
  await find(host, 'Retry Sharing', 'button');
  expect(await host.$eval('[role=alert]', (alert) => alert.textContent)).toContain('could not be opened');
  other.close();
  // Until the server has really closed, a retry would fail again.
  await once(other, 'close');
  await click(host, 'Retry Sharing', 'button');
  await find(host, 'Copy Link', 'button');

  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  const preview = 'canvas[aria-label="Live singer display preview"]';
  const seen = () => host.$eval(preview, (picture) => (picture as HTMLCanvasElement).toDataURL());
  await host.waitForSelector(preview);
  const first = await seen();
  // Two different pictures prove that the preview moves.
  await expect.poll(seen, patiently).not.toBe(first);

  const asked = get({ port, path: '/stream' });
  const [stream]: IncomingMessage[] = await once(asked, 'response');
  // Cutting the request later raises an error on the stream, which would end the test run if
  // nobody listened.
  stream?.on('error', () => {});
  let bytes = 0;
  stream?.on('data', ({ length }: Buffer) => {
    bytes += length;
  });
  await host.evaluate(async () => {
    const { settings } = await qmr.getSettings();
    await qmr.saveSettings({ hostVisiblePanels: { ...settings.hostVisiblePanels, preview: false } });
  });
  const before = bytes;
  // Counted from after the preview was closed: 100,000 further bytes show that the stream goes on
  // without it.
  await expect.poll(() => bytes, patiently).toBeGreaterThan(before + 100_000);
  expect(await host.evaluate(() => qmr.getSingerPreview())).not.toBe(null);
  asked.destroy();
  // With the panel closed and the stream cut nobody looks any more, and the picture stops.
  await expect.poll(() => host.evaluate(() => qmr.getSingerPreview()), patiently).toBe(null);
  expect(await app.quit()).toBe(0);
});
