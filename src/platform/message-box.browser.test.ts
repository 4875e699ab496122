/*
 * Shows message boxes in a running desktop, answers them with keys, clicks or the loss of their
 * window, and compares the number that showMessage gives, an index into the buttons. One desktop
 * and one host page are shared, so beforeEach puts the focus back into the field and clears the
 * key count, and a test that opens a dialog of the page closes it again. The promise of an answer
 * is kept aside while the test finds the box and acts on it; awaited at once, it would wait for a
 * press that never comes.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { TestDesktop } from './desktop.fixture.ts';
import { find, press, startDrawingDesktop } from './dialogs.fixture.ts';
import type { MessageBox } from './dialogs.ts';
import type { AppWindow } from './platform.ts';

/**
 * The listeners sit on window in the capture phase, so a key that gets into the page is counted
 * even if an element would stop it later. The ids double as global names, which is how the tests
 * can write "dialog.close()" in the strings they evaluate.
 */
const hostPage = `<!doctype html><title>Host</title>
  <style>system-layer, * { display: block; color: red }</style>
  <input id="field"><button id="button">Play</button><dialog id="dialog"><input id="inside"></dialog><dialog id="other"><button>OK</button></dialog>
  <script>
    window.keys = 0;
    for (const type of ['keydown', 'keyup', 'beforeinput']) window.addEventListener(type, () => window.keys++, true);
  </script>`;

let runtime: TestDesktop;
let host: AppWindow;
let page: Page;

/**
 * Default and cancel differ, so the number tells which way an answer came: Enter gives 0, Escape
 * gives 2, and 1 takes a move to the middle button or a click on it.
 */
const box: MessageBox = {
  kind: 'question',
  picture: null,
  title: 'Skip this song?',
  message: 'Ottoline is still singing.',
  detail: '',
  buttons: ['Skip Song', 'Restart', 'Keep Singing'],
  default: 0,
  cancel: 2,
};
/** Before that a box with one button takes no key. */
const REST_MS = 800;
const focused = () => page.evaluate(() => document.activeElement?.id);

beforeAll(async () => {
  // The second page is for the window that one test destroys, so that the shared host outlives it.
  runtime = await startDrawingDesktop({ 'host.html': hostPage, 'other.html': '<!doctype html><title>Other</title>' });
  host = await runtime.open({ page: 'host.html' });
  page = await runtime.pageAt('host.html');
});
// If the start failed there is no runtime, and the question mark keeps a second error from hiding
// the first.
afterAll(() => runtime?.close());
beforeEach(async () => {
  // An earlier test may have left another window in front, so the page comes forward before its
  // field takes the focus.
  await page.bringToFront();
  await page.evaluate('field.focus(); keys = 0');
});

// The focus begins on button 0 and goes round at both ends: ArrowLeft leads from 0 to 2, and three
// times Shift+Tab goes 0, 2, 1, 0.
test.each([
  { keys: ['Enter'], answer: 0 },
  { keys: ['Escape'], answer: 2 },
  { keys: ['Tab', 'Space'], answer: 1 },
  { keys: ['ArrowLeft', 'Enter'], answer: 2 },
  { keys: ['Shift+Tab', 'Shift+Tab', 'Shift+Tab', 'Enter'], answer: 0 },
])('keys $keys answer $answer, unseen by the page', async ({ keys, answer }) => {
  const answered = runtime.desktop.showMessage(host, box);
  await find(page, 'Skip this song?, alertdialog');
  await press(page, ...keys);
  expect(await answered).toBe(answer);
  expect(await focused()).toBe('field');
  // Releases count too, so the keyup of the key that answers must not fall through to the page
  // once the box is gone.
  expect(await page.evaluate('keys')).toBe(0);
});

test('the mouse presses a button and nothing behind the box', async () => {
  const answered = runtime.desktop.showMessage(host, box);
  const restart = await find(page, 'Restart, button');
  const behind = await (await page.$('#button'))?.boundingBox();
  // The point lies 5 pixels inside the page's Play button. Were the click to get through, the
  // focus would move there and not be back in the field at the end; were it to cancel the box, the
  // answer would be 2 and not 1.
  await page.mouse.click((behind?.x ?? 0) + 5, (behind?.y ?? 0) + 5);
  await restart.click();
  expect(await answered).toBe(1);
  expect(await focused()).toBe('field');
});

test("a box stays above the page's dialogs, those that open later too, and gives the focus back into them", async () => {
  await page.evaluate('dialog.showModal()');
  const first = runtime.desktop.showMessage(host, box);
  await find(page, 'Skip this song?, alertdialog');
  await press(page, 'Escape');
  expect(await first).toBe(2);
  // The dialog's input had the focus when the box came up, so it gets it back, and not the field
  // that had it before the dialog.
  expect(await focused()).toBe('inside');
  await page.evaluate('dialog.close()');

  const second = runtime.desktop.showMessage(host, box);
  await (await find(page, 'Restart, button')).focus();
  // A modal dialog opens at the top of the browser's top layer and takes the focus. The click
  // below goes to a place on the screen, so it reaches Restart only if the box has come back above
  // the dialog.
  await page.evaluate('dialog.showModal()');
  await (await find(page, 'Restart, button')).click();
  expect(await second).toBe(1);
  await page.evaluate('dialog.close()');
});

test.each([
  'dialog.showModal()',
  'dialog.showModal(); other.close()',
  'other.close()',
  // As a page does that wants its cursor back.
  'other.close(); document.activeElement.blur()',
  'document.activeElement.blur()',
])('a box keeps the keyboard where it was when the page does this below it: %s', async (change) => {
  // A modal dialog that closes gives the focus back to what had it before, here something in the
  // page. With the last button as default, Space answers 2 only if the focus is still on that
  // button; on the first it would answer 0.
  await page.evaluate('other.showModal()');
  const answered = runtime.desktop.showMessage(host, { ...box, default: 2 });
  await find(page, 'Keep Singing, button');
  await page.evaluate(change);
  await press(page, 'Space');
  expect(await answered).toBe(2);
  // Closing a dialog that is closed already does nothing, so this line serves whichever change was
  // made.
  await page.evaluate('dialog.close(); other.close()');
});

// The focus goes from button 0 to 1 above the first dialog and to 2 above the second. The dialogs
// then close in the order they opened, and Space must still find button 2, not one that had the
// focus when a dialog came up.
test('a button that the user goes to keeps the keyboard when the dialogs below close, in whatever order', async () => {
  const answered = runtime.desktop.showMessage(host, box);
  await find(page, 'Skip Song, button');
  await page.evaluate('dialog.showModal()');
  await press(page, 'ArrowRight');
  await page.evaluate('other.showModal()');
  await press(page, 'ArrowRight');
  await page.evaluate('dialog.close()');
  await page.evaluate('other.close()');
  await press(page, 'Space');
  expect(await answered).toBe(2);
});

test('boxes stand on top of each other and are answered from the top', async () => {
  const below = runtime.desktop.showMessage(host, box);
  await find(page, 'Skip this song?, alertdialog');
  // Its cancel is 0 where the lower box has 2, and its default is 1 where the lower has 0, so the
  // two answers show which box took Escape and which took Enter.
  const above = runtime.desktop.showMessage(host, {
    ...box,
    title: 'Quit?',
    buttons: ['Cancel', 'Quit'],
    default: 1,
    cancel: 0,
  });
  await find(page, 'Quit?, alertdialog');
  await press(page, 'Escape');
  expect(await above).toBe(0);
  await press(page, 'Enter');
  expect(await below).toBe(0);
});

test('a warning that comes up while the user types stays until his hand has rested', async () => {
  const keyboard = await page.createCDPSession();
  // However busy the computer is, the box reads these times.
  let at = Date.now() / 1000;
  // Sends a key with a time of its own, in seconds, so the pauses are exact however slowly the
  // test runs. The code is given apart where it differs from the key, as with "KeyB"; Enter types
  // a carriage return and Escape types nothing.
  const pressAfter = async (seconds: number, key: string, code = key) => {
    at += seconds;
    const pressed = { key, code, timestamp: at };
    const text = key === 'Enter' ? '\r' : key;
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', ...pressed, ...(key !== 'Escape' && { text }) });
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...pressed });
  };
  const warning = { ...box, buttons: ['OK'], cancel: 0 };
  const below = runtime.desktop.showMessage(host, { ...warning, title: 'Earlier' });
  const earlier = await find(page, 'Earlier, alertdialog');
  const answered = runtime.desktop.showMessage(host, warning);
  await find(page, 'Skip this song?, alertdialog');
  const button = await find(page, 'OK, button');
  await pressAfter(0, 'b', 'KeyB');
  // A key that comes too early is lost and also starts the rest anew. The pauses are 0.5, 0.5 and
  // 0.6 seconds, so by Space 1.6 seconds have gone by since the letter, yet the box stays; it
  // yields after a pause of 0.8.
  for (const key of ['Enter', 'Escape']) await pressAfter(0.5, key);
  await pressAfter(0.6, ' ', 'Space');
  expect(await button.evaluate((still) => still.isConnected)).toBe(true);
  await pressAfter(0.8, ' ', 'Space');
  expect(await answered).toBe(0);
  // The key that closed the upper box counts for the one below as well: Enter 0.3 seconds later
  // does nothing, and 0.8 seconds after that it answers.
  await pressAfter(0.3, 'Enter');
  expect(await earlier.evaluate((still) => still.isConnected)).toBe(true);
  await pressAfter(0.8, 'Enter');
  expect(await below).toBe(0);
});

test('without a window of its own it stands in a small one that holds all of its text', async () => {
  const answered = runtime.desktop.showMessage(null, {
    ...box,
    kind: 'error',
    detail: 'A long detail that needs many lines. '.repeat(30),
    buttons: ['OK'],
    cancel: 0,
  });
  const small = await runtime.pageAt('system/index.html');
  const button = await (await find(small, 'OK, button')).boundingBox();
  const size = await small.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  expect(size.width).toBeLessThan(500);
  // The lower edge of the button, the last thing in the box, must lie within the page, or the long
  // text would have pushed it out of the window.
  expect((button?.y ?? 0) + (button?.height ?? 0)).toBeLessThan(size.height);
  // Enter sent at once would be lost, and the answer awaited below would never come.
  await wait(REST_MS);
  // The window is gone before the key is let go.
  press(small, 'Enter').catch(() => {});
  expect(await answered).toBe(0);
});

test('a box whose window goes away answers as if it had been closed', async () => {
  const other = await runtime.open({ page: 'other.html' });
  const answered = runtime.desktop.showMessage(other, box);
  await find(await runtime.pageAt('other.html'), 'Skip this song?, alertdialog');
  await other.destroy();
  // Nobody chose a button, so the answer is the cancel index.
  expect(await answered).toBe(2);
});

test('cancelled, every dialog of a window ends as given up, and later ones too; errors can still be told', async () => {
  const { desktop } = runtime;
  const question = { title: 'Choose a song', button: 'Open', startAt: null, filters: [] };
  const chosen = desktop.files.openFile(host, question);
  await find(page, 'Choose a song, dialog');
  const answered = desktop.showMessage(host, box);
  await find(page, 'Skip this song?, alertdialog');
  // This stays in force: a later test that asks something in the host window would be given up at
  // once.
  desktop.cancelDialogs();
  expect(await Promise.all([chosen, answered])).toEqual([null, 2]);
  // Nobody answers these two, so they can be awaited directly; they end by themselves with null
  // for the file and the cancel index for the box.
  expect(await Promise.all([desktop.files.openFile(host, question), desktop.showMessage(host, box)])).toEqual([
    null,
    2,
  ]);
  // The answers may arrive before the page has its focus back, hence the polling.
  await expect.poll(focused).toBe('field');

  const told = desktop.showMessage(null, { ...box, buttons: ['OK'], cancel: 0 });
  const small = await runtime.pageAt('system/index.html');
  await find(small, 'OK, button');
  await wait(REST_MS);
  press(small, 'Enter').catch(() => {});
  expect(await told).toBe(0);
});
