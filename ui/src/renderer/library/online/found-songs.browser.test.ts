/*
 * Drives the host page in a real browser to check what can be done with songs found online:
 * queueing, starring and looking at one that can't be played here. The tests share one page,
 * opened once, and each loads the start state anew before it types. Rows are read from the drawn
 * list, so order and focus are checked as the host meets them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../../test/host-page/open-host-page.ts';

const SETTINGS = { providerCatalogEnabled: true, showUnavailableSources: true, youtubeSearchEnabled: false } as const;
const START = { show: 'small', settings: SETTINGS, width: 1440, height: 900 } as const;
const ROWS = '[aria-label=Songs] [role=option]';

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// `host` is still undefined if opening the page failed; the optional call keeps that first error
// from being followed by a second.
afterAll(() => host?.close());

const titles = () => host.page.$$eval(ROWS, (rows) => rows.map((row) => row.querySelector('[dir]')?.textContent));
const rowOf = (title: string) => host.page.locator(`${ROWS} ::-p-text(${title})`);
/**
 * Climbs from the focused element to its row, so it gives the title whether the row or a button in
 * it has the focus. Null: the focus is outside the rows.
 */
const focused = () =>
  host.page.evaluate(() => document.activeElement?.closest('[data-row]')?.querySelector('[dir]')?.textContent ?? null);

test('a song of the catalog is queued for a new singer, another gets a star, and both stay where they are', async () => {
  const { page, load } = host;
  await load(START);
  await page.type('input[type=search]', 'umbrella');
  await rowOf('Umbrella 47').click({ count: 2 });
  // Read while the singer is still being chosen, to compare with the list after queueing and again
  // after the star.
  const before = await titles();
  await page.waitForSelector('dialog input:focus');
  await page.keyboard.type('Wilhelmina');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[aria-label="Singer Rotation"] ::-p-text(Wilhelmina)');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(await titles()).toEqual(before);
  expect(await focused()).toBe('Umbrella 47');

  await page.keyboard.press('ArrowDown');
  await page.focus('[aria-label="Star Umbrella 46 in KJ Picks"]');
  await page.keyboard.press('Enter');
  // The button changes its label once the star is set. Waiting for the new label together with
  // `:focus` proves that the focus wasn't lost in the change.
  await page.waitForSelector('[aria-label="Remove Umbrella 46 from KJ Picks"]:focus');
  expect(await titles()).toEqual(before);
  await page.waitForSelector(`${ROWS}[aria-selected=true] ::-p-text(Umbrella 46)`);
});

test('a song that only a service has is looked at on its page, and can’t be queued', async () => {
  const { page, load } = host;
  await load(START);
  await page.type('input[type=search]', 'fog');
  await rowOf('Song of fog').click({ count: 2 });
  await page.waitForSelector('::-p-text(Playback is not connected for this service.)');
  await rowOf('Song of fog').click({ button: 'right' });
  await page.waitForSelector('[role=menu] :focus');
  expect(await page.$$eval('[role=menuitem]:enabled', (items) => items.map((item) => item.textContent))).toEqual([
    'From the Same Brand',
    'Open Provider Page',
  ]);
});
