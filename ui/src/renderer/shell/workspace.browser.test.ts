/*
 * Drives the host page with mouse and keyboard and checks the layout of its workspace: separators,
 * narrow and low windows, the choice of panels and saved views. One page is opened for the whole
 * file and shared, so each test first calls load with its own settings and window size. Results
 * are read from the boxes on the page and from the settings that the page reports. Whatever
 * follows an input with some delay is polled or waited for.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

/**
 * The sums in the tests below rest on this width of 1440.
 */
const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If opening the page failed, host was never set, and closing must not add a second error to the
// first.
afterAll(() => host?.close());

/**
 * Reads again until the matcher passes or ten seconds are over. A single read right after an input
 * could come before the page has saved or laid out anything.
 */
const becomes = <Value>(read: () => Promise<Value>) => expect.poll(read, { timeout: 10_000 });
const saved = () => host.page.evaluate(() => qmr.getSettings().then(({ settings }) => settings));
/**
 * The values come in the order of the properties: sidebar, queue, preview, libraryQueue. The
 * expected lists below depend on it.
 */
const savedSizes = async () => Object.values((await saved()).hostPanelSizes);
/**
 * A missing element throws with its selector, so a test doesn't go on to measure nothing.
 */
const boxOf = async (selector: string) => {
  const box = await (await host.page.$(selector))?.boundingBox();
  if (!box) throw new Error(`${selector} isn't there.`);
  return box;
};

/**
 * Presses in the middle of the separator and moves by x and y pixels. The three steps give the
 * page moves between press and release, as a hand would.
 */
async function drag(label: string, x: number, y: number) {
  const { page } = host;
  const bar = await boxOf(`[aria-label="${label}"]`);
  const [left, top] = [bar.x + bar.width / 2, bar.y + bar.height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  await page.mouse.move(left + x, top + y, { steps: 3 });
  await page.mouse.up();
}

// The sidebar starts at 196 and the queue at 350. Dragging by 60 to the right gives 256. The queue
// lies on the right, so 150 to the left widens it to 500, and an arrow key adds 8. End goes to the
// widest that the window allows, 1440 - 256 - 324 = 860, and Home to the narrowest, 260. A double
// click brings back 350.
test('separators follow the pointer and the keys, and what they end at is saved', async () => {
  const { page, load } = host;
  await load(START);
  await drag('Resize Workspace Sidebar', 60, 0);
  await drag('Resize Host Queue Width', -150, 0);
  await becomes(savedSizes).toEqual([256, 500, 190, 210]);
  expect([(await boxOf('nav')).width, (await boxOf('aside')).width]).toEqual([256, 500]);

  // The focus has come with the press. To the left the queue grows.
  await page.keyboard.press('ArrowLeft');
  await becomes(savedSizes).toEqual([256, 508, 190, 210]);
  await page.keyboard.press('End');
  await becomes(savedSizes).toEqual([256, 1440 - 256 - 324, 190, 210]);
  await page.keyboard.press('Home');
  await becomes(savedSizes).toEqual([256, 260, 190, 210]);
  await page.click('[aria-label="Resize Host Queue Width"]', { count: 2 });
  await becomes(savedSizes).toEqual([256, 350, 190, 210]);

  // In this layout the queue lies below, and its height is saved apart from its width as the last
  // value. Dragging up by 600 from 210 would make 810, but the range ends at 405.
  await page.evaluate("chooseFromMenu('layoutLibrary')");
  await page.waitForSelector('[aria-label="Resize Host Queue Height"]');
  await drag('Resize Host Queue Height', 0, -600);
  await becomes(savedSizes).toEqual([256, 350, 190, 405]);
  expect((await boxOf('aside')).height).toBe(405);
});

// At a width of 1000 there is room for a queue of 1000 - 196 - 324 = 480, so the saved 900 is cut
// for display only. At 1440 the room is 920, and the 900 fits again.
test('a narrow window shows what fits and forgets nothing', async () => {
  const { page, load } = host;
  const hostPanelSizes = { sidebar: 196, queue: 900, preview: 190, libraryQueue: 210 };
  await load({ ...START, settings: { hostPanelSizes } });
  expect((await boxOf('aside')).width).toBe(900);
  await page.setViewport({ width: 1000, height: 900 });
  await becomes(async () => (await boxOf('aside')).width).toBe(1000 - 196 - 324);
  await page.setViewport({ width: 1440, height: 900 });
  await becomes(async () => (await boxOf('aside')).width).toBe(900);
  expect((await saved()).hostPanelSizes).toEqual(hostPanelSizes);
});

test('panels are chosen and the arrangement is saved as a view, by keyboard alone', async () => {
  const { page, load } = host;
  await load(START);
  await page.evaluate("chooseFromMenu('chooseVisiblePanels')");
  await page.waitForSelector('dialog:modal :focus');
  await page.keyboard.press('Space');
  await page.waitForFunction(() => !document.querySelector('nav'));
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  // The main region stays in the document when it isn't chosen, so its hidden flag is read. The
  // sidebar above is taken out altogether.
  await page.waitForFunction(() => document.querySelector('main')?.hidden);
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));

  // Selects the name already in the field so that typing replaces it. The label of the submit
  // button is read before Enter, since the dialog is gone afterwards; it tells whether a view
  // would be added or replaced.
  const saveAs = async (name: string) => {
    await page.evaluate("chooseFromMenu('saveWorkspaceView')");
    await page.waitForSelector('dialog:modal input:focus');
    await page.keyboard.down('Control');
    await page.keyboard.press('KeyA');
    await page.keyboard.up('Control');
    await page.keyboard.type(name);
    const action = await page.$eval('dialog [type=submit]', (button) => button.textContent);
    await page.keyboard.press('Enter');
    await page.waitForFunction(() => !document.querySelector('dialog'));
    return action;
  };
  expect(await saveAs('Late show')).toBe('Save View');
  // Case and outer spaces don't make another name: this replaces "Late show", and the list must
  // still hold exactly one view, under the new spelling without the space.
  expect(await saveAs(' LATE show')).toBe('Replace View');
  const { hostWorkspaceViews, hostWorkspaceViewName, hostVisiblePanels } = await saved();
  expect(hostWorkspaceViewName).toBe('LATE show');
  expect(hostWorkspaceViews).toMatchObject([{ name: 'LATE show', hostVisiblePanels }]);
  expect(hostVisiblePanels).toMatchObject({ navigation: false, library: false, queue: true });

  // A built-in layout leaves the saved view and shows everything.
  await page.evaluate("chooseFromMenu('layoutRotation')");
  await page.waitForSelector('nav');
  expect((await saved()).hostWorkspaceViewName).toBe('');
  expect((await boxOf('aside')).width).toBe(576);
});

const withoutSidebar = { navigation: false, library: true, queue: true, preview: true, playback: true };

test.for([
  { width: 1366, height: 700, settings: { hostZoom: 140 } },
  { width: 1280, height: 660, settings: { hostZoom: 140 } },
  { width: 850, height: 600, settings: { hostZoom: 140 } },
  { width: 1280, height: 520, settings: { layout: 'library', hostVisiblePanels: withoutSidebar } },
] as const)('what went wrong can be read in a low window, and hides neither queue nor footer: %o', async (window) => {
  const { page, load } = host;
  await load({ show: 'small', ...window });
  const message = 'There is no room left on the drive. Free some, then try again.';
  const failures = [{ versionId: 'v1', title: 'Kettle Song', message }];
  await page.evaluate(`tellDownloads(${JSON.stringify({ failures })})`);
  await page.waitForSelector('[aria-label="Video Download Failed"]');
  const [area, notice, queue, footer] = [
    await boxOf('[aria-label=Notifications]'),
    await boxOf('[aria-label="Video Download Failed"]'),
    await boxOf('aside'),
    await boxOf('[aria-label="Playback controls"]'),
  ];
  expect(notice.y).toBeGreaterThanOrEqual(area.y);
  expect(notice.y + notice.height).toBeLessThanOrEqual(area.y + area.height);
  // The notice may stand beside a region or end above it. Beside means that it ends left of the
  // region's left edge or starts right of its right edge.
  for (const region of [queue, footer]) {
    const isBeside = notice.x + notice.width <= region.x || notice.x >= region.x + region.width;
    expect(isBeside || notice.y + notice.height <= region.y).toBe(true);
  }
});

test('while a low window shows a download, the last item of the sidebar can still be clicked', async () => {
  const { page, load } = host;
  await load({ show: 'small', settings: { hostZoom: 140 }, width: 1366, height: 700 });
  const job = { id: 'j1', versionId: 'v1', phase: 'downloading', percent: 42, message: 'Downloading…' };
  await page.evaluate(`tellDownloads(${JSON.stringify({ job })})`);
  await page.waitForSelector('[aria-label="Preparing Video"]');
  // The wheel acts on what is under the pointer, so the pointer goes over the sidebar before
  // scrolling it to its end.
  const nav = await boxOf('nav');
  await page.mouse.move(nav.x + 50, nav.y + 50);
  await page.mouse.wheel({ deltaY: 1000 });
  const isFree = () =>
    page.$$eval('nav button', (items) => {
      // Tests a point one pixel above the bottom edge of the last button. If something covers it,
      // elementFromPoint returns that element, and contains gives false. Without a button the
      // result is undefined, which doesn't pass either.
      const { x = 0, y = 0, height = 0 } = items.at(-1)?.getBoundingClientRect() ?? {};
      return items.at(-1)?.contains(document.elementFromPoint(x + 20, y + height - 1));
    });
  await becomes(isFree).toBe(true);
});
