/*
 * Drives the Sources view in a browser page that openHostPage provides. The tests share one host,
 * and each begins with host.load, directly or through search. The helpers look something up in the
 * Karaoke Nerds section, wait until its list has a certain length, and cut or restore the line.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;
const NERDS = 'section[aria-label="Karaoke Nerds catalog"]';

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// The question mark covers a beforeAll that failed before host was set.
afterAll(() => host?.close());

async function search(query: string) {
  await host.load(START);
  await host.page.locator('nav ::-p-text(Sources)').click();
  await host.page.locator(`${NERDS} input`).fill(query);
  await host.page.keyboard.press('Enter');
}
/**
 * Reads the length that the first row declares in aria-setsize, so it doesn't matter how many rows
 * are in the page. No row at all counts as 0.
 */
const songs = (count: number) =>
  host.page.waitForFunction(
    (list, wanted) => Number(document.querySelector(`${list} li`)?.ariaSetSize ?? 0) === wanted,
    {},
    NERDS,
    count,
  );
const cutLine = (isCut: boolean) => host.page.evaluate(`cutLine(${isCut})`);

test('the catalog is looked through page by page; what is there stays when the line is cut', async () => {
  const { page } = host;
  await search('umbrella');
  await songs(50);
  const more = page.locator(`${NERDS} ::-p-text(More Karaoke Nerds Results)`);
  await more.click();
  await songs(100);
  await cutLine(true);
  await more.click();
  await page.locator(`${NERDS} ::-p-text(Could not load the next page.)`).wait();
  await songs(100);
  await cutLine(false);
  await page.locator(`${NERDS} ::-p-text(Restart Search)`).click();
  await songs(50);
  // One more letter makes other words of “umbrella”, and the found songs have to go before
  // anything is submitted.
  await page.type(`${NERDS} input`, 's');
  await songs(0);
});

test('a source is left out of the search at once, and only one at a time', async () => {
  const { page } = host;
  await host.load(START);
  await page.locator('nav ::-p-text(Sources)').click();
  const box = '[aria-label="Show Sunfly in search"]';
  await page.locator(box).click();
  await page.waitForSelector(`${box}:not(:checked)`);
  await page.locator('section[aria-label="Third-party service catalogs"] ::-p-text(Search Off)').wait();
  // Asks the host for its settings, so that the test covers what was kept and not just the drawn
  // box.
  expect(await page.evaluate(() => qmr.getSettings().then(({ settings }) => settings.sourceVisibility))).toMatchObject({
    sunfly: false,
    stingray: true,
  });
});

test('the pages of songs that are found here open, whatever is looked for in the library', async () => {
  const { page } = host;
  await host.load({ ...START, settings: { showUnavailableSources: true } });
  await page.type('input[type=search]', 'fog');
  await page.locator('main ::-p-text(Song of fog)').wait();
  await page.locator('nav ::-p-text(Sources)').click();
  await page.locator('[aria-label="Search service catalogs"]').fill('rain');
  await page.keyboard.press('Enter');
  const found = 'section[aria-label="Service catalog matches"]';
  await page.locator(`${found} ::-p-text(Song of rain)`).wait();
  // The wait has to begin before the click: the busy state may be short, and a wait begun
  // afterwards could miss it.
  await Promise.all([
    page.waitForSelector(`${found}[aria-busy=true]`),
    page.locator('[aria-label="Show YouTube in search"]').click(),
  ]);
  await page.waitForSelector(`${found}[aria-busy=false]`);
  expect(await page.$$('[aria-label="View Song of rain on Sunfly"]')).toHaveLength(1);
});
