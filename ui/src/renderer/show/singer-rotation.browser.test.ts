/*
 * Drives the host's page in a real browser and checks the rotation by keyboard, mouse and command:
 * focus, choice, order, scrolling and the dialog that replaces a song. All tests share one page,
 * and each begins with `load`, which gives it its own start. `rotation` writes the list as short
 * texts, so one comparison covers order, focus and choice together. Commands answer later, so the
 * tests wait for what the page shows before they compare.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { takeHandClock } from '../../../../test/host-page/hand-clock.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// `host` is still undefined if the page couldn't be opened.
afterAll(() => host?.close());

/** The rows of the rotation, the one with the focus in brackets and the chosen one with a star. */
const rotation = () =>
  host.page.$$eval('aside [role=option]', (rows) =>
    rows
      .toSorted((one, other) => Number(one.getAttribute('aria-posinset')) - Number(other.getAttribute('aria-posinset')))
      .map((row) => {
        // Only the first word of a name: "Big Dave" reads "Big", and "[Big*]" if he is chosen and
        // has the focus.
        const name = row.querySelector('strong')?.textContent?.split(' ')[0] ?? '';
        const marked = row.getAttribute('aria-selected') === 'true' ? `${name}*` : name;
        return row === document.activeElement ? `[${marked}]` : marked;
      }),
  );
/**
 * Presses one after another. "Shift+Tab" holds the first key down around the second; a name
 * without a plus is a single press.
 */
const press = async (...keys: readonly string[]) => {
  for (const key of keys) {
    const [modifier, other] = key.split('+') as ['Shift', 'Tab' | undefined];
    if (!other) await host.page.keyboard.press(modifier);
    else {
      await host.page.keyboard.down(modifier);
      await host.page.keyboard.press(other);
      await host.page.keyboard.up(modifier);
    }
  }
};
const click = (text: string) => host.page.locator(`::-p-text(${text})`).click();

test('by keyboard alone: through the list, to the menu and back, moving and removing without losing the place', async () => {
  const { page, load } = host;
  await load(START);
  await page.focus('aside button:last-of-type');
  // Tabs on until a row has the focus, however many buttons come before the list.
  while (!(await rotation()).some((row) => row.startsWith('['))) await press('Tab');
  expect((await rotation())[0]).toBe('[Mo*]');

  // Ends on the third row: last, one up, first, two down. The star has gone along with the focus.
  await press('End', 'ArrowUp', 'Home', 'ArrowDown', 'ArrowDown');
  await expect.poll(async () => (await rotation()).slice(0, 4)).toEqual(['Mo', 'Ines', '[さくら*]', 'Maximiliana']);

  // Opens the row's menu without a mouse, with the focus on the first item.
  await press('Shift+F10');
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Edit track or singer…');
  // The item below the first moves the turn to the front, and the focus then has to return to that
  // row.
  await press('ArrowDown', 'Enter');
  await page.waitForFunction(() => document.querySelector('aside [role=option] strong')?.textContent === 'さくら');
  expect((await rotation()).slice(0, 2)).toEqual(['[さくら*]', 'Mo']);

  await press('Delete');
  await page.waitForFunction(() => document.querySelector('aside [role=option] strong')?.textContent === 'Mo');
  // The focus goes on, the choice doesn't: a second press removes nobody else.
  await press('Delete');
  // Mo has brackets but no star, and is still there after the second press.
  expect((await rotation()).slice(0, 3)).toEqual(['[Mo]', 'Ines', 'Maximiliana']);
  // Away and back again: moving the focus chooses Mo, which the buttons need.
  await press('ArrowDown', 'ArrowUp');

  // The button keeps the focus although it can't be pressed while the command runs.
  await press('Shift+Tab', 'Shift+Tab', 'Enter');
  await page.waitForFunction(() => document.querySelector('aside [role=option] strong')?.textContent !== 'Mo');
  // No brackets, because the focus is on the button outside the list. Mo is still the chosen one.
  expect((await rotation()).slice(0, 3)).toEqual(['Ines', 'Mo*', 'Maximiliana']);
  // Works only if the focus has stayed on the button: no key brings it back in between. Mo goes
  // from place 2 to 3.
  await press('Enter');
  await page.waitForFunction(
    () => document.querySelector('aside [aria-selected=true]')?.getAttribute('aria-posinset') === '3',
  );
});

test('a dragged turn lands above the one that it is dropped on', async () => {
  const { page, load } = host;
  await load(START);
  // A point inside the row, 60 to the right of its corner and 20 below it, measured at the time of
  // the call.
  const placeOf = async (row: number) => {
    const box = await (await page.$(`aside [data-row="${row}"]`))?.boundingBox();
    return [(box?.x ?? 0) + 60, (box?.y ?? 0) + 20] as const;
  };
  // Rows count from 0, so this is the fifth turn, and it is dropped on the second.
  await page.mouse.move(...(await placeOf(4)));
  await page.mouse.down();
  const [x, y] = await placeOf(1);
  // A drop counts where the pointer has moved within the same row before.
  await page.mouse.move(x, y, { steps: 4 });
  await page.mouse.move(x, y - 2, { steps: 2 });
  // Lets go only once the page has marked the row as the target. The class is matched by a part of
  // its name.
  await page.waitForFunction(() => document.querySelector('aside [data-row="1"]')?.matches('[class*=dropTarget]'));
  await page.mouse.up();
  await page.waitForFunction(() => document.querySelector('aside [data-row="1"] strong')?.textContent === 'Big Dave');
  // The dropped turn stands above Ines, who was in that row, and has both the focus and the
  // choice.
  expect((await rotation()).slice(0, 4)).toEqual(['Mo', '[Big*]', 'Ines', 'さくら']);
});

test('the queue holds still when its order becomes the host’s own, and when a song starts', async () => {
  const { page, load } = host;
  await load({ ...START, height: 760 });
  // Measured from the top of the window, not of the list: whatever appears or goes above a row has
  // to be made up for, or the number changes.
  const topOf = (name: string) =>
    page.$$eval(
      'aside [role=option]',
      (rows, name) => rows.find((row) => row.textContent?.includes(name))?.getBoundingClientRect().top,
      name,
    );
  const perform = (command: object) => page.evaluate(`qmr.command(${JSON.stringify(command)})`);
  const [first, second] = [await topOf('Mo'), await topOf('Ines')];
  // The words "Manual order" appear with this move, and the first two turns must not shift because
  // of them.
  await perform({ type: 'moveRequest', requestId: 'request-7', beforeRequestId: null });
  await page.waitForSelector('::-p-text(Manual order)');
  expect([await topOf('Mo'), await topOf('Ines')]).toEqual([first, second]);

  // The listener is there before the scrolling begins, so the event can't be missed.
  await page.$eval('aside [role=listbox]', async ({ parentElement: scroller }) => {
    // The queue hears of it with the next picture, which a busy computer draws later.
    const heard = new Promise((resolve) => scroller?.addEventListener('scroll', resolve, { once: true }));
    scroller?.scrollTo({ top: 120 });
    await heard;
  });
  await page.waitForFunction(() => document.querySelector('aside [role=listbox]')?.parentElement?.scrollTop === 120);
  const seen = await topOf('Big Dave');
  // Two changes follow, first to an empty stage and then to the next song. Big Dave is measured
  // after each, as a jump in one could be undone by the other.
  await perform({ type: 'skip', generationId: 'generation', confirmed: true });
  await page.waitForSelector('::-p-text(No singer on stage)');
  expect(await topOf('Big Dave')).toBe(seen);
  await page.evaluate(() => qmr.playPause());
  await page.waitForSelector('::-p-text(Playing now)');
  expect(await topOf('Big Dave')).toBe(seen);
});

test('while the drive with the song doesn’t answer, the host reads so in place of "Playing now", and the queue holds still', async () => {
  const { page, load } = host;
  // Reports the song of this generation as hanging. "generation" is the one that plays after
  // `load`.
  const hangs = (generation: string) => page.evaluate(`pushHangingSong('${generation}')`);
  const texts = () => page.$$eval('aside p', (lines) => lines.map(({ textContent }) => textContent));
  const firstTurn = () => page.$eval('aside [role=option]', (row) => row.getBoundingClientRect().top);
  const sentence = 'The drive with the song doesn’t answer. Check its connection.';
  // The message takes the place of another line, so its length could push the queue down. Hence a
  // large, a low and a narrow window.
  for (const [width, height] of [
    [1440, 900],
    [1440, 560],
    [850, 700],
  ] as const) {
    await load({ ...START, width, height });
    await page.waitForSelector('::-p-text(Playing now)');
    const top = await firstTurn();
    await hangs('generation');
    await expect.poll(texts).toContain(sentence);
    expect(await texts()).not.toContain('Playing now');
    expect(await firstTurn()).toBe(top);
    // In a low window who is on stage is out of sight, and the player isn't.
    const message = await page.waitForSelector(`[role=status]::-p-text(${sentence})`);
    // A threshold of 1 asks for the whole message to be in sight, not just an edge of it.
    expect(await message?.isIntersectingViewport({ threshold: 1 })).toBe(true);
  }
  // A pause outranks the message. Playing on brings it back, as the song still hangs.
  await page.evaluate(() => qmr.playPause());
  await expect.poll(texts).toContain('Paused');
  expect(await texts()).not.toContain(sentence);
  await page.evaluate(() => qmr.playPause());
  await expect.poll(texts).toContain(sentence);
  // Once the report is about another generation, the song on stage reads as playing again.
  await hangs('the song before');
  await expect.poll(texts).toContain('Playing now');
});

test('the queue follows a turn that the host moves, and neither a singer on hold nor a wait that appears moves it', async () => {
  const { page, load } = host;
  await load({ ...START, height: 760, settings: { autoAdvance: true } });
  const perform = (command: object) => page.evaluate(`qmr.command(${JSON.stringify(command)})`);
  // Tells whether the queue has left its top, whatever the distance.
  const scrolled = () => page.$eval('aside [role=listbox]', (list) => (list.parentElement?.scrollTop ?? 0) > 0);
  const chosenIs = (place: number) => page.waitForSelector(`aside [aria-selected=true][aria-posinset="${place}"]`);
  await page.click('aside [data-row="0"]');
  // The hold sends the chosen turn from place 1 to 10. The queue must not go after it, since the
  // host didn't move that turn.
  await perform({ type: 'holdSinger', singerId: 'singer-2' });
  await chosenIs(10);
  expect(await scrolled()).toBe(false);
  await perform({ type: 'setSingerAvailability', singerId: 'singer-2', minutes: 0 });
  await chosenIs(1);
  for (const [item, place] of [
    ['Move to last waiting', 9],
    ['Move to first waiting', 1],
  ] as const) {
    await page.click('aside [aria-selected=true]', { button: 'right' });
    await click(item);
    await chosenIs(place);
    // After the move to place 9 the queue has scrolled along; after the move back to place 1 it is
    // at its top again.
    expect(await scrolled()).toBe(place > 1);
  }

  // Alone it would fill the line.
  await perform({ type: 'renameSinger', singerId: 'singer-2', name: 'Ines Vaara-Lindqvist Osei' });
  await page.waitForSelector('aside ::-p-text(Osei)');
  await page.waitForSelector('aside [role=note]');
  const second = () => page.$eval('aside [data-row="1"]', (row) => row.getBoundingClientRect().top);
  // Taken while the note is in sight. When playing makes it go, the second row must not move up.
  const before = await second();
  await page.evaluate(() => qmr.playPause());
  await page.waitForFunction(() => !document.querySelector('aside [role=note]'));
  expect(await second()).toBe(before);
});

test('in a low window, where the rotation has a scroll bar, the buttons stay in one row', async () => {
  const { page, load } = host;
  await load({ ...START, width: 1264, height: 500 });
  // Starts from one button: the nearest `div` around it holds the row of buttons, and the parent
  // of that is the part that scrolls.
  const [isScrolled, places] = await page.$eval('aside ::-p-text(Promote selected)', (first) => {
    const buttons = [...(first.closest('div')?.querySelectorAll('button') ?? [])];
    const rotation = first.closest('div')?.parentElement;
    // Buttons side by side share one top, so a set of size 1 means a single row.
    const tops = new Set(buttons.map((button) => button.getBoundingClientRect().top));
    return [rotation && rotation.scrollHeight > rotation.clientHeight, [buttons.length, tops.size]];
  });
  // Without a scroll bar the check of the buttons would prove nothing about the narrower space.
  expect(isScrolled).toBe(true);
  expect(places).toEqual([4, 1]);
});

test('1,500 turns: only those in sight are drawn, and the chosen one stays reachable from anywhere', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await page.click('aside [data-row="1"]');
  await press('End');
  // `rotation` reads only rows that exist in the page, so this counts what is drawn and not the
  // 1,500 turns.
  expect((await rotation()).length).toBeLessThan(80);
  expect((await rotation()).at(-1)).toMatch(/^\[/);
  // Scrolls far away from the focused last turn without touching the focus.
  await page.$eval('aside [role=listbox]', (list) => list.parentElement?.scrollTo({ top: 25_000 }));
  await page.waitForSelector('aside [data-row="540"]');
  await press('ArrowUp');
  // One up from turn 1,500, though other rows were in sight: the key goes by the chosen turn, not
  // by the scroll position.
  expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-posinset'))).toBe('1499');
});

test('a request gets another song out of 50,000', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  await page.click('aside [data-row="0"]', { button: 'right' });
  await click('Edit track or singer…');
  await page.locator('dialog input[type=search]').fill('north & south golden avenue 55');
  await page.waitForFunction(() => document.querySelectorAll('dialog [role=option]').length === 3);
  // From the search field into the list and on to a song. Which one it is doesn't matter, as its
  // text is noted and compared with the saved title.
  await press('Tab', 'ArrowDown');
  const chosen = await page.$eval('dialog [aria-selected=true]', (row) => row.textContent);
  await click('Save request');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(chosen).toContain(await page.$eval('aside [data-row="0"] span[dir=auto]', (title) => title.textContent));
});

/**
 * Opens the dialog for the second turn and types the words key by key. The focus stays in the
 * search field, where the tests go on.
 */
const findReplacement = async (words: string) => {
  const { page } = host;
  await page.click('aside [data-row="1"]', { button: 'right' });
  await click('Edit track or singer…');
  await page.focus('dialog input[type=search]');
  await page.keyboard.type(words);
};

test('Enter after the words for another song goes to it, and saves nothing before the host does', async () => {
  const { page, load } = host;
  await load(START);
  await findReplacement('fog');
  await press('Enter');
  // Enter has moved the focus from the field to the song and chosen it, and the dialog is still
  // open.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Ida Pell — Fog');
  expect(await page.$eval('dialog [aria-selected=true]', (row) => row.textContent)).toBe('Ida Pell — Fog');
  await click('Save request');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(await page.$eval('aside [data-row="1"] span[dir=auto]', (title) => title.textContent)).toBe('Fog');
});

// The last case chooses the song that the request already has: that counts as a choice too, and
// the dialog closes.
test.each([
  ['fog', 'Ida Pell — ', 'Fog'],
  ['postmen', 'The Unhurried Postmen — ', 'Bright Side of the Allotment'],
  ['the old one after all', 'The Unhurried Postmen — ', 'Seventeen Umbrellas'],
])('who searches for another song and saves without choosing one hears so: %s', async (words, artist, title) => {
  const { page, load } = host;
  await load(START);
  const song = () => page.$eval('aside [data-row="1"] span[dir=auto]', (line) => line.textContent);
  const problem = () => page.$eval('dialog [role=alert]', (line) => line.textContent);
  expect(await song()).toBe('Seventeen Umbrellas');
  await findReplacement(words);
  await click('Save request');
  await expect.poll(problem).toBe('Choose the replacement track, or clear the search.');
  await click(artist + title);
  // The message goes with the choice itself, before anything is saved.
  await expect.poll(problem).toBe('');
  await click('Save request');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(await song()).toBe(title);
});

test('Enter in a steady rhythm gets through: only a press that worked makes the next one wait', async () => {
  const { page, load } = host;
  await load(START);
  await findReplacement('fog');
  // Taken only after the words are typed, so that from here on the test sets the time between
  // presses.
  const hand = await takeHandClock(page);
  // Half a pause: each press comes soon after the one before, the third one not so soon after the first.
  for (let presses = 0; presses < 3; presses += 1) {
    await press('Enter');
    // The first Enter goes to the song, the second comes half a pause later and does nothing, the
    // third comes a whole pause after the first and saves. If the second one started the wait
    // afresh, the third would be too early and the dialog would stay open.
    await hand.pause(1 / 2);
  }
  await page.waitForFunction(() => !document.querySelector('dialog'));
});

test('Enter on the song that was found saves it, once the host has had time to read it', async () => {
  const { page, load } = host;
  await load(START);
  const song = () => page.$eval('aside [data-row="1"] span[dir=auto]', (title) => title.textContent);
  const before = await song();
  await findReplacement('fog');
  const hand = await takeHandClock(page);
  // No pause lies between the two, so the second press must not save what the first has only just
  // shown.
  await press('Enter', 'Enter');
  expect([await page.$eval('dialog :focus', (row) => row.textContent), await song()]).toEqual([
    'Ida Pell — Fog',
    before,
  ]);
  // A whole pause this time, after which the same key saves.
  await hand.pause();
  await press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(await song()).toBe('Fog');
});

test('in a low window with large letters those who sing next are in sight', async () => {
  const { page, load } = host;
  await load({ ...START, width: 1366, height: 768, settings: { hostZoom: 130 } });
  // The second turn stands for those who sing next; its name has to be in sight entirely, without
  // scrolling.
  const second = await page.waitForSelector('aside [data-row="1"] strong');
  await expect.poll(() => second?.isIntersectingViewport({ threshold: 1 })).toBe(true);
});
