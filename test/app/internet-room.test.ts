/*
 * Opens rooms on the internet through a relay process and visits them with a phone browser, while
 * the real app plays host. The tests cover the ways to open and close a room, the sharing of the
 * singer screen, and a start that gets no answer. Relay and phone browser serve all tests, whereas
 * each test has its own profile and its own room address. Most checks poll the host's state or
 * wait for a text, because a change has to travel through the relay first.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import type { Settings } from '../../src/domain/settings/settings.ts';
import { readQrCodeOfPng } from '../fixtures/read-qr-code.ts';
import { clickAgain } from '../host-page/click-again.ts';
import { launchPhone } from '../phone-page/open-phone-page.ts';
import { type RelayProcess, startRelay } from '../relay/start-relay.ts';
import { click } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { openedAddresses } from './opened-addresses.ts';
import { startWithRelay } from './relay-night.ts';
import type { StartedApp } from './start-app.ts';

const patiently = { timeout: 30_000 };
const TOGGLE = 'Toggle Dada Rorav';

/**
 * Shared by the whole file. The tests use different handles, so a room of one cannot be taken for
 * a room of another.
 */
let relay: RelayProcess;
let phones: Browser;
let profile = '';
beforeAll(async () => {
  [relay, phones] = await Promise.all([startRelay(), launchPhone()]);
});
// Either may be missing if the preparation failed, and the other one still has to be closed.
afterAll(() => Promise.all([phones?.close(), relay?.end()]));
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-internet-room-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

/**
 * The night begins with one accepted request by Ana, so a request from a phone makes two.
 */
function startNight(settings: Partial<Settings>): Promise<StartedApp> {
  prepareNight(profile, { songs: [{ id: 'lanterns', seconds: 300 }], requests: [['Ana', 'lanterns']], settings });
  return startWithRelay(profile, relay);
}

/**
 * Asks the app through its bridge, so the answer does not depend on what the window shows at the
 * moment.
 */
const stateOf = (host: Page) => host.evaluate(async () => (await qmr.internetSessions.status()).state);
const becomes = (host: Page, state: string) => expect.poll(() => stateOf(host), patiently).toBe(state);
const reads = (page: Page, text: string) =>
  page.waitForFunction((wanted) => document.body.textContent.includes(wanted), {}, text);
/**
 * Reads the code from the pixels of a screenshot, as a phone's camera would. The result is null
 * when there is no code in the picture.
 */
const codeOn = async (page: Page) => readQrCodeOfPng(await page.screenshot());
const copied = (host: Page) => host.evaluate(() => navigator.clipboard.readText());

/** For the page no time passes meanwhile: two presses of a quick hand, however busy the computer is. */
async function inOneMoment(host: Page, press: () => Promise<void>): Promise<void> {
  // An own property hides the clock's inherited method and makes it stand still. The listener
  // gives clicks the same time, and it sits on the window in the capture phase, so it runs before
  // the handlers further inside. The property is configurable because a second listener from a
  // later call defines it again on the same event.
  await host.evaluate(() => {
    const now = performance.now();
    performance.now = () => now;
    const timeStamp = { get: () => performance.now(), configurable: true };
    addEventListener('click', (event) => Object.defineProperty(event, 'timeStamp', timeStamp), true);
  });
  await press();
  // Removing the own property uncovers the real clock. The listener stays, but from now on it
  // reads the real time.
  await host.evaluate(() => Reflect.deleteProperty(performance, 'now'));
}

async function joinAs(name: string, link: string): Promise<Page> {
  const phone = await phones.newPage();
  await phone.goto(link);
  await phone.locator('::-p-aria(Your name)').fill(name);
  await click(phone, 'Join the show', 'button');
  return phone;
}

test('button, key and menu open the room, and its codes on both screens lead into it', async () => {
  const { host, display, quit } = await startNight({ hostHandle: 'friday' });
  const link = `${relay.origin}/friday`;
  const toggle = await host.waitForSelector(`[aria-label="${TOGGLE}"]:enabled`);
  const box = await toggle?.boundingBox();
  if (!box) throw new Error('The button has no place.');
  // The middle is measured once and clicked by coordinates, so the second press lands on the same
  // spot whatever the button says by then.
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];

  // Who presses twice means once, also when the room is there already.
  await inOneMoment(host, async () => {
    await host.mouse.click(x, y);
    // The room is already online when the second press comes, while for the page no time has
    // passed. Taken as a press of its own, it would close the room again.
    await becomes(host, 'online');
    await clickAgain(host, x, y);
  });
  await expect.poll(() => codeOn(host), patiently).toBe(link);
  const room = await display();
  await expect.poll(() => codeOn(room), patiently).toBe(link);
  // Asked again after both codes were read, when a mistaken second press would have taken effect.
  expect(await stateOf(host)).toBe('online');

  const phone = await joinAs('Юрій', link);
  await click(phone, 'Request Song lanterns by The Lanterns', 'button');
  const requests = () => host.evaluate(async () => (await qmr.getState()).requests.length);
  // One request was prepared and one came from the phone.
  await expect.poll(requests, patiently).toBe(2);

  await click(host, 'Open Dada Rorav URL', 'button');
  // The exact comparison also shows that the address was opened once and not twice.
  await expect.poll(() => openedAddresses(profile), patiently).toBe(`${link}\n`);
  await host.focus('[aria-label="Open Dada Rorav URL"]');
  // Shift and F10 open the context menu from the keyboard. The right click further down opens the
  // same menu with the mouse.
  await host.keyboard.down('Shift');
  await host.keyboard.press('F10');
  await host.keyboard.up('Shift');
  await click(host, 'Copy Link To Clipboard', 'menuitem');
  // The message appears when the copying is done, so the clipboard is read only after it.
  await reads(host, 'Dada Rorav URL copied.');
  expect(await copied(host)).toBe(link);
  await host.click('[aria-label="Open Dada Rorav URL"]', { button: 'right' });
  await click(host, 'Copy QR Code to Clipboard', 'menuitem');
  await reads(host, 'Dada Rorav QR code copied.');
  const picture = await host.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    const bytes = await (await item?.getType('image/png'))?.bytes();
    // An evaluation can hand back only plain data, so the bytes travel as a list of numbers and
    // become an array of bytes again outside.
    return [...(bytes ?? [])];
  });
  expect(readQrCodeOfPng(Uint8Array.from(picture))).toBe(link);

  // Keys belong to a button that has the focus.
  await host.click('h1');
  // The modifiers stay down around both presses, so that Control, Alt and R is pressed twice.
  // Counted twice, it would close the room and open it again, and the host would not come to rest
  // at "stopped".
  for (const key of ['Control', 'Alt'] as const) await host.keyboard.down(key);
  await inOneMoment(host, async () => {
    await host.keyboard.press('KeyR');
    await host.keyboard.press('KeyR');
  });
  for (const key of ['Control', 'Alt'] as const) await host.keyboard.up(key);
  await becomes(host, 'stopped');
  await expect.poll(() => codeOn(room), patiently).toBe(null);
  // The phone looks by itself, too, and may know already.
  click(phone, 'Refresh', 'button').catch(() => {});
  await reads(phone, 'This session ended or changed.');

  await click(host, 'View', 'menuitem');
  await click(host, 'Dada Rorav', 'menuitem');
  await click(host, 'Enable Dada Rorav Mode', 'menuitem');
  await becomes(host, 'online');
  expect(await quit()).toBe(0);
  const log = readFileSync(join(profile, 'melvane.log'), 'utf8');
  // The complete list in order: opened by the button, ended by the key, opened by the menu. A
  // double press that counted twice would leave additional entries.
  expect(log.match(/room-\w+/g)).toEqual(['room-online', 'room-ended', 'room-online']);
});

test('others watch the singer screen at one picture a second, until the session ends', async () => {
  const { host, quit } = await startNight({ hostHandle: 'saturday' });
  // Until the singer display is there, nothing can be shared: the song waits for it.
  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  await click(host, 'Dada Rorav', 'button');
  // This address is typed for the session and differs from the handle in the settings.
  await host.locator('::-p-aria(Session address)').fill('saturday-night');
  await host.keyboard.press('Enter');
  await click(host, 'Share Internet Screen', 'button');
  await click(host, 'Copy Screen Link', 'button');
  await reads(host, 'Singer-screen link copied.');

  const viewer = await phones.newPage();
  await viewer.goto(await copied(host));
  const picture = await viewer.waitForSelector('img:not([hidden])');
  // The natural width belongs to the picture that was sent, however large the page draws it.
  const size = () => picture?.evaluate((image) => (image as HTMLImageElement).naturalWidth);
  await expect.poll(size, patiently).toBe(960);
  const frames = async () => (await relay.seen('/v1/relay/host/screen')).length;
  // The clock starts before the first count and is read after the last one, so the measured time
  // is never too short for the pictures counted. Five new pictures after 4.2 seconds stay within
  // the limit of 5.2. The additional one allows for a picture that was due right at the beginning.
  const beganAt = Date.now();
  const before = await frames();
  await expect.poll(frames, patiently).toBeGreaterThan(before + 4);
  expect((await frames()) - before).toBeLessThanOrEqual((Date.now() - beganAt) / 1000 + 1);

  await click(host, 'End Session', 'button');
  await reads(viewer, 'The singer display is not shared any more.');
  await becomes(host, 'stopped');
  expect(await quit()).toBe(0);
});

test('a start that takes too long is ended by the host, and the relay keeps no room', async () => {
  const { host, quit } = await startNight({ hostHandle: 'sunday' });
  // The first request to open a room gets no answer, which keeps the host in "starting" long
  // enough to press End Session.
  await relay.trouble('/v1/relay/host/open', { answer: 'never', isDone: true, times: 1 });
  // The relay outlives this test, so the trouble is removed even when an expectation fails.
  onTestFinished(() => relay.trouble('/v1/relay/host/open', null));
  await click(host, 'Dada Rorav', 'button');
  await click(host, 'Start Session', 'button');
  await becomes(host, 'starting');
  await click(host, 'End Session', 'button');
  await reads(host, 'Session ended. Internet singers no longer have access.');
  const lookup = await phones.newPage();
  // Not found means that the relay has no room under this handle, although the host had asked for
  // one.
  expect((await lookup.goto(`${relay.origin}/v1/relay/lookup/sunday`))?.status()).toBe(404);
  expect(await quit()).toBe(0);
});
