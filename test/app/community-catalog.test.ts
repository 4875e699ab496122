import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { testsInVenue, VENUE_ADDRESS } from '../fixtures/private-network.ts';
import { json } from '../service/exchange.ts';
import { startService } from '../service/service.ts';
import { click, find } from './hands.ts';
import { startApp } from './start-app.ts';
import { certificateFor, joinByPhone, startVenueNight, withCatalog } from './venue-night.ts';

const SONGS = '/v1/catalog/public/tracks';

testsInVenue(import.meta.filename, () => {
  test('host and guests find songs of the catalog, and what they know when its line is dead', async () => {
    const folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-catalog-'));
    onTestFinished(folder.remove);
    await using service = await startService({ names: [], port: 0 });
    const moon = { artist: 'Lo', title: 'Harbour Moon', brandSlug: '', youtubeId: 'moon_video1', uploadDate: null };
    service.answer(SONGS, json({ items: [moon], nextCursor: null }));
    const certificate = certificateFor(`IP:${VENUE_ADDRESS}`, 2);
    const environment = withCatalog(folder.path, service, certificate);
    const { host, kill, profile } = await startVenueNight(environment, { hostHandle: 'lanterns' });
    // This search must come before the service falls silent: the same word is searched again after
    // the restart.
    expect(await host.evaluate(() => qmr.searchCommunityCatalog('harbour'))).toMatchObject({ source: 'shared' });

    const phone = await joinByPhone(host, certificate);
    await click(phone, 'Search host library', 'searchbox');
    await phone.keyboard.type('moon');
    await click(phone, 'Request Harbour Moon by Lo', 'button');
    await phone.waitForSelector('[role=status]::-p-text(Request received.)');
    // The requested song has become the last version of the show and keeps a note of where it was
    // found.
    const { versions } = await host.evaluate(() => qmr.getState());
    expect(versions.at(-1)).toMatchObject({ title: 'Harbour Moon', discoveryOrigin: 'karaokenerds' });

    // The request is left hanging instead of failing, so the library's results must not wait for
    // the catalog.
    service.trouble(SONGS, { answer: 'never' });
    await click(phone, 'Search host library', 'searchbox', 3);
    await phone.keyboard.type('lanterns');
    await find(phone, 'Request Song lanterns-2 by The Lanterns', 'button');
    // The first application must be gone before another one starts on the same profile.
    await kill();

    // The service is still silent, so the answer can only come from what the profile kept.
    const again = await startApp({ profile, screens: [{ width: 1440, height: 900 }], environment });
    onTestFinished(again.kill);
    expect(await again.host.evaluate(() => qmr.searchCommunityCatalog('harbour'))).toMatchObject({
      source: 'offline-cache',
      tracks: [{ title: 'Harbour Moon' }],
    });
  });
});
