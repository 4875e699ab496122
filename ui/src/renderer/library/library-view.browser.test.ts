/*
 * Drives the song library in a real browser page with keys and mouse, and checks what the host
 * would see: rows, focus, dialogs and saved settings. One page is opened for all tests, and each
 * test begins by loading it afresh with its own variation of START. The helpers read the page's
 * DOM, and some tests also ask or replace functions of the page's qmr object. Much of it is about
 * timing, so some steps are awaited and others deliberately sent without waiting. Where results
 * arrive later, the tests poll instead of reading once.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { clickAgain } from '../../../../test/host-page/click-again.ts';
import { takeHandClock } from '../../../../test/host-page/hand-clock.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

/**
 * Tests spread this object and override single fields, such as show or width. The const assertion
 * keeps 'small' a literal type instead of a plain string.
 */
const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If the page couldn't be opened, host is still unset; the optional call keeps a second error from
// hiding the first.
afterAll(() => host?.close());

type Key = Parameters<OpenHostPage['page']['keyboard']['press']>[0];

/**
 * Each key is awaited before the next one is sent. Tests that need keys to overtake the page call
 * press several times without awaiting it.
 */
const press = async (...keys: readonly Key[]) => {
  for (const key of keys) await host.page.keyboard.press(key);
};
/**
 * Three clicks select what is in the field, so the new words replace the old search instead of
 * being added to it.
 */
const find = async (words: string) => {
  const field = await host.page.$('input[type=search]');
  await field?.click({ count: 3 });
  await field?.type(words);
  // The search comes right after the picture that shows the last letter.
  await host.page.evaluate(
    () => new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(() => setTimeout(resolve)))),
  );
};
const ROWS = '[aria-label=Songs] [role=option]';
/** The text of the row's first cell, and of the one with the focus. */
const titles = () => host.page.$$eval(ROWS, (rows) => rows.map((row) => row.querySelector('[dir]')?.textContent));
/**
 * The search goes upwards from the focus, so a button inside a row counts as that row. Outside the
 * rows the result is null.
 */
const focused = () =>
  host.page.evaluate(() => document.activeElement?.closest('[data-row]')?.querySelector('[dir]')?.textContent ?? null);
/**
 * The whole body is searched, so a text that is already there ends the wait at once. The words
 * must therefore be ones that only the awaited change brings.
 */
const until = (text: string) =>
  host.page.waitForFunction((wanted) => document.body.textContent.includes(wanted), {}, text);

test('a song is found by two words and queued, all by keys', async () => {
  const { page, load } = host;
  await load(START);
  // Without a search or a filter the list stays empty, so the song found next is there because of
  // the two words.
  expect(await titles()).toEqual([]);
  await find('song oona');
  expect(await titles()).toEqual(['Kettle Song']);
  await press('ArrowDown');
  expect(await focused()).toBe('Kettle Song');
  await press('Enter');
  await page.waitForSelector('dialog:modal input:focus');
  await page.keyboard.type('Big Dave');
  // Two Tabs lead from the name to the button that sends the request, so that no mouse is needed.
  await press('Tab', 'Tab', 'Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  const queue = () =>
    page.$$eval('[aria-label="Singer Rotation"] [role=option]', (rows) => rows.map((row) => row.textContent));
  expect(await queue()).toContainEqual(expect.stringMatching(/Big Dave.*Kettle Song/));
});

test('Enter that is held down opens the dialog, or sends it, and no more; a second press may follow at once', async () => {
  const { page, load } = host;
  await load(START);
  await find('song oona');
  const queued = () => page.evaluate(() => qmr.getState().then(({ requests }) => requests.length));
  const before = await queued();
  // Pressing down a key that is already down makes Puppeteer send a repeat, as a held key does.
  // The first press must have its effect before the repeats begin; then five more follow, and the
  // key goes up only at the end.
  const hold = async (until: string) => {
    await page.keyboard.down('Enter');
    await page.waitForSelector(until);
    for (let repeats = 0; repeats < 5; repeats += 1) await page.keyboard.down('Enter');
    await page.keyboard.up('Enter');
  };
  await press('ArrowDown');
  await hold('dialog input:focus');
  expect(await page.$('dialog')).not.toBeNull();
  expect(await queued()).toBe(before);
  // waitForSelector can wait for something to be there; this selector turns the absence of a
  // dialog into such a thing.
  await hold('body:not(:has(dialog))');
  expect(await page.$('dialog')).toBeNull();
  // Six keydowns reached the page in this hold, and exactly one request came of them.
  expect(await queued()).toBe(before + 1);
});

test('Enter pressed twice at once neither sends the dialog that it opens nor opens the one that it sends', async () => {
  const { page, load } = host;
  await load(START);
  await find('song oona');
  const queued = () => page.evaluate(() => qmr.getState().then(({ requests }) => requests.length));
  const before = await queued();
  const hand = await takeHandClock(page);
  // The second Enter falls into the time in which the dialog is opening and must not send it. The
  // B sent right behind it shows that typing gets through: the field holds exactly that letter.
  await press('ArrowDown', 'Enter', 'Enter', 'B');
  await page.waitForSelector('dialog input:focus');
  expect(await queued()).toBe(before);
  expect(await page.$eval('dialog input', ({ value }) => value)).toBe('B');
  await press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  // Right after the sending, two more presses must not open the dialog for the song again. After
  // hand.pause() below, a single Enter does, so the key is held back only for a while.
  await press('Enter', 'Enter');
  expect(await page.$('dialog')).toBeNull();
  expect(await queued()).toBe(before + 1);
  await hand.pause();
  await press('Enter');
  await page.waitForSelector('dialog input:focus');
});

test('however often a song is clicked at once, the name that is typed next reaches the dialog', async () => {
  const { page, load } = host;
  await load(START);
  await find('song oona');
  const title = await page.$(`${ROWS} [dir]`);
  // The place is measured before the first click, because the dialog will cover the row. The later
  // clicks then land on whatever is there by that time.
  const { x = 0, y = 0 } = (await title?.boundingBox()) ?? {};
  await takeHandClock(page);
  // Some systems count to three, and begin anew.
  for (const count of [3, 2]) await page.mouse.click(x + 5, y + 5, { count });
  expect(await page.$('dialog input:focus')).not.toBeNull();
  // Another place is meant, however quickly it follows.
  await page.click('dialog button::-p-text(Cancel)');
  await page.waitForFunction(() => !document.querySelector('dialog'));
});

test('who is quicker than the search gets what he has typed, never a song that was found before', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  // The presses are started but not awaited: the result is a list of promises, one for each
  // letter. The keys go out in order without waiting for the page to answer.
  const type = (words: string) => [...words].map((letter) => press(letter as Key));
  const searchAnew = () => page.$eval('input[type=search]', (field) => (field as HTMLInputElement).select());

  await find('avenue');
  await searchAnew();
  // The old songs are still listed when Arrow Down and Enter are sent. The dialog must be for a
  // song with 'Moon', not for one found by 'avenue'.
  await Promise.all([...type('moon'), press('ArrowDown'), press('Enter')]);
  const dialog = await page.waitForSelector('dialog:modal');
  expect(await dialog?.evaluate(({ textContent }) => textContent)).toContain('Moon');
  await press('Escape');

  await find('avenue');
  const row = await page.$(`${ROWS}[data-row="3"] [dir]`);
  const { x = 0, y = 0 } = (await row?.boundingBox()) ?? {};
  await searchAnew();
  // The double click aims at where the fourth row of the old result lay, while the new letter is
  // still on its way.
  await Promise.all([...type('m'), page.mouse.click(x + 5, y + 5, { count: 2 })]);
  // Either the new song at that place, or none.
  expect(await page.$$eval('dialog', (open) => open.map(({ textContent }) => textContent).join())).not.toContain(
    'Avenue',
  );
});

test('arrow keys walk through the songs and stop at the ends; Tab leads on into the row', async () => {
  await host.load(START);
  // The catalog has more songs by them.
  await host.page.evaluate('cutLine(true)');
  await find('unhurried');
  const [first, second] = await titles();
  // The first Arrow Down enters the list at song one, and Arrow Up has nowhere to go. From there
  // three more presses can move only once, as there are two songs, so the focus ends on the
  // second.
  await press('ArrowDown', 'ArrowUp');
  expect(await focused()).toBe(first);
  await press('ArrowDown', 'ArrowDown', 'ArrowDown');
  expect(await focused()).toBe(second);
  expect(await host.page.$$eval(`${ROWS}[aria-selected=true]`, (rows) => rows.length)).toBe(1);
  // Tab goes from the row to the artist in it, and Enter browses that artist's songs.
  await press('Tab', 'Enter');
  await until('Artist · The Unhurried Postmen');
  expect(await titles()).toHaveLength(2);
});

test('a click on a heading sorts up, down and not at all; filters and the reset button narrow and widen', async () => {
  const { page, load } = host;
  await load(START);
  await find('o');
  const found = await titles();
  const sort = async () => {
    await page.click('[data-column=title]');
    return titles();
  };
  // The expected order is made here from the titles found, not written down. A textContent may be
  // undefined or null: the default values cover the first, the ?? the second.
  const up = found.toSorted((one = '', other = '') => (one ?? '').localeCompare(other ?? ''));
  expect(await sort()).toEqual(up);
  expect(await page.$eval('[data-column=title]', (head) => head.getAttribute('aria-label'))).toBe(
    'Name / Title, ascending',
  );
  expect(await sort()).toEqual(up.toReversed());
  // The third click takes the sorting away, and the select falls back to the starting order.
  await sort();
  expect(await page.$eval('[aria-label="Sort songs"]', (select) => (select as HTMLSelectElement).value)).toBe(
    'import-oldest',
  );
  await page.select('[aria-label="Filter songs"]', 'explicit');
  expect(await titles()).toEqual(['Gravel and Honey']);
  await page.focus('[aria-label^=Reset]');
  // Reset also empties the search, hence no songs. The pressed button goes away with it, yet the
  // focus must land on another button and not be lost to the body.
  await press('Enter');
  expect(await titles()).toEqual([]);
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('BUTTON');
  // Duets are looked for without a word.
  await page.select('[aria-label="Filter songs"]', 'duets');
  // The list that was empty learns its height with the next picture.
  await expect.poll(titles).toHaveLength(2);
});

test('by duration, the songs’ files are asked first; one whose file is missing can’t be queued', async () => {
  const { page, load } = host;
  await load({ ...START, filesAreLost: true });
  await find('o');
  await page.click('[aria-label^="Sort or"] [data-column=duration]');
  const durations = () =>
    page.$$eval(`${ROWS} [data-column=duration]`, (cells) => cells.map((cell) => cell.textContent));
  // The durations come in only after the files have been asked, so the list is polled until it has
  // settled. The song without a duration stands last, behind the longest one.
  await expect.poll(durations).toEqual(['2:30', '3:01', '3:03', '3:05', '3:07', '3:40', '4:17', '4:58', '']);

  await find('kettle');
  await until('File missing');
  await press('ArrowDown', 'Enter');
  // Enter and the double click are both tried, since each of them opens the dialog for a song
  // whose file is there.
  await page.click(ROWS, { count: 2, offset: { x: 300, y: 10 } });
  expect(await page.$('dialog')).toBe(null);
});

test('columns and sources are chosen by keys and kept in the preferences', async () => {
  const { page, load } = host;
  await load({ ...START, width: 1920 });
  const heads = () =>
    page.$$eval('[aria-label^="Sort or"] [data-column]', (all) => all.map((head) => head.textContent));
  await page.focus('[aria-label="Choose result columns"]');
  await press('Enter');
  await page.waitForSelector(':popover-open input:focus');
  // The box of the artist column has the focus when the list opens, so Space takes that column
  // away and a second Space brings it back. The second works only if the focus has stayed there.
  await press('Space');
  await page.waitForFunction(() => !document.querySelector('[data-column=artist]'));
  // The box keeps the focus while its change is saved.
  await press('Space');
  await page.waitForSelector('[data-column=artist]');
  await press('Escape');
  expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Choose result columns');
  expect(await heads()).toHaveLength(7);

  await page.focus('[aria-label="Filter by source"]');
  await press('Enter');
  await page.waitForSelector(':popover-open input:focus');
  await press('Space');
  // Nothing was typed in this test: choosing a source is enough to list songs. The settings are
  // then read back to show that the choice was saved.
  await page.waitForSelector(ROWS);
  expect((await page.evaluate(() => qmr.getSettings())).settings.librarySourceFilters).toEqual(['local']);
});

test('a source whose account is away keeps its place in the open list when it is unticked', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { librarySourceFilters: ['karafun'] } });
  const sources = () => page.$$eval(':popover-open label', (all) => all.map((label) => label.textContent));
  await page.click('[aria-label="Filter by source"]');
  // The order is remembered as well as the names, as the list is compared as a whole after the box
  // is unticked.
  const before = await sources();
  expect(before).toContain('KaraFun');
  await page.locator(':popover-open ::-p-aria([name="KaraFun"])').click();
  await expect
    .poll(() => page.evaluate(() => qmr.getSettings().then(({ settings }) => settings.librarySourceFilters)))
    .toEqual([]);
  // The boxes are disabled while the choice is saved; the list is compared once they can be used
  // again.
  await page.waitForSelector(':popover-open input:enabled');
  expect(await sources()).toEqual(before);
  await press('Escape');
  await page.click('[aria-label="Filter by source"]');
  // Only a newly opened list leaves the source out. While it was open, nothing moved under the
  // pointer.
  await expect.poll(sources).toEqual(before.filter((source) => source !== 'KaraFun'));
});

test('in a narrow window titles go before empty columns, and the star is in sight however many there are', async () => {
  const { page, load } = host;
  const heads = () =>
    page.$$eval('[aria-label="Sort or choose result columns"] [data-column]', (found) =>
      found.map((head) => head.getAttribute('data-column')),
    );
  await load({ ...START, width: 1280 });
  await find('song');
  // The columns depend on what is in them, so the check waits for a duration to be shown before it
  // reads the headings.
  await until('3:07');
  expect(await heads()).toEqual(['title', 'artist', 'duration', 'source', 'code', 'date']);
  // What had something in it once stays.
  await find('gravel');
  await until('Gravel and Honey');
  expect(await heads()).toContain('code');
  // What the host adds is there at once.
  await page.evaluate(() => qmr.saveSettings({ libraryResultFields: ['title', 'artist'] }));
  // Removing the date first and then adding the brand tells the two changes apart. Each wait is
  // for a column that only the setting just saved can explain.
  await page.waitForFunction(() => !document.querySelector('[data-column=date]'));
  await page.evaluate(() => qmr.saveSettings({ libraryResultFields: ['title', 'artist', 'brand'] }));
  await page.waitForSelector('[data-column=brand]');

  await load({
    ...START,
    width: 1000,
    settings: { libraryResultFields: ['title', 'artist', 'source', 'date', 'filename'] },
  });
  await find('song');
  await until('Kettle Song.mp4');
  // Both right edges are measured in one call, so they belong to the same layout. The star lies
  // inside when its edge is left of the edge of the main area.
  const { star, list } = await page.$eval('[aria-label="Star Kettle Song in KJ Picks"]', (button) => ({
    star: button.getBoundingClientRect().right,
    list: button.closest('main')?.getBoundingClientRect().right ?? 0,
  }));
  expect(star).toBeLessThan(list);
});

test('a small window has room for four songs below the result of an import', async () => {
  await host.load({ ...START, width: 850, height: 668 });
  await host.page.evaluate(`tellImport({ jobId: 'first', phase: 'completed', processed: 3 })`);
  await until('Import complete');
  await find('a');
  // A row may be in the document and still be covered or cut off. The point tried is near its
  // lower edge: with left 20 and bottom 600 it is (60, 598). Outside the window elementFromPoint
  // gives null, and contains(null) is false.
  const isSeen = (row: Element) => {
    const { left, bottom } = row.getBoundingClientRect();
    return row.contains(document.elementFromPoint(left + 40, bottom - 2));
  };
  const fourth = await host.page.waitForSelector(`${ROWS}[aria-posinset="4"]`);
  expect(await fourth?.evaluate(isSeen)).toBe(true);
});

test('the menu of a song opens by mouse and by key, and what it does is done', async () => {
  const { page, load } = host;
  await load(START);
  await find('fog');
  await press('ArrowDown');
  await page.keyboard.down('Shift');
  await press('F10');
  await page.keyboard.up('Shift');
  await page.waitForSelector('[role=menu] :focus');
  // Only the enabled items are listed, in order; the counts of Arrow Down below rely on that
  // order.
  expect(await page.$$eval('[role=menuitem]:enabled', (items) => items.map((item) => item.textContent))).toEqual([
    'Add to Queue',
    'Play Song Now',
    'Add to Playlist',
    'From the Same Artist',
    'From the Same Brand',
    'Edit Metadata',
    'Relink File…',
    'Remove from Library…',
    'Show in Files…',
  ]);
  // The first item has the focus, so four steps lead to the fifth, 'From the Same Brand'. The song
  // has no known brand, so a message comes and the focus returns to the song. Three steps, further
  // down, lead to the fourth, the artist.
  await press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await until('No karaoke brand is known for this recording.');
  expect(await focused()).toBe('Fog');
  await page.click(ROWS, { button: 'right', offset: { x: 300, y: 10 } });
  await page.waitForSelector('[role=menu] :focus');
  await press('ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter');
  await until('Artist · Ida Pell');
});

test('a star puts a song among the host’s favourites and keeps the focus; a double click on it queues nothing', async () => {
  const { page, load } = host;
  await load(START);
  await find('fog');
  await page.focus('[aria-label^="Star Fog"]');
  await press('Enter');
  // The selector asks for the new name, the pressed state and the focus together, so a button that
  // was replaced and lost the focus wouldn't pass.
  await page.waitForSelector('[aria-label="Remove Fog from KJ Picks"][aria-pressed=true]:focus');
  await press('Enter');
  await page.waitForSelector('[aria-label="Star Fog in KJ Picks"]:focus');
  // Two clicks on the star must not count as a double click on the row, which would open the
  // dialog.
  await page.click('[aria-label^="Star Fog"]', { count: 2 });
  expect(await page.$('dialog')).toBe(null);
});

test('of 50,000 songs only those in sight are drawn, and the last one is one key away', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await find('a');
  await press('ArrowDown', 'End');
  // Both values are strings, so they are equal only if the focused song is the last of the set.
  // The size is turned into a number for the comparison with 40,000.
  const last = await page.$eval(`${ROWS}:focus`, (row) => [row.ariaPosInSet, row.ariaSetSize]);
  expect(last[0]).toBe(last[1]);
  expect(Number(last[1])).toBeGreaterThan(40_000);
  // The list tells its full size through ARIA, while fewer than 60 rows are really in the
  // document.
  expect((await titles()).length).toBeLessThan(60);
  // The row with the focus goes when its artist is browsed: the keys go on working.
  await press('Tab', 'Enter');
  await until('Artist · ');
  await page.waitForSelector(`${ROWS}:focus`);
  await press('Home');
  expect(await page.$eval(`${ROWS}:focus`, (row) => row.ariaPosInSet)).toBe('1');
});

test('from the search field Arrow Down leads to the first song, however far away the chosen one is', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await find('avenue');
  const first = (await titles())[0];
  const toField = () => page.focus('input[type=search]');
  await press('ArrowDown', 'End');
  expect(await focused()).not.toBe(first);
  await toField();
  await press('ArrowDown');
  expect(await focused()).toBe(first);
  await press('End');
  await toField();
  // The two presses are sent without waiting. The first leads from the field to song one and the
  // second on to song two, though the song chosen before was the last.
  await Promise.all([press('ArrowDown'), press('ArrowDown')]);
  expect(await page.$eval(`${ROWS}:focus`, (row) => row.ariaPosInSet)).toBe('2');
});

test('no file is read for songs that pass by quickly; where the list rests they are', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await find('avenue');
  const shown = await page.evaluate(async (rowsOfList) => {
    const { getLibraryMetadata } = qmr;
    const asked: string[] = [];
    // The replacement notes the ids and passes them on to the real function, so the songs still
    // get their durations.
    const read: typeof getLibraryMetadata = (ids) => {
      asked.push(...ids);
      return getLibraryMetadata(ids);
    };
    Object.assign(qmr, { getLibraryMetadata: read });
    const list = document.querySelector('[aria-label=Songs]')?.parentElement;
    const nextPicture = () => new Promise((resolve) => requestAnimationFrame(resolve));
    // Twenty steps of 4,000 pixels pass by with only a turn of the event loop between them, too
    // short for the list to come to rest.
    for (let step = 0; step < 20; step += 1) {
      list?.scrollBy(0, 4_000);
      // The browser tells of it with the next picture. On a busy computer the list would rest until then.
      list?.dispatchEvent(new Event('scroll'));
      await new Promise((resolve) => setTimeout(resolve));
    }
    const hasDuration = (row: Element) =>
      /\d:\d\d/.test(row.querySelector('[data-column=duration]')?.textContent ?? '');
    const rows = () => [...document.querySelectorAll(rowsOfList)].slice(1);
    // The wait for a duration is half of the test: it shows that the songs are read where the list
    // stops. Without it, a list that never reads anything would pass.
    while (!rows().some(hasDuration)) await nextPicture();
    return { asked: asked.length, inSight: rows().length };
  }, ROWS);
  // The bound grows with the window: with 30 rows counted, fewer than 90 ids may be asked for.
  // Reading at each of the twenty stops would go far beyond that.
  expect(shown.asked).toBeLessThan(3 * shown.inSight);
});

/** What an import and a removal do, while the pointer rests on the songs. */
const change = (what: 'addSongs' | 'removeSongs', songs: readonly string[]) =>
  host.page.evaluate((name, titles) => Reflect.get(globalThis, name)(titles), what, songs);

test('the song under the pointer stays there while others come and go, also in the middle of a double-click', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { libraryDefaultSort: 'import-newest' } });
  await find('o');
  const row = await page.waitForSelector(`${ROWS}[data-row="3"] [dir]`);
  const { x = 0, y = 0 } = (await row?.boundingBox()) ?? {};
  const wanted = await row?.evaluate((cell) => cell.textContent);
  const pointed = () =>
    page.evaluate(
      (left, top) => document.elementFromPoint(left, top)?.closest('[data-row]')?.querySelector('[dir]')?.textContent,
      x + 5,
      y + 5,
    );
  // Three hundred songs are far more than fit in the window, so the list must scroll to keep the
  // song in its place.
  const others = Array.from({ length: 300 }, (_, index) => `Song of the Hour ${index}`);
  await page.mouse.move(x + 5, y + 5);

  await change('addSongs', ['Two by Two', 'One by One']);
  await expect.poll(async () => (await titles()).includes('One by One')).toBe(true);
  expect(await pointed()).toBe(wanted);
  // This is the first half of the double click. The songs arrive between it and clickAgain, and
  // the dialog must still be for the song that was first pointed at.
  await page.mouse.down();
  await page.mouse.up();
  await change('addSongs', others);
  await until('Song of the Hour');
  await clickAgain(page, x + 5, y + 5);
  await until('Add to Queue');
  expect(await page.$eval('dialog:modal', (dialog) => dialog.textContent)).toContain(wanted);
  await press('Escape');

  await page.mouse.move(x + 6, y + 5);
  await change('removeSongs', [...others, 'Two by Two', 'One by One']);
  await page.waitForFunction(() => !document.body.textContent.includes('Song of the Hour'));
  expect(await pointed()).toBe(wanted);
  // At the top of the list there is nothing left to scroll.
  const first = (await titles())[0] ?? '';
  // The song that goes stands above the pointer, so the rest would move up by one row.
  await change('removeSongs', [first]);
  await expect.poll(async () => (await titles())[0]).not.toBe(first);
  expect(await pointed()).toBe(wanted);
});

test('no other song comes under the pointer while the files are read that the host sorts by', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await page.evaluate(() => {
    const { getLibraryMetadata } = qmr;
    // The promise holds back each reading of files until the test calls readFiles. The function is
    // put on the page's global object because a later evaluate can't reach a variable of this one.
    const { promise, resolve: readFiles } = Promise.withResolvers<void>();
    const read: typeof getLibraryMetadata = (ids) => promise.then(() => getLibraryMetadata(ids));
    Object.assign(qmr, { getLibraryMetadata: read });
    Object.assign(globalThis, { readFiles });
  });
  await find('avenue');
  await page.click('[aria-label^="Sort or"] [data-column=duration]');
  const row = await page.waitForSelector(`${ROWS}[data-row="3"] [dir]`);
  const { x = 0, y = 0 } = (await row?.boundingBox()) ?? {};
  await page.mouse.move(x + 5, y + 5);
  const pointed = () =>
    page.evaluate(
      (left, top) => {
        const song = document.elementFromPoint(left, top)?.closest('[data-row]');
        return { title: song?.querySelector('[dir]')?.textContent, place: song?.ariaPosInSet };
      },
      x + 5,
      y + 5,
    );
  const before = await pointed();
  // This text shows that the sort is waiting for the files, so the place noted before belongs to
  // the order that is about to change.
  await until('Reading local media details for sorting…');
  await page.evaluate('readFiles()');
  await page.waitForFunction(() => !/Searching…|Reading local media details/.test(document.body.textContent));
  const after = await pointed();
  expect(after.title).toBe(before.title);
  // The title alone would also stay the same if nothing had been sorted. The changed place proves
  // that the order is new and the list moved along with the song.
  expect(after.place).not.toBe(before.place);
});
