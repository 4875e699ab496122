import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { VideoBatch, VideoDownload, VideoDownloadStatus } from '../../../../src/bridges/youtube-downloads.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// The page is missing if opening it failed, so closing must bear that.
afterAll(() => host?.close());
beforeEach(() => host.load(START));

/**
 * The status is written into the expression as JSON, so it reaches the page as plain data.
 */
const tell = (status: Partial<VideoDownloadStatus>) => host.page.evaluate(`tellDownloads(${JSON.stringify(status)})`);
const asked = () => host.page.evaluate('askedOfDownloads');
const titles = () => host.page.$$eval('[aria-label=Notifications] strong', (all) => all.map((one) => one.textContent));
/**
 * The name lands inside a quoted selector, so it can't hold a double quote.
 */
const press = (name: string) => host.page.locator(`[aria-label=Notifications] ::-p-aria([name="${name}"])`).click();
/**
 * Compares the whole list in document order, so a surplus notice fails too. Without arguments it
 * waits until no title is left.
 */
const shows = (...expected: readonly string[]) => expect.poll(titles).toEqual(expected);

const job = (change: Partial<VideoDownload>): VideoDownload => {
  return { id: 'j1', versionId: 'v1', phase: 'downloading', percent: 42, message: 'Downloading…', ...change };
};
const batch = (phase: VideoBatch['phase']): VideoBatch => {
  // Saved, reused, failed and skipped add up to processed: 1 + 0 + 1 + 1 = 3. The unresolved ones
  // are counted apart.
  const counts = { selected: 32, processed: 3, saved: 1, reused: 0, failed: 1, skipped: 1, unresolved: 2 };
  return { id: 1, phase, ...counts, message: 'Karaoke Nerds videos…' };
};
const failure = (versionId: string) => ({ versionId, title: `Song ${versionId}`, message: 'Try again.' });

test('a download and those that wait for it can be cancelled', async () => {
  await tell({ job: job({}), waiting: { count: 7, next: [{ versionId: 'v2', title: '夜のドライブ' }] } });
  await shows('Preparing Video');
  await press('Cancel download');
  await press('7 videos waiting');
  await press('Cancel download for 夜のドライブ');
  // The running job is cancelled by its job id, a waiting video by its version id.
  expect(await asked()).toEqual(['cancel j1', 'cancel v2']);

  await tell({ job: job({ phase: 'completed' }), waiting: { count: 0, next: [] } });
  await shows('Video Downloads');
  await press('Dismiss Video Downloads');
  await shows();
  // Only j1 was put away, so a job with another id must show again.
  await tell({ job: job({ id: 'j2' }) });
  await shows('Preparing Video');
});

test('a failure is told once, and again when another one comes', async () => {
  // The failed job and its entry among the failures must give one notice, not two.
  await tell({ job: job({ phase: 'failed' }), failures: [failure('v1')] });
  await shows('Video Download Failed');
  await press('Retry download');
  expect(await asked()).toEqual(['start v1']);
  await press('Dismiss Video Download Failed');
  await shows();
  // The second entry changes the key under which the first list was dismissed.
  await tell({ failures: [failure('v1'), failure('v2')] });
  await shows('Video Download Failed');
});

test('a title as long as a story leaves room for what went wrong', async () => {
  // Ten characters 48 times make a title of 480.
  await tell({ failures: [{ ...failure('v1'), title: 'Umbrellas '.repeat(48) }] });
  const notice = await host.page.waitForSelector('[aria-label="Video Download Failed"]');
  expect((await notice?.boundingBox())?.height).toBeLessThan(160);
});

test.each([
  [1280, 600],
  [1366, 700],
  [850, 700],
])(
  'in a low window the reason of a failure stands in sight above a running download: %i × %i',
  async (width, height) => {
    await host.load({ ...START, width, height });
    const message = 'YouTube says that this video is not available in your country. Choose another one.';
    await tell({ job: job({}), failures: [{ ...failure('v1'), message }] });
    await shows('Preparing Video', 'Video Download Failed');
    const reason = await host.page.waitForSelector('[aria-label="Video Download Failed"] [role=alert]');
    // A threshold of 1 asks for the whole reason to be in the window, not just an edge of it.
    await expect.poll(() => reason?.isIntersectingViewport({ threshold: 1 })).toBe(true);
  },
);

test('the answer to what the host does stays in sight above many downloads', async () => {
  const { page } = host;
  await page.locator('::-p-aria([name="Toggle singer display fullscreen"])').click();
  // Taken before the downloads are told, so that the same element is checked once they crowd in.
  const answer = await page.waitForSelector('[aria-label=Notifications] [role=alert]');
  await tell({
    bulk: batch('caching'),
    job: job({}),
    failures: [failure('v1'), failure('v2')],
    cleanupReview: { id: 'r1', message: 'Melvane kept this download’s temporary folder. Retry this song or view it.' },
  });
  await shows('Karaoke Nerds Cache', 'Preparing Video', 'Video Download Failed', 'Review Temporary Download Files');
  await expect.poll(() => answer?.isIntersectingViewport({ threshold: 1 })).toBe(true);
});

test('a double-click that starts a batch anew doesn’t stop it', async () => {
  await tell({ bulk: batch('stopped'), bulkAvailable: true });
  const button = await host.page.waitForSelector('[aria-label=Notifications] ::-p-aria([name="Run again"])');
  // Measured once: the second click must land on the same spot, whatever button stands there by
  // then.
  const place = await button?.clickablePoint();
  if (!place) throw new Error('The button has no place.');
  // On a busy computer the second click would come too late: the page reads when each was.
  const session = await host.page.createCDPSession();
  const begun = Date.now() / 1000;
  for (const clickCount of [1, 2]) {
    // The clicks are stamped 0.1 and 0.2 seconds after `begun`, so the page sees them 100
    // milliseconds apart.
    const click = { ...place, button: 'left', clickCount, timestamp: begun + clickCount / 10 } as const;
    await session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...click });
    await session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...click });
  }
  await host.page.waitForSelector('[aria-label=Notifications] ::-p-aria([name="Stop batch"])');
  // A stop from the second click would stand here as a further entry.
  expect(await asked()).toEqual(['batch planning']);
});

test('in a narrow window a notice leaves the queue free, however far the page is scrolled', async () => {
  await host.load({ ...START, width: 850, height: 700 });
  await tell({ job: job({}) });
  await shows('Preparing Video');
  for (const top of [0, 1000]) {
    const room = await host.page.evaluate((y) => {
      scrollTo(0, y);
      const [notice, queue, footer] = ['[aria-label=Notifications]', 'aside', '[aria-label^=Playback]'].map((region) =>
        document.querySelector(region)?.getBoundingClientRect(),
      );
      // The gap from the notices down to whichever starts higher, queue or footer. A region that
      // isn't found gives NaN, which fails the comparison below.
      return Math.min(Number(queue?.top), Number(footer?.top)) - Number(notice?.bottom);
    }, top);
    // Allows an overlap of less than one pixel, as boxes can end on fractions.
    expect(room).toBeGreaterThan(-1);
  }
});

test('in a narrow window the songs above a low notice beside a tall one can be pressed', async () => {
  const { page, load } = host;
  await load({ ...START, width: 850, height: 700 });
  await page.locator('::-p-aria([name="Toggle singer display fullscreen"])').click();
  await tell({ job: job({}), failures: [failure('v1')] });
  await shows('Preparing Video', 'Video Download Failed');
  const under = await page.evaluate(() => {
    const notices = document.querySelector('[aria-label=Notifications]');
    const boxes = [...(notices?.children ?? [])].map((part) => part.getBoundingClientRect());
    // The box that starts further down the window is the low one.
    const [low, tall] = boxes.sort((one, other) => other.top - one.top);
    if (!low || !tall) return null;
    const isNoticeAt = (x: number, y: number) => notices?.contains(document.elementFromPoint(x, y));
    // The first point lies in the low notice's column but at the tall one's height, where the
    // songs must get the press. The other two lie on the notices themselves.
    return [
      isNoticeAt(low.x + 50, tall.y + 20),
      isNoticeAt(low.x + 50, low.y + 20),
      isNoticeAt(tall.x + 50, tall.y + 20),
    ];
  });
  expect(under).toEqual([false, true, true]);
});
