/*
 * Drives the internet room's panel in a real page and checks that hasty presses, typed names and
 * changes of status leave the room as the host meant. Each test begins with a fresh load and a
 * clock that the test itself moves. Presses without a rest between them carry the same time and so
 * count as quick ones, however slow the computer is. Most checks poll, since the page answers a
 * press or a pushed status later.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { InternetRoomStatus } from '../../../../src/bridges/internet-room.ts';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { clickAgain } from '../../../../test/host-page/click-again.ts';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', width: 1440, height: 900 } as const;
const ROOM = '[role=group][aria-label="Dada Rorav"]';

let host: OpenHostPage;
let page: Page;
beforeAll(async () => {
  host = await openHostPage({ ...START, settings: {} });
  page = host.page;
});
// The host is undefined if opening the page failed, and closing must not hide that error behind
// another.
afterAll(() => host?.close());

/**
 * The clock is put in after the load and before the first click, so that click already carries its
 * time.
 */
const open = async (settings: SettingsPatch, width = 1440) => {
  await host.load({ ...START, settings, width });
  // On a busy computer two quick presses come slowly, and the page reads when each was: its clock moves only with `rest`.
  await page.evaluate(() => {
    const clock = { now: performance.now(), late: 0 };
    // Lateness moves what the page reads as now, but not the time on an event. With now at 5000
    // and late at 1000, a press stamped 5000 is handled at 6000.
    performance.now = () => clock.now + clock.late;
    for (const type of ['pointerdown', 'click']) {
      // Capturing on the window sets the time before handlers further down read it.
      addEventListener(type, (event) => Object.defineProperty(event, 'timeStamp', { value: clock.now }), true);
    }
    // Must be global, because later calls move the clock from outside this function.
    Object.assign(globalThis, { clock });
  });
  await page.locator('nav ::-p-text(Dada Rorav)').click();
  await page.waitForSelector(`${ROOM} button`);
};
const button = (name: string) => page.locator(`${ROOM} ::-p-aria([name="${name}"][role="button"])`);
/**
 * The patch becomes a literal in the evaluated text, so null arrives as null and an undefined
 * field is dropped.
 */
const become = (patch: Partial<InternetRoomStatus>) => page.evaluate(`pushInternetRoom(${JSON.stringify(patch)})`);
const condition = () => page.$eval(`${ROOM} [role=status]`, ({ textContent }) => textContent);
const code = () => page.$eval(`${ROOM} input`, ({ value }) => value);
/**
 * Undefined when the focus is in no label.
 */
const focused = () => page.evaluate(() => document.activeElement?.closest('label')?.textContent);
/**
 * Asks the bridge and not the page, so a wrong display can't pass for the room's real state.
 */
const state = () => page.evaluate(async () => (await qmr.internetSessions.status()).state);
/** Until a hand that pressed has come to rest. */
const rest = async (milliseconds = 600) => {
  // Real time passes too, because the page's own timers don't follow the false clock.
  await wait(milliseconds);
  await page.evaluate(`clock.now += ${milliseconds}`);
};

// Tests that need other settings or another width load the page once more.
beforeEach(() => open({}));

test('by keyboard, also with each key pressed twice, the room opens and ends once', async () => {
  await page.focus(`${ROOM} input`);
  // Both presses bear the same time, as no rest lies between them.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await rest();
  await expect.poll(state).toBe('online');
  await (await button('Share Internet Screen').waitHandle()).focus();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await rest();
  // Had the second press counted as well, sharing would have stopped again and the button would
  // read otherwise.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Stop Internet Screen');
  await page.focus(`${ROOM} footer button`);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await rest();
  await expect.poll(state).toBe('stopped');
  await expect.poll(condition).toBe('Session ended. Internet singers no longer have access.');
  // Its button is gone.
  expect(await focused()).toBe('Session address');
});

test('in a narrow view a double-click on the start doesn’t end what it began', async () => {
  // The wide sidebar and queue leave the middle little room out of 1200 pixels.
  await open({ hostPanelSizes: { sidebar: 196, queue: 520, preview: 190, libraryQueue: 210 } }, 1200);
  const start = await page.$(`${ROOM} button[type=submit]`);
  const { x = 0, y = 0, height = 0 } = (await start?.boundingBox()) ?? {};
  // Aims at a spot, not at the button, so the second press lands on whatever stands there by then.
  // A button at y 700 with a height of 40 is pressed at 738, close to its lower edge.
  await page.mouse.click(x + 10, y + height - 2);
  await clickAgain(page, x + 10, y + height - 2);
  await rest();
  await expect.poll(state).toBe('online');
});

test('the code follows the room until the host types one, and a refused one is not sent', async () => {
  await become({ suggestedSlug: 'tarnwick' });
  await expect.poll(code).toBe('tarnwick');
  // One name for each kind of refusal: a reserved one, one with a hyphen at its start, and one
  // already in use.
  for (const [typed, sentence] of [
    ['api', 'That session name is reserved. Choose another name.'],
    ['-abc', 'Use 3–48 lowercase letters, numbers or hyphens, with a letter or number at each end.'],
    ['taken', 'That session name is already in use. Choose another name.'],
  ] as const) {
    await page.locator(`${ROOM} input`).fill(typed);
    await button('Start Session').click();
    await expect.poll(condition).toBe(sentence);
    // Without this rest the next press on Start would come as the second of a quick pair.
    await rest();
  }
  await become({ suggestedSlug: 'nettlewick', slug: null, message: 'Start a session to invite singers.' });
  // Waiting for the pushed message shows that the new suggestion has arrived too. Only then does
  // it mean something that the field still holds what was typed.
  await expect.poll(condition).toBe('Start a session to invite singers.');
  expect(await code()).toBe('taken');
});

test('the line tells what came last, of the room or of a press', async () => {
  await button('Start Session').click();
  await button('Copy Link').click();
  await expect.poll(condition).toBe('Singer link copied.');
  await become({ state: 'reconnecting', joinUrl: null, message: 'Connection lost.' });
  await expect.poll(condition).toBe('Connection lost.');

  // Under this name the end of the session is expected to go unconfirmed, which brings a message
  // caused by the press and not by a push.
  await become({ slug: 'stuck' });
  await button('End Session').click();
  await rest();
  await expect.poll(condition).toBe('The server could not confirm the session ended. Try End Session again.');
});

test('four quick presses of the button in the top bar open the room once', async () => {
  const toggle = await page.waitForSelector('[aria-label="Toggle Dada Rorav"]');
  // Were each press taken by itself, four would open, close, open and close the room. Finding it
  // online shows that the later ones were ignored.
  for (let press = 0; press < 4; press += 1) {
    await toggle?.click();
    await rest(200);
  }
  await rest();
  await expect.poll(state).toBe('online');
  await toggle?.click();
  await rest();
  await expect.poll(state).toBe('stopped');

  // A busy window hears of the second press a second after it was.
  await toggle?.click();
  await expect.poll(state).toBe('online');
  // The clock hasn't moved since the first press, so both carry the same time though the second is
  // handled 1000 ms later. Judged by when it was handled, it would end the room.
  await page.evaluate('clock.late = 1000');
  await toggle?.click();
  await rest();
  // Read once, after the rest, so that a late ending would have shown by now.
  expect(await state()).toBe('online');
});

test('whatever becomes of the room, its end stays under the pointer and cancels a start', async () => {
  // The top edge is compared exactly: a shift of one pixel fails the test.
  const place = () => page.$eval(`${ROOM} footer button`, (end) => end.getBoundingClientRect().top);
  await become({ state: 'starting', message: 'Starting your internet session…' });
  await button('End Session').wait();
  // Measured while the room is starting, and the yardstick for the online, reconnecting and failed
  // states below.
  const first = await place();
  await button('End Session').click();
  await expect.poll(state).toBe('stopped');
  await rest();
  await button('Start Session').click();
  await button('Share Internet Screen').click();
  await button('Stop Internet Screen').wait();
  expect(await place()).toBe(first);
  for (const trouble of ['reconnecting', 'failed'] as const) {
    await become({ state: trouble, joinUrl: null, message: `The room is ${trouble}.` });
    await expect.poll(condition).toBe(`The room is ${trouble}.`);
    expect(await place()).toBe(first);
  }
  await button('End Session').click();
  await expect.poll(state).toBe('stopped');

  await rest();
  await button('Start Session').click();
  // No rest here, on purpose: a quick press on End after Start is a cancel and must not be ignored
  // as a double press.
  await button('End Session').click();
  await rest();
  await expect.poll(state).toBe('stopped');
});

test('the code in the sidebar leads where the host wants, and goes when he hides it', async () => {
  const card = () => page.$('nav [aria-label="Open Dada Rorav URL"]');
  const save = (patch: SettingsPatch) => page.evaluate((changes) => qmr.saveSettings(changes), patch);
  await button('Start Session').click();
  // The card is awaited first, because reading its picture fails while it isn't there.
  await expect.poll(card).not.toBe(null);
  const picture = () => page.$eval('nav [aria-label="Open Dada Rorav URL"] img', ({ src }) => src);
  const own = await picture();
  await save({ roomQrUrl: 'https://venue.example/sing' });
  // Checks that the picture changes with the address, not what the new one encodes.
  await expect.poll(picture).not.toBe(own);
  await save({ showRoomQr: false });
  await expect.poll(card).toBe(null);
});
