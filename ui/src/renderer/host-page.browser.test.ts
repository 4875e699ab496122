/*
 * Drives the host window in a browser with real clicks and keys, and reads the outcome from the
 * page. One page is opened for the whole file, so each test first calls `load` with `START` and
 * its own changes. Callbacks given to `evaluate` run inside the page and see nothing of this
 * module. What appears with a delay is waited for or polled; a plain `expect` checks what must
 * hold at that moment.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_HOST_VISIBLE_PANELS } from '../../../src/domain/settings/host-layout.ts';
import { clickAgain } from '../../../test/host-page/click-again.ts';
import { type OpenHostPage, openHostPage } from '../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// `host` is still undefined if opening the page failed; the optional call keeps a second error
// from joining the first.
afterAll(() => host?.close());

/** The first letter of the region at the left, in the middle and at the right, from top to bottom. */
function arrangement() {
  return host.page.evaluate(() => {
    // The top bar comes last: panels have headers of their own.
    const regions = { main: 'main', queue: 'aside', footer: '[aria-label^=Playback]', side: 'nav', top: 'header' };
    // Gives the first letter of the region's key, not of its selector: an `aside` is `q` for
    // `queue`. The keys therefore need different first letters. A point outside the regions gives
    // a dot.
    const letterAt = (x: number, y: number) => {
      const element = document.elementFromPoint(x, y);
      return Object.entries(regions).find(([, selector]) => element?.closest(selector))?.[0][0] ?? '.';
    };
    const rows: string[] = [];
    let above = '';
    // Samples every second pixel row. A row is kept when two samples in a row agree and it differs
    // from the last one kept, so `ttt ttt smq smq` becomes `ttt smq`.
    for (let y = 1; y < innerHeight; y += 2) {
      const row = [0.02, 0.5, 0.98].map((share) => letterAt(innerWidth * share, y)).join('');
      // Right at an edge either neighbour may be found.
      if (!row.includes('.') && row === above && row !== rows.at(-1)) rows.push(row);
      above = row;
    }
    return rows.join(' ');
  });
}

/**
 * Panels that aren't named are hidden, not left at their default, and the preview is off in either
 * case.
 */
const shown = (...panels: readonly string[]) => ({
  hostVisiblePanels: {
    ...DEFAULT_HOST_VISIBLE_PANELS,
    navigation: panels.includes('navigation'),
    library: panels.includes('library'),
    queue: panels.includes('queue'),
    preview: false,
    playback: panels.includes('playback'),
  },
});

// The rows for 851 and 850 pixels hold both sides of the breakpoint. At a zoom of 140 a window of
// 1100 pixels has room for about 786, which is below 850, so its regions are stacked.
test.each([
  [1440, { layout: 'standard' }, 'ttt smq sff'],
  [1440, { layout: 'library' }, 'ttt smm sqq sff'],
  [851, { layout: 'library' }, 'ttt smm sqq sff'],
  [850, { layout: 'library' }, 'ttt sss mmm qqq fff'],
  // Zoom moves the breakpoints.
  [1100, { layout: 'standard', hostZoom: 140 }, 'ttt sss mmm qqq fff'],
  [1440, shown('navigation', 'queue', 'playback'), 'ttt sqq sff'],
  [1440, { ...shown('navigation', 'queue', 'playback'), layout: 'library' }, 'ttt sqq sff'],
  [850, shown('queue'), 'ttt qqq'],
  [1440, shown('library', 'playback'), 'ttt mmm fff'],
  [1440, shown(), 'ttt'],
] as const)('%i pixels wide with %j: %s', async (width, settings, expected) => {
  await host.load({ ...START, width, settings });
  expect(await arrangement()).toBe(expected);
  // A region can be in its right place and still stick out, so the width is checked apart from the
  // arrangement.
  expect(await host.page.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true);
});

test('no view makes a narrow window scroll sideways', async () => {
  // 850 is the widest window in which the regions are stacked.
  await host.load({ ...START, width: 850, height: 700, settings: {} });
  const wide = await host.page.evaluate(async () => {
    const views = [...document.querySelectorAll<HTMLElement>('nav section button')];
    const found: string[] = [];
    for (const view of views) {
      view.click();
      // Gives the clicked view a frame to be drawn before the page is measured.
      await new Promise(requestAnimationFrame);
      const { scrollWidth, clientWidth } = document.documentElement;
      if (scrollWidth > clientWidth) found.push(view.textContent);
    }
    return { views: views.length, found };
  });
  // The number of views is compared too: if the selector matched no button, `found` would be empty
  // and the test would pass without having looked at a view.
  expect(wide).toEqual({ views: 6, found: [] });
});

test('Ctrl+F brings back what was hidden, and what is typed next is searched', async () => {
  const { page, load } = host;
  // Navigation, library and queue are hidden at the start, so the search field has to be brought
  // back first.
  await load({ ...START, settings: shown('playback') });
  await page.keyboard.down('Control');
  await page.keyboard.press('KeyF');
  await page.keyboard.up('Control');
  // Keys typed before the field has the focus would go elsewhere.
  await page.waitForSelector('input[type=search]:focus');
  await page.keyboard.type('kettle song');
  expect(await page.$eval('input[type=search]', (field) => field.value)).toBe('kettle song');
  // Only the start is matched: navigation and library must be back, whatever follows below them.
  expect(await arrangement()).toMatch(/^ttt smm/);

  const field = () => page.$eval('input[type=search]', (input) => [input.value, input === document.activeElement]);
  for (const [elsewhere, song] of [
    ['main h2', 'window'],
    ['[aria-label="Play/Pause"]', 'kettle'],
  ] as const) {
    // Clicking elsewhere takes the focus away. After the click back into the field, typing
    // replaces the old text instead of adding to it: `kettle song` becomes `window`, then
    // `kettle`.
    await page.click(elsewhere);
    await page.click('input[type=search]');
    await page.keyboard.type(song);
    expect(await field()).toEqual([song, true]);
  }
  await page.click('main h2');
  await page.click('[aria-label="Clear search"]');
  expect(await field()).toEqual(['', true]);
});

test('the set-up takes letters again after a dialog above it was closed', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { hostSetupPending: true } });
  await page.waitForSelector('dialog input:focus');
  await page.keyboard.type('Li');
  // Passed as a string because `chooseFromMenu` is a global of the page that TypeScript doesn't
  // know here.
  await page.evaluate("chooseFromMenu('preferences')");
  await page.waitForSelector('dialog input[type=search]:focus');
  await page.keyboard.press('Escape');
  await page.waitForSelector('dialog input:not([type=search]):focus');
  // The letters go to whatever has the focus. `Li` and `ve` make `Live` only if that is the same
  // field again, with the caret behind the earlier text.
  await page.keyboard.type('ve');
  expect(await page.$eval('dialog input', (field) => field.value)).toBe('Live');
  await page.keyboard.press('Enter');
  // The second field is still empty, so Enter doesn't finish the set-up but leads to the field
  // that is invalid.
  await page.waitForSelector('[placeholder="your-brand"][aria-invalid=true]:focus');
});

test('after a double-click on a save that is refused, Enter tries it again', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { hostSetupPending: true } });
  await page.waitForSelector('dialog input:focus');
  for (const text of ['Lively', 'lively']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Tab');
  }
  await page.evaluate(() => {
    // Kept so that later saves still reach the real function after `qmr.saveSettings` is replaced.
    const { saveSettings } = qmr;
    // The promise stays open and its `reject` becomes a global, so the test decides when the save
    // fails.
    const refuse = () => new Promise((_, reject) => Object.assign(globalThis, { refuse: reject }));
    let saves = 0;
    Object.assign(qmr, {
      // The first save hangs until it is refused; from the second on they go through.
      saveSettings: (patch: object) => (++saves === 1 ? refuse() : saveSettings(patch)),
    });
  });
  await page.locator('dialog ::-p-aria(Continue)').click({ count: 2 });
  // Refused only after both clicks, so the second one falls into the time when the save is still
  // running.
  await page.evaluate('refuse()');
  await page.waitForSelector('dialog ::-p-text(Could not save your host details.)');
  // No field or button is clicked first: Enter works only if the focus is still in the dialog
  // after the failure.
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
});

test('a double-click that closes a dialog presses nothing that lies behind it', async () => {
  const { page, load } = host;
  await load({ ...START, width: 1264, height: 730 });
  await page.evaluate("chooseFromMenu('preferences')");
  const button = await page.waitForSelector('dialog ::-p-text(Save preferences)');
  // Taken while the button exists, because the later clicks go to the same spot when the dialog is
  // gone.
  const spot = await button?.clickablePoint();
  if (!spot) throw new Error('The dialog has no such button.');
  // The dialog closes between the two.
  await page.mouse.click(spot.x, spot.y);
  await page.waitForFunction(() => !document.querySelector('dialog'));
  await clickAgain(page, spot.x, spot.y);
  expect(await page.$('[aria-label="Close Key and Tempo"]')).toBeNull();
  // The counter-check: an ordinary click on this spot does open the popup. Without it the test
  // would also pass if nothing lay behind the dialog's button, so the window size in `load`
  // matters.
  await page.mouse.click(spot.x, spot.y);
  await page.waitForSelector('[aria-label="Close Key and Tempo"]');
});

test('after a press with the mouse Space is meant for the show, and a list keeps the focus', async () => {
  const { page, load } = host;
  await load(START);
  // The first word is enough to tell the states apart: `On` from `On stage`, or `Paused`.
  const status = () => page.$eval('header [role=status]', (line) => line.textContent?.split(' ')[0]);
  await page.click('aside [data-row="2"]');
  await page.click('aside ::-p-text(Move up)');
  // The focus moves with the song from row 2 to row 1, and Space must still pause the show instead
  // of acting on the row.
  await page.waitForSelector('aside [data-row="1"]:focus');
  await page.keyboard.press('Space');
  await expect.poll(status).toBe('Paused');
  await page.click('[aria-label="Global Volume"]');
  await page.keyboard.press('Space');
  await expect.poll(status).toBe('On');
  await page.click('input[type=search]');
  await page.click('nav ::-p-text(Playlists)');
  await page.keyboard.press('Space');
  await expect.poll(status).toBe('Paused');
  const popup = '[aria-label^="Key and Tempo"]';
  // The show is paused before the first round and each Space turns it over, hence On, Paused, On.
  // A Space that pressed the focused button instead would leave the status as it was.
  for (const [openBy, closeBy, then] of [
    ['mouse', '[aria-label="Close Key and Tempo"]', 'On'],
    ['keyboard', '[aria-label="Close Key and Tempo"]', 'Paused'],
    ['keyboard', popup, 'On'],
  ] as const) {
    if (openBy === 'mouse') await page.click(popup);
    else await (await page.$(popup))?.press('Enter');
    // Waits until the popup has taken the focus, so that each round also covers where the focus
    // goes on closing.
    await page.waitForSelector('[aria-label="Close Key and Tempo"]:focus');
    await page.click(closeBy);
    await page.keyboard.press('Space');
    await expect.poll(status).toBe(then);
  }
});

test('a song is skipped only after a yes, and Enter alone means no', async () => {
  const { page, load } = host;
  await load(START);
  const skip = () => page.evaluate("chooseFromMenu('skip')");
  const status = () => page.$eval('header [role=status]', (line) => line.textContent);
  await skip();
  await page.waitForSelector('dialog:modal');
  // Pressed without moving the focus, so it triggers what the dialog offers by default; the status
  // below shows that the song stayed.
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => !document.querySelector('dialog'));
  expect(await status()).toBe('On stage · Ottoline Marsh & Dae-ho Lim');
  await skip();
  await page.locator('dialog button[type=submit]').click();
  await page.waitForFunction(() => document.querySelector('header [role=status]')?.textContent === 'Player ready');
});

test('a double-click that opens a dialog leaves its button the focus', async () => {
  const { page, load } = host;
  await load(START);
  const button = await page.waitForSelector('::-p-aria([name="Skip"][role="button"])');
  const spot = await button?.clickablePoint();
  if (!spot) throw new Error('There is no such button.');
  await page.mouse.click(spot.x, spot.y);
  await page.waitForSelector('dialog button:focus');
  // By now the dialog is open, so this press lands on it or beside it and must not take the focus
  // from its button.
  await clickAgain(page, spot.x, spot.y);
  expect(await page.$('dialog button:focus')).not.toBeNull();
});

test('theme, accent and font of the preferences are those of the page', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { appearance: 'day', accentColor: 'pink', fontFamily: 'serif' } });
  const look = await page.evaluate(() => {
    const { backgroundColor, fontFamily } = getComputedStyle(document.body);
    return [backgroundColor, fontFamily, getComputedStyle(document.documentElement).getPropertyValue('--accent')];
  });
  // The font is one entry in a list of families, so only a part is compared; the accent is a
  // custom property and comes back as written, not as `rgb()`.
  expect(look).toEqual(['rgb(253, 254, 248)', expect.stringContaining('Georgia'), '#b80f68']);
});

test('a tip goes at Escape and comes back with the pointer', async () => {
  const { page, load } = host;
  await load(START);
  const tip = () => page.evaluate(() => document.querySelector('[role=tooltip]')?.textContent ?? null);
  const button = '[aria-label=Preferences]';
  await page.hover(button);
  await expect.poll(tip).toBe('Preferences (Ctrl+,, Cmd+,, Alt+,)');
  await page.keyboard.press('Escape');
  expect(await tip()).toBe(null);
  // The pointer has to leave first: without moving away it wouldn't enter the button anew.
  await page.mouse.move(700, 400);
  await page.hover(button);
  await expect.poll(tip).not.toBe(null);
});

test('a tip may ask to open while a popup closes', async () => {
  const { page, load } = host;
  await load(START);
  await page.focus('[data-column=artist]');
  // Shift+F10 is the keyboard's way to a context menu, here that of the column header.
  await page.keyboard.down('Shift');
  await page.keyboard.press('F10');
  await page.keyboard.up('Shift');
  await page.waitForSelector('fieldset:popover-open :focus');
  await page.keyboard.press('Escape');
  const tip = await page.waitForSelector('[role=tooltip]:popover-open');
  expect(await tip?.evaluate((bubble) => bubble.textContent)).toContain('Artist');
});

test('an error while a region is drawn is reported, and costs that region for a moment', async () => {
  const { page, load } = host;
  await load(START);
  // Listens before the error is provoked, or the event could pass unheard.
  const reported = new Promise((resolve) => page.once('pageerror', resolve));
  await page.evaluate(() => {
    // Marks the present elements. A region that is built anew gets a new element without the mark,
    // which tells it from one that was kept.
    for (const region of document.querySelectorAll<HTMLElement>('nav, main, aside')) region.dataset.first = '';
    const { showPopover } = HTMLElement.prototype;
    HTMLElement.prototype.showPopover = () => {
      // Put back before throwing, so that only the first popup fails and the region can be drawn
      // again.
      HTMLElement.prototype.showPopover = showPopover;
      throw new Error('no popup');
    };
  });
  await page.click('aside [data-row="1"]', { button: 'right' });
  await page.waitForSelector('aside:not([data-first]) [data-row="1"]');
  // Navigation and main panel still carry their marks: the error cost the queue alone its element.
  expect(await page.$$eval('[data-first]', (regions) => regions.map(({ tagName }) => tagName))).toEqual([
    'NAV',
    'MAIN',
  ]);
  expect(await reported).toMatchObject({ message: 'Uncaught Error: no popup' });
});
