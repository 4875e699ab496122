/*
 * Drives the Collections page in a browser, from the playlist navigation to the songs and messages
 * that a host sees. One host page is opened for all the tests and closed after them, so they share
 * its state. Each test therefore begins with `load`, which gives it its own starting settings.
 * Results that arrive late are polled or waited for before anything is read from the page.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: { youtubeSearchEnabled: false }, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

const openLatest = async () => {
  await host.page.locator('nav ::-p-text(Playlists)').click();
  await host.page.locator('button ::-p-text(Latest Tracks)').click();
};
/**
 * Shrinks the list to one digit for each song, in the order shown: "Rain of Yesterday 0" and "Rain
 * of Yesterday 1" give "01". Missing, doubled or misplaced songs thus show in one short string.
 */
const places = () =>
  host.page.$$eval('[aria-label="Latest Tracks"] li strong', (songs) =>
    songs.map((song) => song.textContent.replace('Rain of Yesterday ', '')).join(''),
  );

test('new songs of the catalog, page by page, with those that a search has found; each leads back to the library', async () => {
  const { page, load } = host;
  await load(START);
  await page.type('input[type=search]', 'yesterday 6');
  await page.waitForSelector('main [role=option] ::-p-text(Rain of Yesterday 6)');
  await openLatest();
  // The first catalog page holds 0 to 4; the 6 comes from the search above. The next page then
  // fills in 5 and 7 without showing 6 twice.
  await expect.poll(places).toBe('012346');
  await page.locator('button ::-p-text(More Karaoke Nerds Tracks)').click();
  await expect.poll(places).toBe('01234567');

  await page.locator('[aria-label="Find Rain of Yesterday 3 in Song Library"]').click();
  await page.waitForSelector('main [role=option][aria-selected=true] ::-p-text(Rain of Yesterday 3)');
  expect(await page.$eval('input[type=search]', ({ value }) => value)).toBe('Rain of Yesterday 3');

  await page.evaluate(() => qmr.saveSettings({ artistBlacklist: ['Pim Orchard'] }));
  await openLatest();
  await page.waitForSelector('main ::-p-text(No new tracks found.)');
});

test('a page that doesn’t come is told of, and can be asked for again', async () => {
  const { page, load } = host;
  await load(START);
  await openLatest();
  await expect.poll(places).toBe('01234');
  // The line is cut only after the first page has come, so the failure hits the second one. The
  // songs already listed must survive it.
  await page.evaluate('cutLine(true)');
  const more = page.locator('button ::-p-text(More Karaoke Nerds Tracks)');
  await more.click();
  await page.waitForSelector('[role=alert]::-p-text(Could not load the next catalog page.)');
  expect(await places()).toBe('01234');
  await page.evaluate('cutLine(false)');
  await more.click();
  await expect.poll(places).toBe('01234567');
});

test('a song that is looked up is shown alone, whatever was searched for', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { ...START.settings, librarySourceFilters: ['youtube'] } });
  await page.type('input[type=search]', 'umbrella');
  await page.waitForSelector('main [role=option]');
  await page.locator('nav ::-p-text(Playlists)').click();
  await page.locator('button ::-p-text(Artists)').click();
  await page.waitForSelector('main select');
  await page.select('main select', 'Ida Pell');
  await page.locator('main button ::-p-text(Select)').click();
  await page.waitForSelector('main [role=option][aria-selected=true] ::-p-text(Fog)');
  // The search for "umbrella" would leave other songs in the list, so a single option proves that
  // the lookup has replaced it.
  expect(await page.$$eval('main [role=option]', (songs) => songs.length)).toBe(1);
});
