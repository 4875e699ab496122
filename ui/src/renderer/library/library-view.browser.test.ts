import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

const SEARCH = 'input[type=search]';
const titles = () =>
  host.page.$$eval('[aria-label=Songs] [role=option]', (rows) =>
    rows.map((row) => row.querySelector('[dir=auto]')?.textContent ?? ''),
  );
const press = async (...keys: readonly Parameters<OpenHostPage['page']['keyboard']['press']>[0][]) => {
  for (const key of keys) await host.page.keyboard.press(key);
};

test('a song is found by two words and queued, all by keys', async () => {
  const { page, load } = host;
  await load(START);
  expect(await titles()).toEqual([]);
  await page.type(SEARCH, 'song oona');
  expect(await titles()).toEqual(['Kettle Song']);
  await page.focus('[aria-label=Songs] [role=option]');
  await press('Enter');
  await page.waitForSelector('dialog:modal select:focus');
  await page.keyboard.type('Big');
  await press('Tab', 'Tab', 'Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  const queue = () =>
    page.$$eval('[aria-label="Singer Rotation"] [role=option]', (rows) => rows.map((row) => row.textContent));
  expect(await queue()).toContainEqual(expect.stringMatching(/Big Dave.*Kettle Song/));
});
