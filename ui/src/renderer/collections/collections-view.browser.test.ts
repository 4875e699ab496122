/*
 * Drives the playlists view in a browser page the way a user would, by mouse and keyboard, and
 * checks what is shown, what has focus and what the host has stored. One page serves all tests
 * through `host`, and each test loads a show before it acts, mostly through `openTab`. Two tests
 * replace `mutateCollections` on `qmr` with one that waits, so that they can act while a change is
 * still being saved.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { clickAgain } from '../../../../test/host-page/click-again.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

/**
 * Looks through the whole document, dialogs and menus included, whereas `says` accepts text within
 * `main` only.
 */
const click = (text: string) => host.page.locator(`::-p-text(${text})`).click();
const says = (text: string) => host.page.waitForSelector(`main ::-p-text(${text})`);
/**
 * The label comes before the text, so buttons that are labelled per song can be told apart.
 */
const focused = () =>
  host.page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
const titles = (list: string) => host.page.$$eval(`${list} li strong`, (all) => all.map((title) => title.textContent));

/**
 * The order matters: loading comes first, and the tabs exist only once the Playlists view is open.
 */
async function openTab(name: string, show: 'small' | 'large' = 'small'): Promise<void> {
  await host.load({ ...START, show });
  await click('Playlists');
  await click(name);
}

// The number is how many previews should still be held after leaving. KJ Picks shares its content
// with Singer Playlists, so the file stays and 1 is left; reading another file also ends at 1 and
// not 2, as the new one takes the place of the old.
test.each<[string, number, () => Promise<unknown>]>([
  ['the host’s own playlist is looked at', 1, () => click('KJ Picks')],
  ['it is cancelled', 0, () => click('Cancel Preview')],
  ['another tab is opened', 0, () => click('History')],
  ['another view is opened', 0, () => click('Singers')],
  ['another file is read', 1, () => click('Import Playlist…')],
  [
    'its songs are imported',
    0,
    async () => {
      await host.page.select('form [aria-label="Destination singer"]', 'singer-2');
      await click('Import matched songs');
      await says('Added 5 songs. 33 skipped.');
      await says('Mo · 5 songs');
    },
  ],
])('a playlist file under review is forgotten in time: %s', async (_, left, leave) => {
  await openTab('Singer Playlists');
  await click('Import Playlist…');
  await says('Preview Kitchen Disco');
  await leave();
  // Polled, since letting go of a preview may come a little after the click that causes it.
  await expect.poll(() => host.page.evaluate('heldPreviews.size')).toBe(left);
});

// Lower-casing alone would not do: 'ı' stays as it is, and 'İ' becomes an i followed by a
// combining dot, so neither would match the plain i in “If” or “Singalongs”.
test.each([
  ['Singer Playlists', 'Singer playlists', 'ıf they', 'Encore, If They Ask'],
  ['Imported', 'Imported playlist list', 'sİng', 'Crowd Singalongs'],
])('%s: a playlist is found whichever i is typed', async (tab, list, words, found) => {
  await openTab(tab);
  await host.page.type('main input[type=search]', words);
  await expect.poll(() => titles(`[aria-label="${list}"]`)).toEqual([found]);
});

test('a song is added to a playlist, and Escape waits until it is saved', async () => {
  const { page, load } = host;
  await load(START);
  await page.type('input[type=search]', 'fog');
  await page.locator('[aria-label=Songs] [data-row="0"] ::-p-text(Fog)').click({ button: 'right' });
  await click('Add to Playlist');
  await page.select('dialog select', 'playlist-5');
  // The singer of this playlist is not among those present, so the option falls back to “Unknown
  // singer” instead of failing.
  expect(await page.$eval('dialog select', (select) => select.selectedOptions[0]?.text)).toBe(
    'Try Again Next Week · Unknown singer',
  );
  // The real function is taken out before it is replaced, or the replacement would call itself. It
  // waits for `saved`, which stays pending until the test calls `save()`, and that holds the
  // dialog in its saving state.
  await page.evaluate(() => {
    const { mutateCollections } = qmr;
    const saved = new Promise((resolve) => Object.assign(globalThis, { save: resolve }));
    Object.assign(qmr, {
      mutateCollections: async (action: Parameters<typeof mutateCollections>[0]) => {
        await saved;
        return mutateCollections(action);
      },
    });
  });
  await page.keyboard.press('Enter');
  // Arrives while the song is being saved, when the dialog has no cancel handler, so it must still
  // be open afterwards.
  await page.keyboard.press('Escape');
  expect(await page.$('dialog:modal')).not.toBeNull();
  await page.evaluate('save()');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  // Asks the host and not the screen, to prove that the song was really stored.
  const { items } = await page.evaluate(() => qmr.getCollections());
  expect(items).toContainEqual(expect.objectContaining({ playlistId: 'playlist-5', versionId: 'version-10' }));
});

test.each(['Singer Playlists', 'Imported'])(
  '%s: the next names are entered while the first is being saved',
  async (tab) => {
    const { page } = host;
    await openTab(tab);
    await click(tab === 'Imported' ? 'Create an imported playlist' : 'Create a playlist');
    // Only a singer playlist needs an owner before it can be created.
    if (tab !== 'Imported') await page.select('details[open] select', 'singer-2');
    await page.evaluate(() => {
      const { mutateCollections } = qmr;
      // Both names wait for this one promise, so a single `save()` lets Friday and Saturday
      // through, and later calls no longer wait.
      const held = Promise.withResolvers<void>();
      Object.assign(globalThis, { save: held.resolve, refuse: () => held.reject(new Error('The disk is full.')) });
      Object.assign(qmr, {
        mutateCollections: (action: Parameters<typeof mutateCollections>[0]) =>
          held.promise.then(() => mutateCollections(action)),
      });
    });
    const field = await page.waitForSelector('::-p-aria([name="New playlist name"][role="textbox"])');
    await field?.type('Friday');
    await page.keyboard.press('Enter');
    // Typed without going back to the field: focus has to stay there after Enter, and the field
    // has to be empty again although Friday is not saved yet.
    await page.keyboard.type('Saturday');
    await page.keyboard.press('Enter');
    await page.keyboard.type('Sunday');
    await page.evaluate('save()');
    await says('Friday');
    await says('Saturday');
    // Sunday was never submitted, so finishing the two earlier changes must not clear it or alter
    // it.
    expect(await field?.evaluate((element) => 'value' in element && element.value)).toBe('Sunday');
  },
);

test('songs leave a playlist one by one, by keyboard and with a double-click', async () => {
  const { page } = host;
  await openTab('Singer Playlists');
  await click('Duets with Dae-ho');
  // The list of songs has no label, unlike the lists of playlists beside it.
  const songs = () => titles('ul:not([aria-label])');
  const [first, second, third, ...others] = await songs();
  await page.focus(`[aria-label="Remove ${second} from Duets with Dae-ho"]`);
  await page.keyboard.press('Enter');
  await expect.poll(songs).toEqual([first, third, ...others]);
  // The row that moves up takes the focus, so that several songs can be removed without finding
  // the place again.
  await expect.poll(focused).toBe(`Remove ${third} from Duets with Dae-ho`);
  await page.keyboard.press('ArrowUp');
  expect(await focused()).toBe(`Remove ${first} from Duets with Dae-ho`);

  // The same point is used twice. Once the first song has gone, the third lies under the pointer,
  // and the second click of a double-click must not remove it as well.
  const box = await (await page.$(`[aria-label="Remove ${first} from Duets with Dae-ho"]`))?.boundingBox();
  const [x, y] = [(box?.x ?? 0) + 10, (box?.y ?? 0) + 10];
  await page.mouse.click(x, y);
  // Waits until the rows have moved up, so that the next click really meets another song's button.
  await expect.poll(songs).toEqual([third, ...others]);
  await clickAgain(page, x, y);
  expect(await songs()).toEqual([third, ...others]);
});

test('an imported song moves to another playlist, and the next one has its place', async () => {
  const { page } = host;
  await openTab('Imported');
  await click('Crowd Singalongs');
  const songs = () => titles('main ul:not([aria-label])');
  const [first, second] = await songs();
  await page.focus(`[aria-label="Move ${first}"]`);
  await page.keyboard.press('Enter');
  await page.waitForSelector('form select:focus');
  // Leaving the form has to bring the focus back to the button that opened it; the Enter that
  // follows relies on this to open the form again.
  await page.keyboard.press('Escape');
  expect(await focused()).toBe(`Move ${first}`);
  await page.keyboard.press('Enter');
  // Space opens the list, ArrowDown goes to the next playlist and Enter takes it; Tab then leaves
  // the field, and the last Enter confirms the move.
  for (const key of ['Space', 'ArrowDown', 'Enter', 'Tab', 'Enter'] as const) await page.keyboard.press(key);
  await says(`Moved ${first} to 80s Floor Fillers.`);
  expect((await songs())[0]).toBe(second);
  await expect.poll(focused).toBe(`Move ${second}`);
});

test('the pressed report stays under the pointer when the one above it closes', async () => {
  const { page } = host;
  await openTab('Show Reports');
  const reports = () => page.$$('main li [aria-expanded]');
  const [first] = await reports();
  await first?.click();
  await page.waitForSelector('[aria-label="Songs played"]');
  // Read again after the first report has opened, so that the handle belongs to the list as it is
  // now drawn.
  const [, , third] = await reports();
  const topOf = async () => (await third?.boundingBox())?.y ?? 0;
  const before = await topOf();
  await third?.click();
  await page.waitForFunction(() => document.querySelectorAll('main [aria-expanded=true]').length === 1);
  // Closing the first report takes away the height of its songs above the third, which would pull
  // that one upwards unless the scroll position makes up for it. Less than one pixel is left for
  // rounding.
  expect(Math.abs((await topOf()) - before)).toBeLessThan(1);
});

test.each(['Imported', 'History'])('%s: of thousands of rows only those in sight are drawn', async (name) => {
  const { page } = host;
  await openTab(name, 'large');
  await page.waitForSelector('main li[aria-setsize]');
  // Each row states the size of the whole list, so the few that are drawn can still tell that
  // there are more than 5000.
  const drawn = await page.$$eval('main li[aria-setsize]', (rows) => [rows.length, rows.at(-1)?.ariaSetSize]);
  expect(drawn[0]).toBeLessThan(80);
  expect(Number(drawn[1])).toBeGreaterThan(5000);
});
