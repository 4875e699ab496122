/*
 * Drives the built controller page in a real browser, over HTTPS, against `ControllerSessions` and
 * a show kept in memory. Listener and browser serve all cases, while the show, the recorded
 * commands and the page are new for each. A test changes the show by assigning `show`, which the
 * next snapshot reads, and sees in `commands` what the page has sent. The page comes from the
 * build folder, so it has to be built beforehand.
 */
import { join } from 'node:path';
import type { Browser, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ControllerCall } from '../../../../src/main/rooms/controller/controller-requests.ts';
import { ControllerSessions } from '../../../../src/main/rooms/controller/controller-sessions.ts';
import { type PrivateHttps, startPrivateHttps } from '../../../../src/main/rooms/https/private-https.ts';
import {
  type ControllerCommand,
  type ControllerShowView,
  SHOW_CHANGED,
} from '../../../../src/remote/host-controller.ts';
import { faintTexts, namelessControls } from '../../../../test/fixtures/accessibility.ts';
import { makeOwnCertificate } from '../../../../test/fixtures/own-certificate.ts';
import { launchPhone, PHONE_SIZE } from '../../../../test/phone-page/open-phone-page.ts';

const item = (id: string, title: string, artist: string, singer: string) => ({ id, title, artist, singer });
/**
 * Cases spread this into new objects and never change it, so that each begins with the same show.
 * Long names, several scripts, one of them written from right to left, and a turn without a singer
 * all pass through the checks of the layout.
 */
const SHOW: ControllerShowView = {
  showId: 'show',
  epoch: 'epoch',
  revision: 1,
  playback: {
    ...item('playing', 'The Night Bus Knows My Name', 'Velda Quince', 'Ottoline Marsh & Dae-ho Lim'),
    status: 'playing',
  },
  upcoming: [
    item('1', 'Kettle Song', 'Oona Brakespeare', 'Mo'),
    item('2', 'Seventeen Umbrellas', 'The Unhurried Postmen', 'Ines Vaara-Lindqvist'),
    item('3', '夜風とミルクティー三杯目', '三日月ラジオ部', 'さくら'),
    item(
      '4',
      'I Left the Porch Light On for the Neighbour’s Cat',
      'Marrow & Thistle Revival Band',
      'Maximiliana Featheringstone-Okonkwo',
    ),
    item('5', 'Gravel and Honey', 'Tobias Wrenfield', 'Big Dave'),
    item('6', 'Трамвай до самого моря', 'Нічний Ліхтарник', 'Юрій'),
    item('7', 'Low Tide Telephone', 'Kestrel Avenue Choir', 'Jonathan'),
    item('8', 'Fog', 'Ida Pell', 'Priya Raghunathan'),
    item('9', 'Bright Side of the Allotment', 'The Unhurried Postmen', ''),
  ],
  pending: [
    item('p1', 'قارب من ورق الليمون', 'فرقة الفنار الصغير', 'محمد'),
    item('p2', 'Last Orders at the Observatory', 'Marrow & Thistle Revival Band', 'Wilhelmina'),
  ],
};

let show: ControllerShowView;
let commands: ControllerCommand[];

const sessions = new ControllerSessions(
  {
    snapshot: () => show,
    async apply(command) {
      commands.push(command);
      // Only an answer to a request changes the show: approving "p1" leaves "p2" and raises the
      // revision from 1 to 2. Other commands are merely recorded.
      if ('requestId' in command) {
        const pending = show.pending.filter(({ id }) => id !== command.requestId);
        show = { ...show, revision: show.revision + 1, pending };
      }
      return 'applied';
    },
  },
  async (username) => username === 'ottoline',
);
let listener: PrivateHttps;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  const certificate = makeOwnCertificate();
  // Port 0 lets the system pick a free port, so the address must be taken from `listener.origin`.
  listener = await startPrivateHttps<ControllerCall>(
    {
      address: '127.0.0.1',
      hostname: '127.0.0.1',
      port: 0,
      cert: certificate.cert,
      key: certificate.key,
      limits: { requestsPerMinute: 10_000, connections: 64, timeoutMs: 10_000 },
      page: {
        folder: join(import.meta.dirname, '../../../../build/remote-pages'),
        entry: 'remote/controller/index.html',
        path: '/host',
      },
      onError: (cause) => console.error('The listener failed:', cause),
    },
    {
      api: new URL('../../../../src/main/rooms/controller/controller-requests.ts', import.meta.url),
      answer: (call) => sessions.answer(call),
    },
  );
  certificate.remove();
  browser = await launchPhone();
});
afterAll(async () => {
  await browser.close();
  await listener.close();
});

beforeEach(async () => {
  show = SHOW;
  commands = [];
  sessions.setActive(true);
  page = await browser.newPage();
  page.on('pageerror', (error) => console.error('The page failed:', error));
  await page.setViewport(PHONE_SIZE);
  await page.goto(`${listener.origin}/host`);
  // Vitest calls a function that `beforeEach` returns once the test is over.
  return () => page.close();
});

const notice = () => page.$eval('#notice', (element) => element.textContent);
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);

/**
 * Resolves only when the show can be controlled. The sessions accept no other username than this
 * one.
 */
async function signIn(): Promise<void> {
  await page.type('[name=username]', 'ottoline');
  await page.type('[name=password]', 'a dozen lanterns');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#play-pause[aria-disabled=false]');
}

test('by keyboard alone: whoever signs in approves, and the focus stays where the hand is', async () => {
  await signIn();
  for (const name of ['Pause', 'Stop', 'Skip', 'Approve قارب من ورق الليمون']) {
    await page.keyboard.press('Tab');
    // The list of songs can be scrolled by keyboard.
    if ((await focused())?.includes('Kettle Song')) await page.keyboard.press('Tab');
    expect(await focused()).toBe(name);
  }
  // Taken before the approval, to prove later that the row was kept and not built anew.
  const [, second] = await page.$$('#pending li');
  // A hasty hand: the request below must not be taken along.
  for (let presses = 0; presses < 3; presses += 1) await page.keyboard.press('Enter');
  await expect.poll(notice).toBe('Updated.');
  await page.waitForSelector('#pending button[aria-disabled=false]');
  // The lengths must agree as well: three presses have led to a single command.
  expect(commands).toMatchObject([{ action: 'approve', requestId: 'p1' }]);
  expect(await second?.evaluate((row) => row.isConnected)).toBe(true);

  await page.keyboard.press('Tab');
  expect(await focused()).toBe('Approve Last Orders at the Observatory');
  // Only "p2" is left by now, so `slice(1)` is empty and the list becomes "p1", "p2". The first
  // request returns above the focused one, which must keep the focus though it moves down.
  show = { ...show, revision: 8, pending: [...SHOW.pending, ...show.pending.slice(1)] };
  await page.waitForFunction(() => document.querySelectorAll('#pending li').length === 2);
  expect(await focused()).toBe('Approve Last Orders at the Observatory');
});

test('a tap is for the guest whom the host has read there, whoever goes meanwhile', async () => {
  const item = (id: string) => ({ id, title: `Song ${id}`, artist: '', singer: 'Mo' });
  show = { ...show, pending: ['a', 'b', 'c', 'd', 'e'].map(item) };
  // Taps go to coordinates in the window, so the rows have to lie within it.
  await page.setViewport({ ...PHONE_SIZE, height: 1400 });
  await signIn();
  // Measured once, before any row goes. Later taps aim at these old places, whatever lies there by
  // then.
  const places = await page.$$eval('#pending button:first-of-type', (buttons) =>
    buttons.map((button) => button.getBoundingClientRect()).map(({ x, y }) => [x + 30, y + 20] as const),
  );
  const tap = async (place: number) => {
    const [x, y] = places[place] ?? [0, 0];
    await page.touchscreen.tap(x, y);
  };
  const ids = () => commands.map((command) => 'requestId' in command && command.requestId);
  await tap(0);
  await page.waitForFunction(() => !document.querySelector('[aria-label="Approve Song a"]'));
  await page.waitForSelector('#pending button[aria-disabled=false]');
  // A busy computer taps more slowly than an empty place stays there.
  await page.evaluate(() => {
    // The original is kept under another name, or the replacement would call itself. Only delays
    // of exactly 250 ms are stretched, to four seconds.
    const { setTimeout: later } = window;
    Object.assign(window, { setTimeout: (run: () => void, ms = 0) => later(run, ms === 250 ? 4_000 : ms) });
  });
  // The place of "a" is empty now and the tap does nothing, while "c" still lies in the third
  // place. Had the rows closed up already, these places would hold "b" and "d".
  await tap(0);
  await tap(2);
  await expect.poll(ids).toEqual(['a', 'c']);

  // The hand rests, the others close up, and a tap was on its way.
  await page.evaluate(() => {
    const wanted = document.querySelector('[aria-label="Approve Song d"]');
    const top = wanted?.getBoundingClientRect().top ?? 0;
    // The next picture may come too late for it.
    const moves = new MutationObserver(() => {
      // Changes that leave "d" where it was don't count. The click has to fall right after the
      // move, before the browser has drawn it.
      if (wanted?.getBoundingClientRect().top === top) return;
      // Stops first, because the click itself may change the page and would call this again.
      moves.disconnect();
      // A detail of 1 marks a click by a pointer; one by keyboard has 0.
      wanted?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
    });
    moves.observe(document.body, { childList: true, subtree: true });
  });
  await expect.poll(notice).toBe(SHOW_CHANGED);
  // The late tap was turned down in the page: a notice appears, and no command for "d" arrives.
  expect(ids()).toEqual(['a', 'c']);
});

test('a new turn comes in among the others also while the mouse lies there', async () => {
  await signIn();
  await page.hover('#upcoming li');
  const titles = () => page.$$eval('#upcoming strong', (titles) => titles.map((title) => title.textContent));
  const comeUp = (upcoming: typeof SHOW.upcoming) => {
    show = { ...show, revision: show.revision + 1, upcoming };
    // Compares the order too, so a row in the wrong place fails.
    return expect.poll(titles).toEqual(upcoming.map(({ title }) => title));
  };
  await comeUp(SHOW.upcoming.toSpliced(1, 1));
  // The mouse has rested by now.
  await page.waitForFunction(() => !document.querySelector('#upcoming .gone'));
  // Starts from the first list again: eight turns become nine, with the new one where "Seventeen
  // Umbrellas" was.
  await comeUp(SHOW.upcoming.toSpliced(1, 1, item('new', 'A Late Song', '', 'Wilhelmina')));
});

test('tapped again and again in one place, "Approve" works for one request after the other', async () => {
  // Eleven requests, so that others are still waiting after the three that get approved.
  show = { ...show, pending: [...SHOW.pending, ...SHOW.upcoming] };
  await page.setViewport({ width: 1024, height: 768, hasTouch: true });
  await signIn();
  const button = await page.waitForSelector('[aria-label^=Approve]');
  const { x = 0, y = 0 } = (await button?.boundingBox()) ?? {};
  const tap = async () => {
    await page.touchscreen.tap(x + 30, y + 20);
    return commands.map((command) => 'requestId' in command && command.requestId);
  };
  // Every poll is itself a tap, 700 ms after the last answer. A tap that approved two requests, or
  // the wrong one, would make the list differ for good, and the poll would run out of time.
  await expect.poll(tap, { interval: 700, timeout: 60_000 }).toEqual(['p1', 'p2', '1']);
});

test.each(['dark', 'light'] as const)('every control has a name and every text can be read: %s', async (scheme) => {
  await page.emulateMediaFeatures([{ name: 'prefers-color-scheme', value: scheme }]);
  // Runs twice for each colour scheme: on the form with its message of failure, and on the show.
  const check = async () => {
    expect(await namelessControls(page)).toEqual([]);
    expect(await page.evaluate(faintTexts)).toEqual([]);
  };
  await page.type('[name=username]', 'somebody');
  await page.type('[name=password]', 'a dozen lanterns');
  await page.keyboard.press('Enter');
  await expect.poll(notice).toBe('Username or password did not match.');
  await check();
  // Typing adds to what a field holds, and the reloaded page gives `signIn` a fresh form.
  await page.reload();
  await signIn();
  await check();
  // In a small window, too, the music can be stopped from everywhere.
  await page.setViewport({ ...PHONE_SIZE, width: 320, height: 568 });
  await page.evaluate(() => scrollTo(0, document.body.scrollHeight));
  // Even at the very end of the page the button hasn't been scrolled out at the top.
  expect(await page.$eval('#stop', (stop) => stop.getBoundingClientRect().top)).toBeGreaterThan(0);
  // As wide as the window: nothing sticks out that would make the page scroll sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320);
});

test('a phone that knows less than ours of today runs the show, too', async () => {
  // Takes effect from the next document on, hence the reload before signing in.
  await page.evaluateOnNewDocument(() => {
    Reflect.deleteProperty(Element.prototype, 'replaceChildren');
    // `MediaQueryList` inherits this method from `EventTarget`, so there is nothing of its own to
    // delete. An undefined property hides the inherited one and leaves it to all other targets.
    Object.defineProperty(MediaQueryList.prototype, 'addEventListener', { value: undefined });
  });
  await page.reload();
  // This is the check itself: if the script of the page broke, the play button would never be
  // enabled and the wait would time out.
  await signIn();
});
