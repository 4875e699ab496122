/*
 * Opens screen after screen of the host in a browser page and checks, by night and by day, that no
 * control lacks a name and no text is too faint. One page is opened for the whole file and shared
 * through `host`. Each row of the table pairs a screen's name with a function that opens it; the
 * helpers build these functions, so `host` is only touched once the test runs them. START is
 * loaded again before each opening, so a row does not build on what the previous one opened.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { faintTexts, namelessControls } from '../../../test/fixtures/accessibility.ts';
import { type OpenHostPage, openHostPage } from '../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If opening the page fails, `host` is still unset, and `?.` keeps this hook from adding an error
// of its own.
afterAll(() => host?.close());

/**
 * The string runs inside the page, so `chooseFromMenu` has to be a global there, and an action
 * must not contain a single quote.
 */
const choose = (action: string) => () => host.page.evaluate(`chooseFromMenu('${action}')`);
const view = (name: string) => () => host.page.locator(`nav ::-p-text(${name})`).click();
/**
 * Searching for “fog” comes first, so that SONG has a row to match. The focus inside the menu
 * shows that it is ready for a click; with null as the item the menu is left open, to be checked
 * itself.
 */
const menuOf = (row: string, item: string | null) => async () => {
  const { page } = host;
  await page.type('input[type=search]', 'fog');
  await page.locator(row).click({ button: 'right' });
  await page.waitForSelector('[role=menu] :focus');
  if (item) await page.locator(`[role=menu] ::-p-text(${item})`).click();
};
const findSongs = async () => {
  await host.page.type('input[type=search]', 'o');
  await host.page.waitForSelector(SONG);
};
const playlists = (tab: string, button: string | null) => async () => {
  await view('Playlists')();
  await host.page.locator(`main ::-p-text(${tab})`).click();
  if (button) await host.page.locator(`main ::-p-text(${button})`).click();
};
/**
 * The button that stops the screen appears once sharing has begun, so waiting for it keeps the
 * checks off the state in between.
 */
const internetRoom = async () => {
  await view('Dada Rorav')();
  await host.page.locator('main ::-p-text(Start Session)').click();
  await host.page.locator('main ::-p-text(Share Internet Screen)').click();
  await host.page.waitForSelector('main ::-p-text(Stop Internet Screen)');
};
/**
 * `menuOf` only returns a function, hence the second pair of brackets that runs it.
 */
const listOfSingers = async () => {
  await menuOf(TURN, 'Edit track or singer…')();
  await host.page.locator('dialog [role=combobox]').click();
  await host.page.waitForSelector('[popover][role=listbox]');
};
/**
 * The helpers above read these two when they run, but the table below reads them at once, so they
 * have to stand before it.
 */
const SONG = '[aria-label=Songs] [role=option]';
const TURN = 'aside [data-row="1"]';

test.each<[string, () => Promise<unknown>]>([
  ['the library', findSongs],
  ['the sources', view('Sources')],
  ['requests', view('Requests')],
  ['singers', view('Singers')],
  ['the room on the internet before it opens', view('Dada Rorav')],
  ['the room on the internet', internetRoom],
  ['singer playlists', playlists('Singer Playlists', 'Duets with Dae-ho')],
  ['a playlist file under review', playlists('KJ Picks', 'Import Playlist…')],
  ['imported playlists', playlists('Imported', 'Rename playlist')],
  ['the history', playlists('History', null)],
  ['show reports', playlists('Show Reports', 'View Songs')],
  ['a playlist for a song', menuOf(SONG, 'Add to Playlist')],
  ['the menu of a song', menuOf(SONG, null)],
  ['the menu of a turn', menuOf(TURN, null)],
  ['the form of a song', menuOf(SONG, 'Edit Metadata')],
  ['the form of a request', menuOf(TURN, 'Edit track or singer…')],
  ['the singers to choose from', listOfSingers],
  ['the files of the library', () => host.page.click('[aria-label="Manage library files and folders"]')],
  ['the shortcuts', choose('keybindings')],
  ['a new view', choose('saveWorkspaceView')],
  ['the panels', choose('chooseVisiblePanels')],
  ['a question', choose('skip')],
])('every control has a name and every text can be read: %s', async (_, open) => {
  const { page, load } = host;
  for (const appearance of ['night', 'day'] as const) {
    // The spread comes first, so that the appearance replaces the empty settings of START.
    await load({ ...START, settings: { appearance } });
    await open();
    // The sign of a preview that has no picture yet turns for ever.
    await page.waitForFunction(() =>
      document
        .getAnimations()
        .every(({ playState, effect }) => playState !== 'running' || effect?.getTiming().iterations === Infinity),
    );
    // What comes with a later picture is named with it, and fades in, too.
    await expect.poll(() => namelessControls(page)).toEqual([]);
    await expect.poll(() => page.evaluate(faintTexts)).toEqual([]);
  }
});
