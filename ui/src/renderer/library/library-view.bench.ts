/*
 * Measures in a real page how long the library takes to answer keys, clicks and scrolling among
 * 50,000 songs, and reports medians in milliseconds. Listeners put into the page note the time of
 * an event and, after the next picture, leave the time that has passed in a global, which the
 * outer code waits for and reads. The steps build on each other: the search typed first is what
 * the filters, sorts and scrolling work on. They therefore run strictly one after another.
 */
import type { KeyInput } from 'puppeteer-core';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { openHostPage } from '../../../../test/host-page/open-host-page.ts';
import type { Report } from '../../../../tools/bench.ts';

/**
 * An odd count has a true middle: of 7 times, tell takes index 3. The column step doubles it to
 * 14, an even number of toggles, so the artist column ends as it began.
 */
const TIMES = 7;

/** From the moment a key or click happens to the picture that shows what it did. */
export default async function (report: Report): Promise<void> {
  // Nobody sends a picture for the preview, and its sign would turn for ever: the page never came to rest.
  const settings = { hostVisiblePanels: { ...DEFAULT_SETTINGS.hostVisiblePanels, preview: false } };
  const { page, close } = await openHostPage({ show: 'large', settings, width: 1920, height: 1080 });
  // waitForFunction goes on until the global is truthy, so a mark left from an earlier action
  // would be taken at once. That is why timeOf deletes both marks before it acts.
  const readTime = async (name: string) => Number(await (await page.waitForFunction(`globalThis.${name}`)).jsonValue());
  const timeOf = async (act: () => Promise<unknown>) => {
    await page.evaluate('delete globalThis.shownAfter; delete globalThis.foundAfter');
    await act();
    const time = await readTime('shownAfter');
    // A search may only begin now.
    await page.evaluate(() => new Promise<void>((resolve) => setTimeout(resolve)));
    return time;
  };
  const press = (...keys: readonly KeyInput[]) => inTurn(keys, (key) => timeOf(() => page.keyboard.press(key)));
  // The middle of the sorted times is told, so one slow outlier doesn't count: 9, 4, 6 becomes 4,
  // 6, 9, and index 3 >> 1 = 1 gives 6. With an even count it is the upper of the two middle ones.
  const tell = (name: string, times: readonly number[]) =>
    report(`${name}, 50,000 songs`, times.toSorted((one, other) => one - other)[times.length >> 1] ?? 0, 'ms', null);
  try {
    await page.evaluate(() => {
      // Both marks count from this one moment, so foundAfter includes the time until the letter
      // was shown. An event's timeStamp runs on the same clock as performance.now(), and thus the
      // wait before the listener ran is counted too.
      let since = 0;
      // A frame callback runs before the picture is painted; the timeout set inside it runs after
      // that, so the painting is part of the time.
      const noteAfterPicture = (name: string) =>
        requestAnimationFrame(() => setTimeout(() => Object.assign(globalThis, { [name]: performance.now() - since })));
      const note = ({ timeStamp }: Event) => {
        since = timeStamp;
        noteAfterPicture('shownAfter');
      };
      // Scroll events of an element don't bubble, so only the capture phase brings them to the
      // window. It also puts this listener ahead of those on the elements themselves.
      for (const type of ['keydown', 'click', 'change', 'scroll']) addEventListener(type, note, true);
      const count = document.querySelector('main [role=status]');
      // Only changes within existing text nodes of the status are watched, as the sign that the
      // songs have been found.
      const songs = new MutationObserver(() => noteAfterPicture('foundAfter'));
      if (count) songs.observe(count, { characterData: true, subtree: true });
    });
    await page.evaluate(untilIdle);
    await page.focus('input[type=search]');
    tell('the first letter of a search', await press('a'));
    tell('the songs with that letter', [await readTime('foundAfter')]);
    const found: number[] = [];
    // Backspace empties the field so that the same letter starts a new search; its own time is
    // dropped. The press of the letter clears foundAfter, which is then read for that letter.
    const letters = await inTurn(Array(TIMES).fill('a'), async () => {
      await press('Backspace');
      const shown = await press('a');
      found.push(await readTime('foundAfter'));
      return shown[0] ?? 0;
    });
    tell('a letter that 40,000 songs have', letters);
    tell('the songs with that letter', found);
    tell('each further letter', await press(...'r of fire'.split('').map((letter) => letter as KeyInput)));
    // The field holds 'ar of fire', 10 characters; taking away 8 leaves 'ar' as the search for the
    // steps that follow.
    await press(...Array<KeyInput>(8).fill('Backspace'));

    // No two neighbours are the same, so each choice really changes the list.
    const filters = ['duets', 'clean', 'explicit', 'all', 'clean', 'explicit', 'all'];
    tell(
      'another filter',
      await inTurn(filters, (filter) => timeOf(() => page.select('[aria-label^=Filter]', filter))),
    );
    const sorts = ['title', 'artist', 'source', 'code', 'brand', 'duration', 'date'];
    const sortBy = (sort: string) => timeOf(() => page.click(`[aria-label^="Sort or"] [data-column=${sort}]`));
    tell('the first sort by a column', await inTurn(sorts, sortBy));
    tell('another sort', await inTurn(sorts, sortBy));

    await page.click('[aria-label="Choose result columns"]');
    await page.waitForSelector(':popover-open input:focus');
    // This step takes its own time in the page, since the first picture after the click comes
    // before the column has changed. changeColumns is sent there as source text and can use
    // nothing from this module.
    tell('another column', await inTurn(Array(2 * TIMES).fill(0), () => page.evaluate(changeColumns)));
    await page.keyboard.press('Escape');

    await page.focus('[aria-label=Songs] [role=option]');
    tell('an arrow key', await press(...Array<KeyInput>(40).fill('ArrowDown')));
    // Places run from 1 to 40, so the list goes from 5,000 to 200,000 pixels. A scrollTo that
    // moves nothing fires no event, and timeOf would then wait in vain.
    const scroll = (place: number) =>
      timeOf(() =>
        page.$eval('[aria-label=Songs]', (list, top) => list.parentElement?.scrollTo({ top }), place * 5_000),
      );
    tell('scrolling far', await inTurn(Array.from(Array(40).keys()), (place) => scroll(place + 1)));
  } finally {
    await close();
  }
}

/**
 * One after another and not with Promise.all, because the page has a single start time and a
 * single pair of marks for all actions.
 */
async function inTurn<Item>(items: readonly Item[], time: (item: Item) => Promise<number>): Promise<readonly number[]> {
  const times: number[] = [];
  for (const item of items) times.push(await time(item));
  return times;
}

/** The box with the focus takes the artists away or brings them back, and the change is saved before it shows. */
async function changeColumns(): Promise<number> {
  const areShown = () => document.querySelector('[data-column=artist]') !== null;
  const before = areShown();
  const start = performance.now();
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.click();
  // Each round gives the page a turn to save and draw. The focus must be on the artist's box;
  // without a click the columns stay as they are and the loop doesn't end.
  while (areShown() === before) await new Promise((resolve) => setTimeout(resolve));
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - start;
}

/** Until the page has had nothing to do for a while. */
function untilIdle(): Promise<void> {
  return new Promise((resolve) => {
    let calmSince = performance.now();
    const look = (deadline: IdleDeadline) => {
      // An idle period has at most 50 milliseconds, so less than 40 left means that work was or is
      // near, and the calm is counted anew. Calm since 1,000 is accepted at the first look after
      // 1,500.
      if (deadline.timeRemaining() < 40) calmSince = performance.now();
      if (performance.now() - calmSince > 500) resolve();
      else requestIdleCallback(look);
    };
    requestIdleCallback(look);
  });
}
