/*
 * Checks in a real page what becomes of a dialog whose answer comes late. The page's commands are
 * replaced by ones that wait in a list, so a test can open the next dialog first and then let an
 * earlier request succeed or fail. The tests drive the page by keyboard and mouse, and look at
 * which dialog is open and which notices are shown. They share one page, so each loads its show
 * anew, and requests are held only after that.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { takeHandClock } from '../../../../test/host-page/hand-clock.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If the page never opened, there is nothing to close, and the first error stays the one that is
// reported.
afterAll(() => host?.close());

/** From now on a change of the show or of the playlists waits in `asked` for its answer. */
const holdAnswers = () =>
  host.page.evaluate(() => {
    // A new list for each call, so every test counts its requests from 0.
    const asked: object[] = [];
    Object.assign(globalThis, { asked });
    // The originals have to be taken out before they are replaced, or a held call would end up
    // calling itself.
    const { command, mutateCollections } = qmr;
    // The real call is made only when it is answered. A refused one never gets past this point, so
    // it changes nothing in the show or the playlists.
    const held = (reply: () => Promise<unknown>) =>
      new Promise((resolve, reject) => {
        asked.push({ answer: () => resolve(reply()), refuse: () => reject(new Error('The disk is full.')) });
      });
    Object.assign(qmr, {
      command: (wish: Parameters<typeof command>[0]) => held(() => command(wish)),
      mutateCollections: (wish: Parameters<typeof mutateCollections>[0]) => held(() => mutateCollections(wish)),
    });
  });
/**
 * The string is evaluated in the page, where the name means the list and not this function.
 */
const asked = () => host.page.evaluate('asked.length');
const notices = () => host.page.$$eval('[aria-label=Notifications] p', (all) => all.map((one) => one.textContent));

/**
 * Goes the way a user does, by the shortcut. It waits for the focus, since letters typed earlier
 * would go elsewhere.
 */
async function search(words: string): Promise<void> {
  const { keyboard } = host.page;
  await keyboard.down('Control');
  await keyboard.press('f');
  await keyboard.up('Control');
  await host.page.waitForSelector('[type=search]:focus');
  await keyboard.type(words);
}

async function chooseFromMenu(row: string, item: string): Promise<void> {
  await host.page.locator(row).click({ button: 'right' });
  await host.page.locator(`[role=menu] ::-p-text(${item})`).click();
}

/**
 * Looks only within the list of songs, as the same title can stand in the rotation too.
 */
const song = (title: string) => `[aria-label=Songs] ::-p-text(${title})`;
const DIALOGS: readonly (readonly [dialog: string, open: (title: string) => Promise<unknown>])[] = [
  ['Add to Queue', (title) => host.page.locator(song(title)).click({ count: 2 })],
  ['Add to Playlist', (title) => chooseFromMenu(song(title), 'Add to Playlist')],
  ['Edit song details', (title) => chooseFromMenu(song(title), 'Edit Metadata')],
  [
    'Edit Queued Request',
    (title) => chooseFromMenu(`[aria-label="Singer Rotation"] ::-p-text(${title})`, 'Edit track or singer…'),
  ],
];

// The refusal is shown in the open dialog first. The search then takes that dialog's place, and
// the message has to turn up among the notifications with the title of the song it was about.
test('a refusal that gives way to the next search at once is told beside it', async () => {
  const { page, load } = host;
  await load(START);
  const clock = await takeHandClock(page);
  await holdAnswers();
  await search('Kettle Song');
  await page.locator(song('Kettle Song')).click({ count: 2 });
  await page.waitForSelector('dialog ::-p-text(Add to Queue)');
  await clock.pause();
  await page.keyboard.press('Enter');
  await expect.poll(asked).toBe(1);
  await page.evaluate(() => {
    // However busy the computer is, the refusal has just come.
    const now = performance.now();
    // The page's time stands still from here on, so by its clock no time passes between the
    // refusal and the search, however long the typing takes.
    performance.now = () => now;
  });
  await page.evaluate('asked[0].refuse()');
  await page.waitForSelector('dialog ::-p-text(The disk is full.)');
  await search('Fog');
  await expect.poll(notices).toContain('Could not add “Kettle Song”: The disk is full.');
});

test.each(DIALOGS)('%s closes only itself, and a refusal that comes after that is told', async (dialog, open) => {
  const { page, load } = host;
  await load(START);
  const clock = await takeHandClock(page);
  await holdAnswers();
  // Works with a dialog open as well, because the search shortcut gets through; the new dialog
  // then takes the place of the old one.
  const openNext = async (title: string) => {
    await search(title);
    await open(title);
    await page.waitForSelector(`dialog ::-p-text(${dialog})`);
    await clock.pause();
  };
  // The count goes up only if Enter has reached an open dialog, so this also proves that the
  // dialog is still there.
  const save = async (saved: number) => {
    await page.keyboard.press('Enter');
    await expect.poll(asked).toBe(saved);
  };
  await openNext('Kettle Song');
  await save(1);
  await openNext('Gravel and Honey');
  await page.evaluate('asked[0].answer()');
  // By then the answer has done what it does.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 50)));
  // The first answer came while the second dialog was open. Had it closed that one, there would be
  // no second request.
  await save(2);
  await openNext('Fog');
  // This refuses the request for “Gravel and Honey” while the dialog for “Fog” is open, which has
  // to stay and send the third request.
  await page.evaluate('asked[1].refuse()');
  await save(3);
  await page.evaluate('asked[2].answer()');
  await page.waitForFunction(() => !document.querySelector('dialog'));

  // Nor does the next success take it away.
  const refusals = async () => (await notices()).filter((text) => text?.includes('“Gravel and Honey”'));
  // Exactly one: the refusal is neither lost nor told twice.
  expect(await refusals()).toHaveLength(1);
  await page.locator('[aria-label=Notifications] section:last-child [aria-label="Dismiss message"]').click();
  await expect.poll(refusals).toEqual([]);
});

test.each(DIALOGS)('%s stays until it is closed, also when another show is loaded', async (dialog, open) => {
  const { page, load } = host;
  await load(START);
  await search('Fog');
  await open('Fog');
  await page.waitForSelector(`dialog ::-p-text(${dialog})`);
  await page.evaluate('loadEmptyShow()');
  await page.waitForFunction(() => !document.querySelector('[aria-label="Singer Rotation"] [data-row]'));
  // It has to be modal still, and not merely present in the page.
  expect(await page.$('dialog:modal')).not.toBeNull();
  await page.keyboard.press('Escape');
  await page.waitForFunction(() => !document.querySelector('dialog'));
});
