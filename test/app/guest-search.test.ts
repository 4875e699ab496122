import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { testsInVenue, VENUE_ADDRESS } from '../fixtures/private-network.ts';
import { standInYtDlp } from '../fixtures/stand-in-yt-dlp.ts';
import { json } from '../service/exchange.ts';
import type { Trouble } from '../service/serve-questions.ts';
import { startService } from '../service/service.ts';
import { click, find } from './hands.ts';
import { certificateFor, joinByPhone, startVenueNight, withCatalog } from './venue-night.ts';

const SONGS = '/v1/catalog/public/tracks';
const patiently = { timeout: 30_000 };

/**
 * No trouble from the catalog, and no shell command ahead of yt-dlp's answer.
 */
const ANSWERING: Services = { catalog: null, ytDlp: '' };

/** What the services do when a guest looks for something. */
interface Services {
  readonly catalog: Trouble | null;
  /** Before yt-dlp answers. */
  readonly ytDlp: string;
}

testsInVenue(import.meta.filename, () => {
  test('a guest finds the host’s songs at once and others when they come, whatever the services do', async () => {
    const folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-guest-search-'));
    onTestFinished(folder.remove);
    await using service = await startService({ names: [], port: 0 });
    // The id is brought to eleven characters: "lanterns-2" becomes "_lanterns-2", and "song
    // lanterns-1" is cut to "_lanterns-1".
    service.answer(SONGS, ({ search }) => {
      const text = search.get('q') ?? '';
      const song = {
        artist: 'Lo',
        title: `Catalog ${text}`,
        youtubeId: text.replaceAll(' ', '_').padStart(11, '_').slice(-11),
      };
      return json({ items: [{ ...song, brandSlug: '', uploadDate: null }], nextCursor: null });
    });
    const servicesDo = ({ catalog, ytDlp }: Services, text: string) => {
      service.trouble(SONGS, catalog);
      // Filled with hyphens instead of underscores, so for one search text the video's id differs
      // from the catalog's: "-lanterns-1" beside "_lanterns-1".
      const id = text.replaceAll(' ', '-').padStart(11, '-').slice(-11);
      const video = { id, title: `Mo - Video ${text} (Karaoke)`, channel: 'Parlour Karaoke', duration: 210 };
      const entries = [{ ...video, channel_id: `UC${'a'.repeat(22)}` }];
      // The given shell line runs first and may delay the answer or end the script before it.
      // Later calls ignore the returned path, so they count on the executable being replaced where
      // it is.
      return standInYtDlp(folder.path, `${ytDlp}\necho '${JSON.stringify({ entries })}'`);
    };
    const certificate = certificateFor(`IP:${VENUE_ADDRESS}`, 2);
    const environment = withCatalog(folder.path, service, certificate);
    const { host } = await startVenueNight(environment, {
      hostHandle: 'lanterns',
      ytDlpExecutable: servicesDo(ANSWERING, ''),
    });
    const phone = await joinByPhone(host, certificate);
    await find(phone, 'Request Song lanterns-1 by The Lanterns', 'button');
    await host.evaluate(() => {
      // A new singer every second keeps the show changing while the guest searches.
      setInterval(() => qmr.command({ type: 'addSinger', singer: { id: crypto.randomUUID(), name: 'Ana' } }), 1_000);
    });

    /** Each time for another song of the host's than before. */
    const search = async (text: string, services: Services) => {
      // The services are set before the text is filled in, as typing sets off the search. The wait
      // is for the song named by the last word: "song lanterns-1" waits for Song lanterns-1.
      servicesDo(services, text);
      await phone.locator('::-p-aria(Search host library)').fill(text);
      // It takes a second. Whoever waits for a service that hangs, waits for ten.
      await phone.waitForSelector(`[aria-label="Request Song ${text.split(' ').at(-1)} by The Lanterns"]`, {
        timeout: 8_000,
      });
    };
    const comes = (title: string) => phone.waitForSelector(`[aria-label^="Request ${title} by "]`, patiently);
    /** Focus and place of the button stay while something happens. */
    const isSteady = async (title: string, happens: () => Promise<unknown>) => {
      const button = await comes(title);
      const look = () =>
        button?.evaluate((element) => [document.activeElement === element, element.getBoundingClientRect().top]);
      // Focus comes before the first look, so that both looks expect the button to have it.
      await button?.focus();
      const before = await look();
      await happens();
      expect(await look()).toEqual(before);
    };

    await search('lanterns-2', ANSWERING);
    await comes('Catalog lanterns-2');
    await comes('Video lanterns-2');

    // The delays of 1.5 and 2 seconds make the results come in stages: the host's song, then the
    // catalog's, then the video. At each arrival the button already there is watched.
    await search('song lanterns-1', { catalog: { lateMs: 1_500 }, ytDlp: 'sleep 2' });
    const found = 'Catalog song lanterns-1';
    await isSteady('Song lanterns-1', () => comes(found));
    await isSteady(found, async () => {
      await comes('Video song lanterns-1');
      await phone.waitForResponse((response) => response.url().endsWith('/catalog'));
    });
    // A double click, which must still count as one request.
    await click(phone, `Request ${found} by Lo`, 'button', 2);
    await phone.waitForSelector(`[aria-label="Request ${found} by Lo"] ::-p-text(Preparing)`);
    // The button is off by now: another press asks for nothing more.
    await phone.locator(`[aria-label="Request ${found} by Lo"]`).click();

    // With exec the sleep takes the place of the shell, so ending the process ends the sleep too
    // and leaves no child behind.
    await search('the lanterns-2', { catalog: { answer: 'never' }, ytDlp: 'exec sleep 60' });
    await search('the lanterns-1', { catalog: { answer: json({}, 503) }, ytDlp: 'exit 1' });
    // After a silent and a failing service, both must be asked again and their results shown.
    await search('song lanterns-2', ANSWERING);
    await comes('Catalog song lanterns-2');
    await comes('Video song lanterns-2');
    const { requests, versions } = await host.evaluate(() => qmr.getState());
    const queued = requests.map(({ versionId }) => versions.find(({ id }) => id === versionId)?.title);
    // The found song stands here once, although its button was pressed three times.
    expect(queued).toEqual(['Song lanterns-1', found]);
  });
});
