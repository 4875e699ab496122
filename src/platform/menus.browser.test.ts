/*
 * Drives the drawn menus in a real browser page by keyboard and mouse, and checks which side gets
 * each event. The items of the template note their choices in "chosen" in this process, while
 * "seen" in the page notes the keys and button clicks that reach the page itself. One desktop and
 * one host window serve the whole run, so the menu, the focus and both records are reset before
 * each test.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { TestDesktop } from './desktop.fixture.ts';
import { find, press, startDrawingDesktop } from './dialogs.fixture.ts';
import type { MenuCommand, MenuItem } from './menus.ts';
import type { AppWindow } from './platform.ts';

/**
 * The button has a fixed place so that a click at 310, 310 hits it. The key listener captures on
 * the window, ahead of the listeners on elements inside the page.
 */
const hostPage = `<!doctype html><html data-theme="night"><title>Host</title>
  <body style="margin:0"><main style="height:calc(100vh - var(--menu-bar-height, 0px))">
    <input id="field" value="Kettle Song"><button id="button" style="position:absolute;left:300px;top:300px">Share</button>
  </main><dialog id="dialog"><input id="inside"></dialog>
  <script>
    window.seen = [];
    window.addEventListener('keydown', ({ key }) => window.seen.push(key), true);
    button.addEventListener('click', () => window.seen.push('Share'));
  </script>`;

let runtime: TestDesktop;
let host: AppWindow;
let page: Page;
let chosen: string[] = [];

/**
 * The window's id is noted too, so a test also proves in which window the item was chosen.
 */
const command = (label: string, more: Partial<MenuCommand> = {}): MenuItem => ({
  type: 'command',
  label,
  enabled: true,
  checked: false,
  shortcut: null,
  choose: (window) => void chosen.push(`${label} in ${window.id}`),
  ...more,
});
const submenu = (label: string, ...items: MenuItem[]): MenuItem => ({ type: 'submenu', label, enabled: true, items });
const menu: readonly MenuItem[] = [
  submenu('&File', command('Import Video…'), { type: 'separator' }, { type: 'standard', role: 'quit' }),
  submenu(
    'Edit',
    ...(['undo', 'cut', 'paste', 'select-all'] as const).map((role): MenuItem => ({ type: 'standard', role })),
  ),
  submenu(
    'View',
    submenu('Appearance', command('Night', { type: 'radio', checked: true }), command('Day', { type: 'radio' })),
    command('Zoom In', { shortcut: 'Control+Equal' }),
    command('Play / Pause', { shortcut: 'Control+KeyP', enabled: false }),
  ),
];

/** Again when the bar was drawn anew between the look and the click. */
const clickOn = (name: string) => vi.waitFor(async () => (await find(page, name)).click(), { timeout: 30_000 });
const titles = () => page.$$eval('aria/[role="menuitem"]', (items) => items.map((item) => item.textContent));
/**
 * Empties the record as it reads it: each call returns only what came since the last one.
 */
const seen = () => page.evaluate('seen.splice(0)');
const focused = (on: Page) => on.evaluate(() => document.activeElement?.id);
const fieldValue = () => page.$eval('#field', (field) => (field as HTMLInputElement).value);

beforeAll(async () => {
  runtime = await startDrawingDesktop({
    'host.html': hostPage,
    'display.html': '<!doctype html><title>Display</title>',
  });
  runtime.desktop.setMenu(menu);
  host = await runtime.open({ page: 'host.html', menu: 'shown' });
  page = await runtime.pageAt('host.html');
});
// The runtime is still undefined when beforeAll failed.
afterAll(() => runtime?.close());
// Setting the menu again takes back marks that an earlier test moved and submenus that it added.
// The record of keys is emptied last, after everything that could add to it.
beforeEach(async () => {
  chosen = [];
  runtime.desktop.setMenu(menu);
  await page.bringToFront();
  // It comes to the window in its own time.
  await expect.poll(titles).toEqual(['File', 'Edit', 'View']);
  await page.evaluate("field.value = 'Kettle Song'; field.focus()");
  await seen();
});

test('the keyboard alone reaches every item, the page sees none of its keys, and the focus comes back', async () => {
  // Alt goes to the bar, "v" opens View and "a" opens Appearance with Night first, so one step
  // down is Day.
  await press(page, 'Alt', 'v', 'a', 'ArrowDown', 'Enter');
  await expect.poll(() => chosen).toEqual([`Day in ${host.id}`]);
  expect(await focused(page)).toBe('field');
  expect(await seen()).toEqual(['Alt']);

  // The mark has moved before the application says anything.
  await press(page, 'F10', 'ArrowRight', 'ArrowRight', 'ArrowDown', 'ArrowRight');
  // The template still has Night checked, so this mark can only come from the choice itself.
  const day = await find(page, 'Day, menuitemradio');
  await expect.poll(() => day.evaluate((item) => item.ariaChecked)).toBe('true');

  // Escape goes back one step at a time: submenu, menu, bar.
  await press(page, 'Escape', 'Escape', 'ArrowLeft', 'ArrowLeft', 'Enter');
  await find(page, 'Import Video…');
  await press(page, 'Escape', 'Escape', 'x');
  expect(await focused(page)).toBe('field');
  expect(await seen()).toEqual(['x']);

  // "chosen" still holds Day from the start of the test, hence toContain.
  await press(page, 'Alt+f', 'i');
  await expect.poll(() => chosen).toContain(`Import Video… in ${host.id}`);
});

test('the key I of a Turkish keyboard, whose small letter has no dot, reaches an item', async () => {
  const session = await page.createCDPSession();
  // A menu that stays open would fail the next tests, too.
  onTestFinished(() => press(page, 'Escape', 'Escape'));
  await press(page, 'Alt+f');
  // The capital of "ı" is "I", but the small letter of "I" is "i": comparing small letters would
  // miss "Import Video…".
  await session.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'ı', text: 'ı' });
  await expect.poll(() => chosen).toEqual([`Import Video… in ${host.id}`]);
  await session.detach();
});

test('the mouse opens, wanders and chooses; a press elsewhere only closes an open menu', async () => {
  await clickOn('File, menuitem');
  // With File open, hovering is enough to change to View and then to open its submenu.
  await (await find(page, 'View, menuitem')).hover();
  await (await find(page, 'Appearance, menuitem')).hover();
  await clickOn('Night, menuitemradio');
  await expect.poll(() => chosen).toEqual([`Night in ${host.id}`]);

  await clickOn('View, menuitem');
  // The button lies under this point, yet the page must not get the click: the press is used up by
  // closing the menu. The same click further down, with no menu open, does reach the button.
  await page.mouse.click(310, 310);
  expect(await page.$('aria/Appearance')).toBeNull();
  expect(await seen()).toEqual([]);

  // Whoever has only looked has the keys back after one Escape.
  await clickOn('View, menuitem');
  await press(page, 'Escape', 'x');
  await page.mouse.click(310, 310);
  expect(await seen()).toEqual(['x', 'Share']);
});

test('editing works in the focused field', async () => {
  await runtime.desktop.clipboard.writeText('Gravel and Honey');
  await page.focus('#field');
  // The letters stand for Select All here, then Cut, Undo and Paste below.
  await press(page, 'Alt', 'e', 's');
  await press(page, 'Alt', 'e', 'c');
  expect(await fieldValue()).toBe('');
  await press(page, 'Alt', 'e', 'u');
  expect(await fieldValue()).toBe('Kettle Song');
  // Written again because cutting put "Kettle Song" on the clipboard.
  await runtime.desktop.clipboard.writeText('Gravel and Honey');
  await press(page, 'Alt', 'e', 's');
  await press(page, 'Alt', 'e', 'p');
  // Polled, unlike the other edits, because the clipboard's text is read asynchronously.
  await expect.poll(fieldValue).toBe('Gravel and Honey');

  // Outside a field nothing is marked.
  await page.focus('#button');
  await press(page, 'Control+a');
  await press(page, 'Alt', 'e', 's');
  expect(await page.evaluate(() => String(getSelection()))).toBe('');
});

test("shortcuts of items come first, all other keys are the page's", async () => {
  // Zoom In takes "=", so the page sees only the Control before it. The item for Control+P is
  // disabled and nothing has Control+K, so both letters reach the page.
  await press(page, 'Control+=', 'Control+p', 'Control+k');
  await expect.poll(() => chosen).toEqual([`Zoom In in ${host.id}`]);
  expect(await seen()).toEqual(['Control', 'Control', 'p', 'Control', 'k']);
});

test("the bar works above the page's modal dialog, and outlives a dialog that the page throws away", async () => {
  // A modal dialog makes the rest of the page inert, and closedby="none" keeps the user from
  // closing it, so the bar must work while it stays open.
  await page.evaluate("dialog.setAttribute('closedby', 'none'); dialog.showModal()");
  await clickOn('View, menuitem');
  await clickOn('Zoom In, menuitem');
  await expect.poll(() => chosen).toEqual([`Zoom In in ${host.id}`]);
  expect(await focused(page)).toBe('inside');
  // Removed without being closed first; the bar must still open afterwards.
  await page.evaluate('dialog.remove()');
  await clickOn('View, menuitem');
  await press(page, 'Escape');
});

test('an item that is gone or greyed out by the time it is chosen does nothing', async () => {
  runtime.desktop.setMenu([...menu, submenu('Playback', command('Skip Song…'))]);
  await clickOn('Playback, menuitem');
  runtime.desktop.setMenu([...menu, submenu('Playback', command('Skip Song…', { enabled: false }))]);
  // The menu has closed, or has greyed it out, too.
  await press(page, 's', 'Escape', 'Escape', 'Control+=');
  await expect.poll(() => chosen).toEqual([`Zoom In in ${host.id}`]);
});

test('an item that can be chosen again comes back in the open menu, also in its submenus', async () => {
  const playback = (enabled: boolean) =>
    submenu('Playback', submenu('Seek', command('Forward', { enabled })), command('Skip Song…', { enabled }));
  runtime.desktop.setMenu([...menu, playback(false)]);
  // Waits until the new menu has come to the page; before that "p" would find no Playback.
  await find(page, 'Playback, menuitem');
  await press(page, 'F10', 'p', 'ArrowRight');
  const forward = await find(page, 'Forward, menuitem');
  expect(await forward.evaluate((item) => item.ariaDisabled)).toBe('true');
  runtime.desktop.setMenu([...menu, playback(true)]);
  // The handle is still the one from before the change, so this passes only if the open menu
  // updates its element and doesn't replace it.
  await expect.poll(() => forward.evaluate((item) => item.ariaDisabled)).toBe('false');
  await press(page, 'Enter');
  await expect.poll(() => chosen).toEqual([`Forward in ${host.id}`]);
});

test('a pop-up menu opens at the pointer, and at the focused control for the keyboard', async () => {
  const items = [command('Copy Link To Clipboard'), command('Open URL')];
  const place = async () => (await find(page, 'Open URL, menuitem')).boundingBox();

  await page.mouse.click(400, 200, { button: 'right' });
  // Not awaited yet, because the promise settles only once the user has chosen or closed the menu.
  const byMouse = runtime.desktop.popUpMenu(host, items);
  // The item starts 4 pixels right of the pointer: 400 gives 404. The keyboard case below expects
  // the same distance from the button's left edge.
  expect((await place())?.x).toBeCloseTo(404, 0);
  await clickOn('Open URL, menuitem');
  await byMouse;
  expect(chosen).toEqual([`Open URL in ${host.id}`]);

  await page.focus('#button');
  await press(page, 'Shift+F10');
  const byKeyboard = runtime.desktop.popUpMenu(host, items);
  const button = await (await page.$('#button'))?.boundingBox();
  expect((await place())?.x).toBeCloseTo((button?.x ?? 0) + 4, 0);
  await press(page, 'Escape');
  await byKeyboard;
  // Still the one choice made by mouse: Escape chose nothing.
  expect(chosen).toHaveLength(1);
  expect(await focused(page)).toBe('button');
});

test('a display shows the bar only after Alt, over the picture, until something is chosen', async () => {
  const display = await runtime.open({ page: 'display.html', menu: 'on-alt' });
  const shown = await runtime.pageAt('display.html');
  expect(await shown.$('aria/View[role="menuitem"]')).toBeNull();
  // Each poll presses Alt again, until the bar appears.
  const alt = async () => {
    await press(shown, 'Alt');
    return shown.$('aria/View[role="menuitem"]');
  };
  // Until the window has its menu, Alt does nothing.
  await expect.poll(alt).not.toBeNull();
  await press(shown, 'v');
  await (await find(shown, 'Zoom In, menuitem')).click();
  await expect.poll(() => chosen).toEqual([`Zoom In in ${display.id}`]);
  expect(await shown.$('aria/View[role="menuitem"]')).toBeNull();
  // No padding on the page means that the bar takes no room from the picture.
  expect(await shown.evaluate('getComputedStyle(document.documentElement).paddingTop')).toBe('0px');
  await display.destroy();
});
