/*
 * Checks in a real browser that rows hold still under a working hand and close up when it rests.
 * The tests share one page, which is loaded anew and given the same six pending guests before each
 * of them. They change the queue through `qmr.command`, move the mouse in steps, and compare where
 * names stand before and after. Because the outcome hangs on timing, `pressAfter` and
 * `stretchWaits` bend the clock of the page, and have to be called before the press or the wait
 * that they are meant for.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: { autoApprove: false }, width: 1440, height: 900 } as const;
const PENDING = '[aria-label="Requests waiting for review"]';
const QUEUE = 'aside [role=listbox]';

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
// If the page fails to open, `host` is still unset, and closing it must not add a second error.
afterAll(() => host?.close());

/** Six guests wait for a yes, and nine for their turn. */
beforeEach(async () => {
  const { page, load } = host;
  await load(START);
  // One request is pending already, so these five make six. Number 2 is left out, so that a test
  // can bring in a new guest later.
  for (const place of [0, 1, 3, 4, 5]) await wish(place);
  await page.locator('::-p-text(Requests)').click();
  await expect.poll(() => namesIn(PENDING)).toHaveLength(6);
  await page.mouse.move(20, 600);
});

/**
 * As JSON the command is a valid literal in the expression that the page evaluates.
 */
const command = (what: object) => host.page.evaluate(`qmr.command(${JSON.stringify(what)})`);
const wish = (place: number) =>
  command({ type: 'request', requestId: `wish-${place}`, singerId: `singer-${place}`, versionId: `version-${place}` });
const namesIn = (list: string) =>
  host.page.$$eval(`${list} [data-row] strong`, (names) => names.map((name) => name.textContent));
/**
 * Gives a point 8 pixels inside the upper left corner of a control. Rows and names are paired by
 * index, so a row has to hold exactly one `strong`.
 */
const placeOf = async (list: string, name: string, control = 'strong') => {
  const rows = await host.page.$$(`${list} [data-row]`);
  const names = await namesIn(list);
  // A name that isn't in the list has the index -1, thus no row and no box, and the point becomes
  // (8, 8). A poll can then go on instead of throwing.
  const box = await (await rows[names.indexOf(name)]?.$(control))?.boundingBox();
  return { x: (box?.x ?? 0) + 8, y: (box?.y ?? 0) + 8 };
};
/**
 * Accepted and rejected wishes both count, so a `wish-0` that a test rejects by command turns up
 * here too. The request that was pending from the start doesn't, because of its id.
 */
const answered = () =>
  host.page.evaluate(async () => {
    const { requests = [] } = (await qmr.getState()) ?? {};
    return requests.flatMap(({ id, status }) => (id.startsWith('wish') && status !== 'pending' ? [id] : []));
  });
/** Whatever is pressed from now on comes so much later, however busy the computer is. */
const pressAfter = (ms: number) =>
  host.page.evaluate((later) => {
    // `timeStamp` and `performance.now()` count from the same origin, so `hasJustCome` can set the
    // press against the time of a move. The stamp is fixed: later events carry it too, until the
    // next call, which `configurable` allows.
    const at = performance.now() + later;
    Object.defineProperty(Event.prototype, 'timeStamp', { configurable: true, get: () => at });
  }, ms);
/** The page waits so many times as long for a hand to rest. */
const stretchWaits = (times: number) =>
  host.page.evaluate((factor) => {
    // Kept under another name, or the replacement would call itself.
    const { setTimeout: later } = window;
    // Short timers stay as they are, so that the page goes on working: with a factor of 20, 100 ms
    // remain 100, but 250 become 5,000. Timers that are already running aren't changed.
    Object.assign(window, { setTimeout: (run: () => void, ms = 0) => later(run, ms < 250 ? ms : ms * factor) });
  }, times);

test('after "Accept" the hand goes on to the next guest and hits him, however slowly', async () => {
  const { page } = host;
  const guests = [
    ['Ottoline Marsh', 10],
    ['Dae-ho Lim', 10],
    ['Ines Vaara-Lindqvist', 80],
  ] as const;
  // As he has read the list before the first click.
  const places = await Promise.all(guests.map(([name]) => placeOf(PENDING, name, 'button')));
  // If the rows closed up after Ottoline Marsh, the old point of Dae-ho Lim would hit Ines
  // Vaara-Lindqvist, who stands one row further down. The 80 steps on the way to her make for a
  // slow hand.
  for (const [at, [name, steps]] of guests.entries()) {
    const { x = 0, y = 0 } = places[at] ?? {};
    await page.mouse.move(x, y, { steps });
    await page.mouse.click(x, y);
    await expect.poll(() => namesIn(PENDING)).not.toContain(name);
  }
  expect(await answered()).toEqual(['wish-0', 'wish-1', 'wish-3']);
});

test.each([
  ['a request to accept', PENDING, 'さくら', { type: 'rejectRequest', requestId: 'wish-0' }],
  ['a turn of the queue', QUEUE, 'Big Dave', { type: 'removeRequest', requestId: 'request-2' }],
  ['a turn, and another one moves', QUEUE, 'Big Dave', { type: 'holdSinger', singerId: 'singer-2' }],
])('nobody else comes there while the hand is on its way: %s', async (_, list, name, change) => {
  const { page } = host;
  const { x, y } = await placeOf(list, name);
  // The change has to come between two movements: only a hand on its way holds the rows.
  await page.mouse.move(x - 100, y - 100, { steps: 10 });
  const before = await namesIn(list);
  await command(change);
  await page.mouse.move(x, y, { steps: 10 });
  const pointed = await page.evaluate((left, top) => document.elementFromPoint(left, top)?.textContent, x, y);
  expect(pointed).toBe(name);
  // It rests.
  await expect.poll(() => namesIn(list)).not.toEqual(before);
  // Held or closed up around the hand, the row under it must be at the same height to the pixel.
  expect((await placeOf(list, name)).y).toBe(y);
});

test('an empty place takes a click and does nothing; the next one has it when the hand has rested, or a key is pressed', async () => {
  const { page } = host;
  const first = await placeOf(PENDING, 'Ottoline Marsh', 'button');
  const second = await placeOf(PENDING, 'Dae-ho Lim', 'button');
  // Otherwise the hand might count as resting before the second click and the look at the unmoved
  // row are done.
  await stretchWaits(20);
  await page.mouse.click(first.x, first.y);
  await expect.poll(answered).toEqual(['wish-0']);
  // Ottoline Marsh has left her place empty, and Dae-ho Lim must not have come there yet.
  await page.mouse.click(first.x, first.y);
  expect(await placeOf(PENDING, 'Dae-ho Lim', 'button')).toEqual(second);
  await expect.poll(() => placeOf(PENDING, 'Dae-ho Lim', 'button')).toEqual(first);
  expect(await answered()).toEqual(['wish-0']);

  // Sooner the host can't have seen that they moved.
  await wait(500);
  // By now Ines Vaara-Lindqvist stands where Dae-ho Lim was, hence `wish-3` and not `wish-1`.
  await page.mouse.click(second.x, second.y);
  await expect.poll(answered).toEqual(['wish-0', 'wish-3']);
  const third = await placeOf(PENDING, 'さくら', 'button');
  // A key closes the rows up without the long rest, and even one that does nothing in the list
  // will do.
  await page.keyboard.press('Shift');
  await expect.poll(async () => (await placeOf(PENDING, 'さくら', 'button')).y).toBeLessThan(third.y);
});

test('pressed again and again in one place, "Accept" works for one guest after the other', async () => {
  const { page } = host;
  const { x, y } = await placeOf(PENDING, 'Ottoline Marsh', 'button');
  const press = async () => {
    await page.mouse.click(x, y);
    return answered();
  };
  // The poll itself does the pressing, one click about every 700 ms. Those that come too soon do
  // nothing, so their number is left open. One that reached a fourth guest would add an id, and
  // the lists would no longer be equal.
  await expect.poll(press, { interval: 700, timeout: 60_000 }).toEqual(['wish-0', 'wish-1', 'wish-3']);
});

test('where all have gone down to the resting hand, the others begin at the top again', async () => {
  const { page } = host;
  const names = await namesIn(PENDING);
  const places = await Promise.all(names.map((name) => placeOf(PENDING, name ?? '', 'button')));
  for (const { x, y } of places.slice(0, 4)) {
    await page.mouse.move(x, y, { steps: 5 });
    await page.mouse.click(x, y);
  }
  await expect.poll(() => namesIn(PENDING)).toEqual(names.slice(4));
  // The hand is left on the fourth place, whose guest has gone, so there is nobody to close up
  // around. The fifth guest goes up four rows, to the very top.
  await expect.poll(() => placeOf(PENDING, names[4] ?? '', 'button')).toEqual(places[0]);
});

test('nor does anybody move while the hand is on its way over a list below, and a new guest comes', async () => {
  const { page } = host;
  await command({ type: 'rejectRequest', requestId: 'wish-0' });
  await page.locator('::-p-text(Request history)').click();
  const past = await page.waitForSelector('details[open] li');
  const { x = 0, y = 0 } = (await past?.boundingBox()) ?? {};
  await page.mouse.move(x + 40, y + 10, { steps: 5 });
  const place = await placeOf(PENDING, 'さくら');
  await wish(2);
  expect(await placeOf(PENDING, 'さくら')).toEqual(place);
  // The list below must not be pushed down by the new guest either.
  expect((await past?.boundingBox())?.y).toBe(y);
  // Between the two lists.
  const summary = await page.waitForSelector('::-p-text(Request history)');
  const { y: between = 0 } = (await summary?.boundingBox()) ?? {};
  await page.mouse.move(x + 40, between + 15, { steps: 5 });
  await wish(6);
  expect(await placeOf(PENDING, 'さくら')).toEqual(place);
  // He comes when the hand rests.
  await expect.poll(() => namesIn(PENDING)).toHaveLength(7);
});

test('a right click is for the turn under it, also where the one with the focus has been moved far away', async () => {
  const { page, load } = host;
  await load({ ...START, show: 'large' });
  const scrolled = () => page.$eval(QUEUE, ({ parentElement: scroller }) => scroller?.scrollTop ?? 0);
  await page.click(`${QUEUE} [data-row="1"]`, { button: 'right' });
  await page.locator('::-p-text(Move to last waiting)').click();
  // The list has followed the turn to its new place, so the focus is now far out of sight of the
  // top.
  await expect.poll(scrolled).toBeGreaterThan(10_000);
  await page.mouse.wheel({ deltaY: -100_000 });
  await expect.poll(scrolled).toBe(0);
  await page.locator(`${QUEUE} [data-row="3"]`).click({ button: 'right' });
  await page.waitForSelector('[role=menu]');
  // `data-row` counts from 0 and `aria-posinset` from 1, so row 3 is the fourth.
  expect(await page.$eval(`${QUEUE} [aria-selected=true]`, (turn) => turn.getAttribute('aria-posinset'))).toBe('4');
});

test('nor do the others move when a new guest comes where the mouse was left after the last "Accept"', async () => {
  const { page } = host;
  const first = await placeOf(PENDING, 'Ottoline Marsh');
  const last = await placeOf(PENDING, 'Maximiliana Featheringstone-Okonkwo', 'button');
  await page.mouse.click(last.x, last.y);
  // Children include an empty place, names don't. Five children mean that the place has closed
  // too, and not just that its guest has gone.
  await expect.poll(() => page.$$(`${PENDING} > *`)).toHaveLength(5);
  await wish(2);
  await expect.poll(() => namesIn(PENDING)).toHaveLength(6);
  expect(await placeOf(PENDING, 'Ottoline Marsh')).toEqual(first);
});

test('what stands below the list can be pressed right after the last "Accept"', async () => {
  const { page } = host;
  await stretchWaits(20);
  const button = await placeOf(PENDING, 'Maximiliana Featheringstone-Okonkwo', 'button');
  const summary = await page.waitForSelector('::-p-text(Request history)');
  // Measured before the click. If the list closed up at once, the summary would move up, and a
  // press 2 pixels above its old lower edge would miss it.
  const { x = 0, y = 0, height = 0 } = (await summary?.boundingBox()) ?? {};
  await page.mouse.click(button.x, button.y);
  await expect.poll(() => namesIn(PENDING)).toHaveLength(5);
  await page.mouse.move(x + 40, y + height - 2, { steps: 5 });
  await wait(200);
  await page.mouse.down();
  await page.mouse.up();
  await page.waitForSelector('details[open]');
  // Then the list closes up.
  await expect.poll(() => page.$$(`${PENDING} > *`)).toHaveLength(5);
});

test('while somebody is away, and the clock goes on, a right click right after the wheel opens the menu', async () => {
  const { page, load } = host;
  await load({ ...START, height: 760 });
  const { x, y } = await placeOf(QUEUE, 'Ines Vaara-Lindqvist');
  await page.mouse.move(x, y);
  await wait(500);
  // Presses now carry this very moment. Any move recorded afterwards would count as one that the
  // host can't have seen, so a mere tick of the clock must not be recorded as a move.
  await pressAfter(0);
  await page.mouse.wheel({ deltaY: 100 });
  await expect.poll(() => placeOf(QUEUE, 'Ines Vaara-Lindqvist')).toEqual({ x, y: y - 100 });
  await page.mouse.click(x, y, { button: 'right' });
  await page.waitForSelector('[role=menu]');
});

test('nor does the clock keep a hand that goes on as the list has just closed up from finding everybody where he was', async () => {
  const { page } = host;
  const { x, y } = await placeOf(QUEUE, 'さくら');
  const resting = await placeOf(QUEUE, 'Big Dave');
  await page.mouse.move(resting.x, resting.y);
  // Whatever follows comes at once, however busy the computer is.
  await page.evaluate(() => {
    // `stirs` takes a move back only within `REACTION_MS`. While this clock stands still that time
    // doesn't run out, not even during the 500 ms below.
    const now = performance.now();
    performance.now = () => now;
  });
  await command({ type: 'removeRequest', requestId: 'request-4' });
  // The rows close up around Big Dave, on whom the hand rests, and that brings さくら down.
  await expect.poll(async () => (await placeOf(QUEUE, 'さくら')).y).toBeGreaterThan(y);
  await wait(500);
  // This movement makes the page put the rows back, so the click at the old point finds さくら again.
  await page.mouse.move(x, y);
  await page.mouse.click(x, y);
  expect(await page.$eval(`${QUEUE} [aria-selected=true] strong`, (name) => name.textContent)).toBe('さくら');
});

test('an item in the menu of a row works also right after the rows have changed', async () => {
  const { page } = host;
  await command({ type: 'addSinger', singer: { id: 'late', name: 'Latecomer' } });
  await page.locator('::-p-text(Singers)').click();
  await page.locator('[aria-label="Actions for Mo"]').click();
  const item = await page.waitForSelector('[role=menu] ::-p-text(Hold until returned)');
  // With the keyboard in use, the rows close up at once.
  await page.keyboard.press('ArrowDown');
  // Set before the rows change, the stamp is at most 300 ms later than that. What would be too
  // soon for a row must not stop an item of the menu.
  await pressAfter(300);
  await command({ type: 'removeSinger', singerId: 'late' });
  await page.waitForFunction(() => !document.querySelector('[aria-label="Actions for Latecomer"]'));
  await item?.click();
  await page.waitForSelector('main ::-p-text(On hold)');
});

test('the Menu key opens the menu of the singer with the focus, also after the rows have moved', async () => {
  const { page } = host;
  for (const name of ['Ana', 'Bo']) await command({ type: 'addSinger', singer: { id: name, name } });
  await page.locator('::-p-text(Singers)').click();
  const actions = await page.waitForSelector('[aria-label="Actions for Bo"]');
  // Asks the element that was found at first, so it follows Bo wherever the row goes.
  const top = async () => (await actions?.boundingBox())?.y;
  const before = await top();
  await command({ type: 'removeSinger', singerId: 'Ana' });
  await expect.poll(top).not.toBe(before);
  await actions?.focus();
  await page.keyboard.press('ContextMenu');
  await page.waitForSelector('[role=menu]', { timeout: 10_000 });
});

test.each([
  ['a mouse that was left there', 1_000],
  ['a finger', 300],
])('whoever comes under the hand by himself takes no press before the host has seen him: %s', async (hand, afterMs) => {
  const { page } = host;
  const { x, y } = await placeOf(PENDING, 'Dae-ho Lim', 'button');
  const press = () => (hand === 'a finger' ? page.touchscreen.tap(x, y) : page.mouse.click(x, y));
  if (hand !== 'a finger') {
    // At a twentieth, a wait of up to 30 seconds runs out within the 1,500 ms below, and the mouse
    // counts as left there.
    await stretchWaits(1 / 20);
    await page.mouse.move(x, y);
    await wait(1_500);
  }
  // Set before the command, so the press comes no later than this after the move. A mouse that was
  // left there has to wait longer than a finger, hence the two numbers.
  await pressAfter(afterMs);
  await command({ type: 'rejectRequest', requestId: 'wish-0' });
  await expect.poll(() => placeOf(PENDING, 'Ines Vaara-Lindqvist', 'button')).toEqual({ x, y });
  await press();
  expect(await answered()).toEqual(['wish-0']);
  // Sooner it would be a double-click.
  await wait(500);
  await pressAfter(2_000);
  await press();
  await expect.poll(answered).toEqual(['wish-0', 'wish-3']);
});

test('who comes back to the mouse that he had left there finds everybody where he was, and can press somebody else at once', async () => {
  const { page } = host;
  await stretchWaits(1 / 20);
  const { x, y } = await placeOf(PENDING, 'さくら', 'button');
  await page.mouse.move(x, y);
  await command({ type: 'rejectRequest', requestId: 'wish-0' });
  // Two rows of 52 pixels lie between them. The guest who went stood above both, and neither
  // moves, because the rows close up around さくら.
  await expect.poll(() => placeOf(PENDING, 'Dae-ho Lim', 'button')).toEqual({ x, y: y - 104 });
  await wait(1_500);
  expect(await placeOf(PENDING, 'さくら', 'button')).toEqual({ x, y });

  await command({ type: 'rejectRequest', requestId: 'wish-1' });
  await expect.poll(() => placeOf(PENDING, 'さくら', 'button')).not.toEqual({ x, y });
  // Set after the move, so the press comes at least 500 ms later. That is enough for another row,
  // though not for the one where the mouse was left, which refuses even 1,000.
  await pressAfter(500);
  const other = await placeOf(PENDING, 'Ines Vaara-Lindqvist', 'button');
  await page.mouse.click(other.x, other.y);
  await expect.poll(answered).toEqual(['wish-0', 'wish-1', 'wish-3']);
});

test('a gap above the rows closes with the next guest who goes, once the mouse has been left there', async () => {
  const { page } = host;
  await stretchWaits(1 / 20);
  const first = await placeOf(PENDING, 'Mo');
  const { x, y } = await placeOf(PENDING, 'さくら', 'button');
  await page.mouse.move(x, y);
  await command({ type: 'rejectRequest', requestId: 'wish-0' });
  // Mo stands above the guest who went and comes down by one row of 52 pixels, which leaves a gap
  // at the top.
  await expect.poll(() => placeOf(PENDING, 'Mo')).toEqual({ x: first.x, y: first.y + 52 });
  await wait(1_500);
  await command({ type: 'rejectRequest', requestId: 'wish-1' });
  // Closing up around the mouse once more would bring Mo down by 104 pixels. As the mouse counts
  // as left there, the gap goes instead.
  await expect.poll(() => placeOf(PENDING, 'Mo')).toEqual(first);
});
