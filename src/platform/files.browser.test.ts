/*
 * Drives the real file dialogs in a browser by keyboard and mouse, over a temporary home with a
 * Music folder. A test asks for files, waits until the dialog stands, acts as a user would, and
 * then compares the answer with real paths. All tests share one runtime, one page and one folder
 * tree, so folders made by one are there for those after it; this is why the later ones create
 * theirs with the recursive option.
 */
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { TestDesktop } from './desktop.fixture.ts';
import { find, press, says, startDrawingDesktop } from './dialogs.fixture.ts';
import type { AppWindow } from './platform.ts';

const home = mkdtempSync(join(tmpdir(), 'files-'));
const music = join(home, 'Music');
const song = (name: string) => join(music, name);
/**
 * Chosen for sorting and filtering: numbers of one and two digits, an ending in capitals, other
 * scripts, a file of another kind, and a hidden one.
 */
const files = [
  'Kettle Song 2.mp4',
  'Kettle Song 10.MP4',
  'Fog.mp4',
  '夜風とミルクティー.mp4',
  'قارب من ورق.mp4',
  'notes.txt',
  '.hidden.mp4',
];
const videos = { name: 'Videos', extensions: ['mp4', 'mkv'] };
const all = { name: 'All files', extensions: ['*'] };

let runtime: TestDesktop;
let host: AppWindow;
let page: Page;

const question = (more: object = {}) => ({
  title: 'Choose a song',
  button: 'Open',
  startAt: music,
  filters: [videos, all],
  ...more,
});
const saving = (more: object = {}) => ({
  ...question({ button: 'Save', startAt: song('Fog.mp4') }),
  askBeforeOverwrite: true,
  ...more,
});

/** The dialog stands when its title does. */
async function asked<Answer>(answer: Promise<Answer>): Promise<{ readonly answer: Promise<Answer> }> {
  // A key pressed before the dialog stands would go to the page behind it.
  await find(page, 'Choose a song, dialog');
  // The promise is wrapped in an object because an async function that returned it bare would wait
  // for the answer, which only comes after the test has acted.
  return { answer };
}
/** Letter after letter without a wait: after a second the list takes the next one for the beginning of another name. */
const typeName = (name: string) => Promise.all([...name].map((letter) => page.keyboard.type(letter)));
/**
 * Reads only the rows that are drawn at the moment, in their order.
 */
const shownRows = () =>
  page.$$eval('aria/[role="option"]', (rows) => rows.flatMap((row) => row.getAttribute('title') ?? []));
/**
 * Names and times of change together show whether a file was added, removed or written. lstat
 * looks at a link itself, so the broken one doesn't fail.
 */
const traces = () => readdirSync(music).map((name) => [name, lstatSync(song(name)).mtimeMs]);

beforeAll(async () => {
  mkdirSync(join(music, 'Duets'), { recursive: true });
  for (const name of files) writeFileSync(song(name), name);
  // One link leads nowhere and must not be listed; the next leads to a file and must be listed
  // like one.
  symlinkSync('nowhere', song('Broken link.mp4'));
  symlinkSync('Fog.mp4', song('A link.mp4'));
  // Must be set before the runtime starts, as the file dialogs read the home folder once, when
  // they are created.
  process.env.HOME = home;
  runtime = await startDrawingDesktop({
    'host.html': '<!doctype html><title>Host</title><input id="field"><button>Import</button>',
  });
  host = await runtime.open({ page: 'host.html' });
  page = await runtime.pageAt('host.html');
});
afterAll(async () => {
  // The runtime is missing when the start has failed, and the folder must be removed even then.
  await runtime?.close();
  rmSync(home, { recursive: true, force: true });
});
// Gives each test the same starting point, and the first one a field to which the focus must
// return.
beforeEach(() => page.focus('#field'));

test('one file, found by typing its beginning; hidden and other kinds stay out of sight', async () => {
  const { answer } = await asked(runtime.desktop.files.openFile(host, question()));
  // Folders come first, and numbers are sorted by value, so 2 stands before 10. The hidden file,
  // the text file and the broken link are absent.
  expect(await shownRows()).toEqual([
    'Duets',
    'A link.mp4',
    'Fog.mp4',
    'Kettle Song 2.mp4',
    'Kettle Song 10.MP4',
    'قارب من ورق.mp4',
    '夜風とミルクティー.mp4',
  ]);
  // The final 1 matters: it passes over "Kettle Song 2.mp4" and fits only "Kettle Song 10.MP4".
  await typeName('kettle song 1');
  await press(page, 'Enter');
  expect(await answer).toBe(song('Kettle Song 10.MP4'));
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('field');
});

test('letters belong together by when they were pressed, not by when a busy page hears of them', async () => {
  const { answer } = await asked(runtime.desktop.files.openFile(host, question()));
  const session = await page.createCDPSession();
  const timestamp = Date.now() / 1_000;
  // Both keys carry the same time although they are sent more than a second apart. Read together,
  // "fa" fits no name and the selection stays on "Fog.mp4"; read apart, the "a" would move it to
  // "A link.mp4".
  for (const text of 'fa') {
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', key: text, text, timestamp });
    await wait(1_100);
  }
  await press(page, 'Enter');
  expect(await answer).toBe(song('Fog.mp4'));
});

test('several files come in the order in which they were chosen', async () => {
  const { answer } = await asked(runtime.desktop.files.openFiles(host, question()));
  // Selects "Kettle Song 2.mp4" first, although "Fog.mp4" stands above it in the list. An answer
  // in list order would therefore fail.
  await page.keyboard.type('kettle');
  await page.keyboard.down('Control');
  for (const name of ['Fog.mp4', '夜風とミルクティー.mp4']) await (await find(page, `${name}, option`)).click();
  await page.keyboard.up('Control');
  // The row's name ends with its place in the order of choice, so this waits until the third file
  // is counted.
  await find(page, '夜風とミルクティー.mp4 3, option');
  await press(page, 'Enter');
  expect(await answer).toEqual(['Kettle Song 2.mp4', 'Fog.mp4', '夜風とミルクティー.mp4'].map(song));
});

test('folders are walked by keyboard, and the folder one comes out of stays selected', async () => {
  const { answer } = await asked(runtime.desktop.files.chooseFolder(host, { ...question(), startAt: home }));
  await page.keyboard.type('mus');
  await press(page, 'Enter');
  await find(page, 'Duets, option');
  await press(page, 'Backspace');
  await find(page, 'Music, option');
  // Nothing is selected anew after going back, so this Enter reaches "Duets" only if "Music" is
  // still selected.
  await press(page, 'Enter');
  await find(page, 'Duets, option');
  await press(page, 'ArrowDown');
  // Enter would go into the framed folder; the button takes it.
  await (await find(page, 'Open, button')).click();
  expect(await answer).toBe(song('Duets'));
});

test('letters typed in one folder say nothing in the next', async () => {
  const { answer } = await asked(runtime.desktop.files.openFile(host, { ...question(), startAt: home }));
  await page.keyboard.type('mus');
  await press(page, 'Enter');
  await find(page, 'Fog.mp4, option');
  // Follows quickly on "mus". If those letters still counted, the list would search for "musfog"
  // and find nothing.
  await page.keyboard.type('fog');
  await press(page, 'Enter');
  expect(await answer).toBe(song('Fog.mp4'));
});

test('Enter goes into the folder with the frame, and takes only one that holds none, or one that was clicked', async () => {
  mkdirSync(song('Duets/Slow/Sad'), { recursive: true });
  const choose = () => asked(runtime.desktop.files.chooseFolder(host, { ...question(), startAt: song('Duets') }));
  // Enter goes from "Duets" into "Slow" and from there into "Sad". That one holds no folder, so
  // the third Enter chooses it.
  const byKeys = await choose();
  await press(page, 'Enter');
  await find(page, 'Sad, option');
  await press(page, 'Enter');
  await says(page, 'There are no folders in here.');
  await press(page, 'Enter');
  expect(await byKeys.answer).toBe(song('Duets/Slow/Sad'));

  const byMouse = await choose();
  // After a click on a folder's button Enter takes that folder, and doesn't go on into "Duets"
  // below it.
  await (await find(page, 'Music, button')).click();
  await find(page, 'Duets, option');
  await press(page, 'Enter');
  expect(await byMouse.answer).toBe(music);

  const ofFile = await asked(runtime.desktop.files.openFile(host, question()));
  // When a file is asked for, the first row is the folder "Duets", so Enter goes into it. After
  // the way back two steps down lead over "A link.mp4" to "Fog.mp4".
  await press(page, 'Enter');
  await find(page, 'Slow, option');
  await press(page, 'Backspace');
  await find(page, 'Fog.mp4, option');
  await press(page, 'ArrowDown', 'ArrowDown', 'Enter');
  expect(await ofFile.answer).toBe(song('Fog.mp4'));
});

test('opened by a click it frames no folder: Enter takes the one that is shown, until a key leads to another', async () => {
  const chooseByClick = async () => {
    // The click on the page's own button makes the mouse the last thing used before the dialog
    // opens.
    await page.click('button');
    return asked(runtime.desktop.files.chooseFolder(host, question()));
  };
  const shown = await chooseByClick();
  await press(page, 'Enter');
  expect(await shown.answer).toBe(music);

  mkdirSync(song('Duets/Slow'), { recursive: true });
  const framed = await chooseByClick();
  // Shift alone is enough to bring the frame to "Duets", and Enter then goes into it and does not
  // take "Music".
  await press(page, 'Shift', 'Enter');
  await find(page, 'Slow, option');
  await press(page, 'Escape');
  expect(await framed.answer).toBeNull();
});

test('a typed folder is looked into, and the next Enter chooses it, not the one in it that the dialog stood in', async () => {
  const { answer } = await asked(runtime.desktop.files.chooseFolder(host, { ...question(), startAt: song('Duets') }));
  await press(page, 'Tab');
  await press(page, 'Control+a');
  // Typed text is resolved from the folder on show, so ".." in "Duets" means "Music".
  await page.keyboard.type('..');
  await press(page, 'Enter');
  await find(page, 'Duets, option');
  // "Duets" is listed again at this point, but the answer has to be the folder that was typed.
  await press(page, 'Enter');
  expect(await answer).toBe(music);
});

test('paths can be typed; what is not there is said, and the dialog stays', async () => {
  const { answer } = await asked(runtime.desktop.files.openFile(host, question({ startAt: home })));
  // The sentence names "Musik" without the slash that was typed after it.
  await page.keyboard.type('~/Musik/');
  await press(page, 'Enter');
  await says(page, '“Musik” was not found.');
  await press(page, 'Control+a');
  await page.keyboard.type('~/Music');
  await press(page, 'Enter');
  await find(page, 'Fog.mp4, option');
  await press(page, 'Control+a');
  // By now the dialog shows "Music", and the path is resolved from there: into "Duets", out again,
  // and on to the file.
  await page.keyboard.type('Duets/../Fog.mp4');
  await press(page, 'Enter');
  expect(await answer).toBe(song('Fog.mp4'));
});

test('saving asks before a file would be replaced, adds the ending, and touches nothing', async () => {
  const before = traces();
  const first = await asked(runtime.desktop.files.saveAs(host, saving()));
  await press(page, 'Enter');
  await find(page, 'Replace “Fog.mp4”?, alertdialog');
  // Enter on the question must not replace the file: the dialog is still there afterwards and
  // takes another name.
  await press(page, 'Enter');
  // Replaces the old name in the field, and "Mist" gets ".mp4", the first extension of the filter.
  await page.keyboard.type('Mist');
  await press(page, 'Enter');
  expect(await first.answer).toBe(song('Mist.mp4'));

  const second = await asked(runtime.desktop.files.saveAs(host, saving()));
  await press(page, 'Enter');
  await (await find(page, 'Replace, button')).click();
  expect(await second.answer).toBe(song('Fog.mp4'));

  // With askBeforeOverwrite off, one Enter is enough for a file that exists.
  const third = await asked(runtime.desktop.files.saveAs(host, saving({ askBeforeOverwrite: false })));
  await press(page, 'Enter');
  expect(await third.answer).toBe(song('Fog.mp4'));
  // Holds for all three answers, also for the agreed replacement: the dialog only names the file,
  // and writing it is up to the caller.
  expect(traces()).toEqual(before);
});

test('the mouse alone: a place, a new folder, the kind of files, a double click', async () => {
  const saved = await asked(runtime.desktop.files.saveAs(host, saving()));
  await (await find(page, 'Home, button')).click();
  await find(page, 'Music, option');
  await (await find(page, 'New folder, button')).click();
  await find(page, 'New folder, dialog');
  await page.keyboard.type('Backups');
  await (await find(page, 'Create, button')).click();
  // The new folder is entered as soon as it is created, so its emptiness is read out.
  await says(page, 'This folder is empty.');
  await (await find(page, 'Save, button')).click();
  // The file name from the start is kept through the change of folder.
  expect(await saved.answer).toBe(join(home, 'Backups/Fog.mp4'));

  const { answer } = await asked(runtime.desktop.files.openFile(host, question()));
  // The value is the index of the filter, here "All files", without which "notes.txt" is not
  // listed.
  await (await find(page, 'Kind of files, combobox')).select('1');
  await (await find(page, 'notes.txt, option')).click({ count: 2 });
  expect(await answer).toBe(song('notes.txt'));
});

test('a folder of 50,000 files opens and is searched at once, with only the rows in sight drawn', async () => {
  const many = join(home, 'Many');
  mkdirSync(many);
  for (let number = 1; number <= 50_000; number++) writeFileSync(join(many, `Song ${number}.mp4`), '');
  const { answer } = await asked(runtime.desktop.files.openFile(host, question({ startAt: many })));
  // The limit is far below 50,000, so it fails if rows out of sight are drawn too.
  expect((await shownRows()).length).toBeLessThan(40);
  // The searched name is far outside the drawn rows, so the search has to work on the whole list
  // and not on what is drawn.
  await typeName('song 49999');
  await press(page, 'Enter');
  expect(await answer).toBe(join(many, 'Song 49999.mp4'));
});

test('the page can neither read the dialog nor press its keys and buttons', async () => {
  const { answer } = await asked(runtime.desktop.files.openFile(host, question({ startAt: song('Fog.mp4') })));
  const read = await page.evaluate(() => {
    const layers = [...document.querySelectorAll('system-layer')];
    // Events made by a script are sent to the window, to the focused element and to the layers
    // themselves, composed so that they could cross shadow borders.
    for (const target of [window, document.activeElement, ...layers]) {
      for (const key of ['Enter', 'Escape']) {
        target?.dispatchEvent(new KeyboardEvent('keydown', { key, code: key, bubbles: true, composed: true }));
      }
      target?.dispatchEvent(new MouseEvent('click', { bubbles: true, composed: true }));
    }
    return layers.map((layer) => [layer.shadowRoot, layer.textContent, layer.innerHTML]);
  });
  // Null is the shadow root that the page can't get, and the empty text is all it sees of the
  // content. If no layer were found, the set would be empty and the test would fail.
  expect(new Set(read.flat())).toEqual(new Set([null, '']));
  // Real keys still work, and one step down from "Fog.mp4" is "Kettle Song 2.mp4". The scripted
  // Enter and Escape have thus neither chosen nor closed anything.
  await press(page, 'ArrowDown', 'Enter');
  expect(await answer).toBe(song('Kettle Song 2.mp4'));
});

test('giving up answers nothing', async () => {
  const { answer } = await asked(runtime.desktop.files.openFiles(host, question()));
  await press(page, 'Escape');
  // Null, not an empty list, also where several files could be chosen.
  expect(await answer).toBeNull();
});
