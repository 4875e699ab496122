/*
 * Runs the application against a local catalog service, queues one of its two songs for a singer
 * and stars a song, all by keys. It then quits and starts again on the same profile, this time
 * without the variables that lead to the service. Both songs must still be found there, so what
 * the second run shows has to come from the profile.
 */
import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { makeResources } from '../fixtures/packaged-resources.ts';
import { json } from '../service/exchange.ts';
import { startService } from '../service/service.ts';
import { click, find, findAndQueue, goTo } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const SCREENS = [{ width: 1440, height: 900 }];

test('songs of the catalog are queued and starred by keys, and stay with their brand when the application starts anew', async () => {
  const folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-found-'));
  onTestFinished(folder.remove);
  await using service = await startService({ names: [], port: 0 });
  // The ids come out as harbour_000 and harbour_100, eleven characters like a real YouTube id.
  const songs = ['Harbour Moon', 'Harbour Rain'].map((title, index) => ({
    title,
    artist: 'Lo',
    brandSlug: 'oddkey',
    brandCode: 'ODD',
    brandName: 'Oddkey',
    youtubeId: `harbour_${index}00`,
    uploadDate: null,
  }));
  service.answer('/v1/catalog/public/tracks', json({ items: songs, nextCursor: null }));
  prepareNight(folder.path, { songs: [], requests: [], settings: { hostHandle: 'lanterns' } });
  // Node reads the extra certificate when the process starts, so it has to be in the environment
  // by then.
  const environment = {
    NODE_EXTRA_CA_CERTS: service.certificate,
    MELVANE_RESOURCES: makeResources(folder.path, { catalogOrigin: service.origin }),
  };
  const { host, quit, kill } = await startApp({ profile: folder.path, screens: SCREENS, environment });
  onTestFinished(kill);
  await findAndQueue(host, 'harbour', 'Harbour Rain', 'Юрій');
  // The singer dialog took the focus. An arrow key pressed before the list has it back would not
  // move the selection.
  await host.waitForSelector('[aria-label=Songs] [role=option]:focus');
  await host.keyboard.press('ArrowDown');
  await goTo(host, 'Star Harbour', 'Tab');
  await host.keyboard.press('Enter');
  await host.waitForSelector('[aria-label^="Remove Harbour"]');
  await quit();

  // Without its catalog.
  const again = await startApp({ profile: folder.path, screens: SCREENS });
  onTestFinished(again.kill);
  await find(again.host, 'Search library', 'searchbox');
  await again.host.waitForSelector('[aria-label="Singer Rotation"] ::-p-text(Юрій)');
  await click(again.host, 'Search library', 'searchbox');
  await again.host.keyboard.type('harbour');
  await again.host.waitForSelector('[aria-label^="Remove Harbour"]');
  const rows = await again.host.$$eval('[aria-label=Songs] [role=option]', (found) =>
    found.map(({ textContent }) => textContent),
  );
  expect(rows).toHaveLength(2);
  // The text of neighbouring elements is joined without a space, hence "MoonLo" or "RainLo" in the
  // pattern.
  for (const row of rows) expect(row).toMatch(/Harbour (Moon|Rain)Lo.*ODD.*Oddkey/);
});
