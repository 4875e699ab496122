/*
 * Drives the library dialogs and import panels in a browser page and checks texts, keyboard focus
 * and stored state. The tests share one page, opened before the first of them, so each loads its
 * starting state anew and does not build on what another left behind. Import progress is fed in
 * through functions of the page, such as tellImport. Since the page redraws asynchronously, the
 * checks poll or wait for an element before they read texts.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { ImportJobProgress } from '../../../../../src/bridges/library.ts';
import type { LyricPairImportProgress } from '../../../../../src/bridges/lyric-pairs.ts';
import { type OpenHostPage, openHostPage } from '../../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If opening the page failed, host is still unset; the optional call then adds no second error.
afterAll(() => host?.close());

/**
 * Finds a button by its accessible name, as a screen reader would. The label goes into a quoted
 * selector, so it must not contain double quotes.
 */
const press = (page: Page, label: string) => page.locator(`::-p-aria([name="${label}"][role="button"])`).click();
/**
 * The text of nested elements is joined without spaces, which is why expected strings such as
 * "first 26.mp4Imported" run together.
 */
const texts = (page: Page, selector: string) => page.$$eval(selector, (all) => all.map((one) => one.textContent));
const focusedLabel = (page: Page) => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
const isClosed = (page: Page) => page.waitForFunction(() => !document.querySelector('dialog'));

test('results are turned page by page, in two places at once, and start anew with the next import', async () => {
  const { page, load } = host;
  await load(START);
  // Sent as source text, because tellImport exists only in the page; the progress is therefore
  // written into it as JSON.
  const tellImport = (progress: Partial<ImportJobProgress>) => page.evaluate(`tellImport(${JSON.stringify(progress)})`);
  const places = ['main details', 'dialog details'] as const;
  const open = () => Promise.all(places.map((place) => page.$eval(`${place} summary`, (summary) => summary.click())));
  // Looks for a pager by its whole text, the two button labels included: "PreviousShowing 1–25 of
  // 26Next".
  const shows = (place: string, text: string) =>
    expect.poll(() => texts(page, `${place} div`)).toContain(`Previous${text}Next`);

  // One result more than a page of 25 holds, so that there is a second page with a single row.
  await tellImport({ jobId: 'first', phase: 'hashing', processed: 26 });
  await press(page, 'Manage library files and folders');
  await page.waitForSelector(places[1]);
  await open();
  await shows('dialog details', 'Showing 1–25 of 26');
  // The first button is Previous and is skipped; the second one turns forward.
  await page.$$eval('dialog details button', ([, next]) => next?.click());
  await shows('dialog details', 'Showing 26–26 of 26');
  expect(await texts(page, 'dialog details li')).toEqual(['first 26.mp4Imported']);
  // Turning the page in the dialog must leave the other list on its first page.
  await shows('main details', 'Showing 1–25 of 26');

  // Another job id mounts new panels, so the lists are closed again and have to be opened. Had the
  // offset of 25 survived, a job with two results would show no rows.
  await tellImport({ jobId: 'second', phase: 'hashing', processed: 2 });
  await open();
  for (const place of places) {
    await shows(place, 'Showing 1–2 of 2');
    expect(await texts(page, `${place} li`)).toEqual([
      'second 1.mp4Imported',
      'second 2.mp4Imported · Review metadata',
    ]);
  }
});

test('songs leave the library by keyboard alone; one that is waiting in the queue stays, with the reason', async () => {
  const { page, load } = host;
  await load(START);
  await press(page, 'Manage library files and folders');
  await page.waitForSelector('dialog input:focus');
  await page.keyboard.type('sbn');
  // The search takes the typed letters as one piece of text, and no song contains these three side
  // by side.
  expect(await texts(page, 'dialog li')).toEqual([]);
  // Selects the old search text, so that the next key replaces it instead of adding to it.
  await page.$eval('dialog input', (field) => field.select());
  await page.keyboard.type('O');
  await page.focus('[aria-label="Remove Last Orders at the Observatory from library"]');
  await page.keyboard.press('Enter');
  // The focused button vanished with its row. Focus has to land on the button of another row, or
  // the next Enter would do nothing.
  await expect.poll(() => focusedLabel(page)).toBe('Remove Low Tide Telephone from library');
  await page.keyboard.press('Enter');
  // This second song is the one waiting in the queue: its removal is answered with an alert.
  await page.waitForSelector('dialog [role=alert]');
  await page.keyboard.press('Escape');
  await isClosed(page);
});

test.each([
  [
    'Manage library files and folders',
    'i left',
    'Remove I Left the Porch Light On for the Neighbour’s Cat from library',
  ],
  ['Review Missing Files', 'ida', 'Relink file for Fog'],
])('in Turkish, too, "%s" finds a song by a word with an i', async (button, words, found) => {
  const { page, load } = host;
  const session = await page.createCDPSession();
  // Detaching the session also ends its locale override, which would otherwise reach later tests
  // on the shared page.
  onTestFinished(() => session.detach());
  await session.send('Emulation.setLocaleOverride', { locale: 'tr' });
  await load({ ...START, filesAreLost: true });
  await press(page, button);
  // More than one row has to be there first; only then does the single row below prove that the
  // search narrowed the list.
  await page.waitForSelector('dialog li + li');
  await page.type('dialog input', words);
  await page.waitForSelector(`dialog li:only-child [aria-label="${found}"]`);
});

test('a missing file is linked again: its row goes, the keyboard stays in the list', async () => {
  const { page, load } = host;
  await load({ ...START, filesAreLost: true });
  await press(page, 'Review Missing Files');
  const relink = await page.waitForSelector('dialog [aria-label="Relink file for Kettle Song"]');
  expect(await texts(page, 'dialog [role=status]')).toContain('Checked 10 local files. 4 need attention.');
  await relink?.focus();
  await page.keyboard.press('Enter');
  // The relinked row is gone, and focus has moved to the button of a song that is still missing.
  await expect.poll(() => focusedLabel(page)).toBe('Relink file for Low Tide Telephone');
  // One of four files is linked again, which leaves three, and a second status line confirms it.
  expect(await texts(page, 'dialog [role=status]')).toEqual([
    'Checked 10 local files. 3 need attention.',
    'Song file relinked.',
  ]);
  await page.keyboard.press('Escape');
  await isClosed(page);
});

test('song details: tags that cannot be kept are refused before anything is saved', async () => {
  const { page, load } = host;
  await load(START);
  await page.type('nav input[type=search]', 'kettle');
  const edit = async () => {
    await page.locator('[aria-label=Songs] [role=option]').click({ button: 'right' });
    await page.locator('::-p-aria([name="Edit Metadata"][role="menuitem"])').click();
    await page.waitForSelector('dialog input:focus');
  };
  await edit();
  const [tags] = await page.$$('dialog textarea');
  // Makes 33 tags, t0 to t32, one more than the limit of 32 that the message names.
  await tags?.type(Array.from({ length: 33 }, (_, index) => `t${index}`).join(','));
  // Enter submits from a single-line field, whereas in the tags field it would start a new line.
  await page.focus('dialog input');
  await page.keyboard.press('Enter');
  await page.waitForSelector('dialog [role=alert]:not(:empty)');
  expect(await texts(page, 'dialog [role=alert]')).toEqual([
    'Could not save song details: Enter up to 32 tags of 80 characters each, and use plain text for notes.',
  ]);
  await tags?.evaluate((field) => field.select());
  // Mixes case, double spaces and a line break. What is kept below is "singalong, Late night": the
  // repeated tag is dropped despite its capitals, and inner spaces shrink to one.
  await tags?.type('singalong,  Late  night \nSINGALONG');
  await page.focus('dialog input');
  await page.keyboard.type(' II');
  await page.keyboard.press('Enter');
  await isClosed(page);
  // Opened anew, the form is filled from the stored song, so the values below show what was really
  // saved.
  await edit();
  // The "on" is the value of the Duet checkbox, which reads the same whether it is ticked or not.
  expect(await page.$$eval('dialog :is(input, textarea)', (fields) => fields.map(({ value }) => value))).toEqual([
    'Kettle Song II',
    'Oona Brakespeare',
    'on',
    'singalong, Late night',
    '',
  ]);
});

test('song details: where only the rating can’t be saved, the host reads that, and his stars stay chosen', async () => {
  const { page, load } = host;
  await load(START);
  // Replaces the rating calls in the page: voting is allowed, but saving a vote times out.
  await page.evaluate(() => {
    const rating = { average: null, count: 0, ownVote: null };
    Object.assign(qmr, {
      getSongRating: async () => ({ status: 'ready', canVote: true, rating }),
      rateSong: async () => ({ status: 'timed-out' }),
    });
  });
  await page.type('nav input[type=search]', 'kettle');
  await page.locator('[aria-label=Songs] [role=option]').click({ button: 'right' });
  await page.locator('::-p-aria([name="Edit Metadata"][role="menuitem"])').click();
  // The select is enabled only once the rating has been read and voting is allowed.
  await page.waitForSelector('dialog select:enabled');
  await page.select('dialog select', '7');
  await page.type('dialog input', ' II');
  await page.keyboard.press('Enter');
  await page.waitForSelector('dialog [role=alert]:not(:empty)');
  expect(await texts(page, 'dialog [role=alert]')).toEqual([
    'The song details are saved, but not your rating: The rating service did not respond in time. Try checking again.',
  ]);
  // The failed save left the form open with the choice intact, so the host need not choose again.
  expect(await page.$eval('dialog select', ({ value }) => value)).toBe('7');
  // The details were stored before the rating failed, so the new title has to be in the state.
  const { versions } = await page.evaluate(() => qmr.getState());
  expect(versions.map(({ title }) => title)).toContain('Kettle Song II');
});

test('an import of a pair is seen until its last word, and a status that could not be read only until the next one', async () => {
  const { page, load } = host;
  await load(START);
  // With null the page answers the next status calls with a failure, as the message expected below
  // shows.
  const tell = (progress: Partial<LyricPairImportProgress> | null) =>
    page.evaluate(`tellPairImport(${JSON.stringify(progress)})`);
  const shows = (text: string) =>
    expect.poll(() => texts(page, 'main [aria-label="Karaoke pair import"]')).toEqual(text ? [text] : []);
  // Seconds are rounded down, so 12.7 is shown as 12s.
  await tell({ phase: 'converting', seconds: 12.7 });
  await shows('Fog.cdg · converting · 12s convertedCancel import');
  await press(page, 'Cancel import');
  // The cancellation was refused, so the import goes on and the problem stands after the button.
  await shows('Fog.cdg · converting · 12s convertedCancel importCould not cancel the karaoke pair import.');
  await tell(null);
  await page.waitForSelector('main ::-p-text(Could not read karaoke pair import status.)');
  // Clears both problems at once: the status is readable again, and the failed cancellation no
  // longer counts once the import has ended.
  await tell({ phase: 'completed', message: 'Already in the library.' });
  await shows('Already in the library.');
});
