import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { ElementHandle, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { faintTexts, namelessControls } from '../../../../test/fixtures/accessibility.ts';
import { openPhonePages, PHONE_SIZE, type PhonePages } from '../../../../test/phone-page/open-phone-page.ts';
import { openStandInRoom, type StandInRoom } from '../../../../test/phone-page/stand-in-room.ts';

/** A search for songs elsewhere takes six seconds by itself. */
const patiently = { timeout: 30_000 };

let room: StandInRoom;
let phones: PhonePages;
let page: Page;

beforeAll(async () => {
  // Passes a function, not the room: room is replaced before each test, and once within a test,
  // and the pages must reach the current one.
  phones = await openPhonePages(() => room);
});
afterAll(() => phones?.close());
beforeEach(async () => {
  room = openStandInRoom();
  page = await phones.open();
  // Vitest runs the returned function after the test. It reads page only then, so it closes the
  // last one where a test has opened others.
  return () => page.close();
});

/**
 * Waits until an element with this accessible name is there, so a find whose result is unused is a
 * check in itself.
 */
const find = (name: string) => page.locator(`::-p-aria(${name})`).waitHandle() as Promise<ElementHandle<HTMLElement>>;
/** What has come or gone above the guest's place, the page makes up for before the next picture. */
const nextPicture = () => page.evaluate(() => new Promise(requestAnimationFrame));
/**
 * Waits out a real disabled attribute, as a star has until its store is ready, but still taps a
 * button that is only aria-disabled. The picture in between lets the page finish scrolling, or the
 * tap could be aimed at a place the button is about to leave.
 */
const press = async (name: string) => {
  const button = await find(name);
  await page.waitForFunction((element) => !element.matches(':disabled'), {}, button);
  await nextPicture();
  await button.tap();
};
/**
 * Covers the message in the head as well as the line in the library, since both have the role
 * "status".
 */
const hear = (message: string) => page.waitForSelector(`[role=status]::-p-text(${message})`);
const ownRequests = () => room.show.requests.filter(({ id }) => id.startsWith('remote-'));
/** In the next picture. */
const topOf = async (name: string) =>
  (await find(name)).evaluate((element) => {
    // An IntersectionObserver reports soon after it starts, even for an element out of sight, so
    // this doesn't hang. It runs after the page's ResizeObserver in the same frame, so a shift
    // that is made up for in time is not measured as one.
    const { promise, resolve } = Promise.withResolvers<number>();
    const observer = new IntersectionObserver(([seen]) => resolve(seen?.boundingClientRect.top ?? Number.NaN));
    observer.observe(element);
    return promise.finally(() => observer.disconnect());
  });

/** The room answers no search before the returned function is called. */
function holdSearches(): () => void {
  // Kept, since the replacement calls it. Once released, the promise lets later searches straight
  // through, so a test can hold them again.
  const { searchCatalog } = room;
  const { promise, resolve } = Promise.withResolvers<void>();
  room.searchCatalog = async (...asked) => {
    await promise;
    return searchCatalog(...asked);
  };
  return resolve;
}

/**
 * Returns only when the search field is there, the sign that the guest is in.
 */
async function joinAs(name: string): Promise<void> {
  await (await find('Your name')).type(name);
  await press('Join the show');
  await find('Search host library');
}

test('the invitation stays neither in the address nor in the history', async () => {
  await find('Join the show');
  // Asked over the DevTools protocol, since a page's script can't read the addresses in its own
  // history.
  const { currentIndex, entries } = await (await page.createCDPSession()).send('Page.getNavigationHistory');
  expect(entries[currentIndex]?.url).toBe(page.url());
  expect(entries.map(({ url }) => url).filter((url) => url.includes('#'))).toEqual([]);
});

test('who opens a link again in the same tab keeps his place, until the room refuses him', async () => {
  await joinAs('Ann');
  const address = page.url();
  // Only the part behind "#" differs, so the browser stays in the same document: the page has to
  // notice the link without being loaded again.
  const openLink = () => page.goto(`${address}#invite=${'n'.repeat(43)}`);
  await press('Request Kettle Song by Oona Brakespeare');
  await find('Withdraw Kettle Song');
  await openLink();
  // Waits until the page has taken the invitation out of its address.
  await page.waitForFunction((shown) => location.href === shown, {}, address);
  // Works only if Ann is still the guest who made the request.
  await press('Withdraw Kettle Song');
  await hear('Request withdrawn.');

  // The host has started anew.
  room = openStandInRoom();
  // The new room doesn't know Ann. Her request leaves its outcome open, and only the check tells
  // her to scan the code again.
  await press('Request Kettle Song by Oona Brakespeare');
  await press('Check request outcome');
  await hear("Could not check the request. Reconnect and try again. Scan the host's code again.");
  await openLink();
  // Now the same link does lead to the join form, and another name can be given.
  await joinAs('Bo');
  await page.waitForSelector('::-p-text(Hello, Bo!)');
  expect(page.url()).toBe(address);
});

test('a page that has lost its link asks for no name', async () => {
  const address = page.url();
  // The address has lost its invitation by now, so the reloaded page has nothing to join with.
  await page.reload();
  await hear("Scan the host's code again.");
  expect(await page.$('input')).toBe(null);
  await page.goto(`${address}#invite=${'n'.repeat(43)}`);
  await joinAs('Ann');
});

test('a hasty hand asks once, and no song moves under it', async () => {
  await joinAs('Ann');
  // Three in a row, so the later songs are pressed with requests already listed above the library.
  for (const [title, artist] of [
    ['Kettle Song', 'Oona Brakespeare'],
    ['Gravel and Honey', 'Tobias Wrenfield'],
    ['Seventeen Umbrellas', 'The Unhurried Postmen'],
  ]) {
    const label = `Request ${title} by ${artist}`;
    const button = await find(label);
    const top = await topOf(label);
    // In one go: a busy computer would send them too slowly.
    await button.evaluate((element) => {
      // These clicks run in one piece of script, so no answer from the room can come between them.
      for (let presses = 0; presses < 3; presses += 1) element.click();
    });
    await hear('Request received.');
    await find(`Withdraw ${title}`);
    // The new entry under "Your requests" pushes the library down, and the page has to scroll by
    // just as much.
    expect(await topOf(label)).toBe(top);
  }
  // Three songs with three clicks each make nine presses, but only three requests.
  expect(ownRequests()).toHaveLength(3);
});

test('a double tap on the search field, which moves up, asks for no song', async () => {
  await joinAs('Ann');
  // Starts at the top, so that the focus moves the field away from under the finger.
  await page.evaluate(() => scrollTo(0, 0));
  const field = await (await find('Search host library')).boundingBox();
  if (!field) throw new Error('The field is out of sight.');
  // The "Request" buttons are on this side.
  const [x, y] = [field.x + field.width - 30, field.y + field.height / 2];
  // On a busy computer they would come too slowly: the page reads when each was.
  const session = await page.createCDPSession();
  // The protocol counts in seconds, hence the division. The touches are marked 0.1 s apart,
  // however late they arrive.
  const begun = Date.now() / 1000;
  for (const timestamp of [begun, begun + 0.1]) {
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }], timestamp });
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp });
  }
  // Now the finger means the song.
  await wait(500);
  // Counted after the wait, so a request set off by the second touch would have had time to
  // arrive.
  expect(ownRequests()).toEqual([]);
  // The same point as before: what was ignored in haste now asks for the song that lies there.
  await page.touchscreen.tap(x, y);
  await hear('Request received.');
  expect(ownRequests()).toHaveLength(1);

  // Who has only missed a button presses it at once.
  await nextPicture();
  const button = await page.$eval('.songs li:last-child .button:last-child', (last) => {
    last.scrollIntoView({ block: 'center' });
    const { left, top } = last.getBoundingClientRect();
    return { left, top };
  });
  // A tap would be drawn to it.
  await page.mouse.click(button.left + 9, button.top - 5);
  // The click before landed 5 px above the button, this one 9 px inside it. A miss must not
  // silence the press that follows.
  await page.mouse.click(button.left + 9, button.top + 9);
  await expect.poll(ownRequests).toHaveLength(2);
});

test('a song says how its request stands, as long as that waits', async () => {
  await joinAs('Ann');
  const button = await find('Request Kettle Song by Oona Brakespeare');
  const width = () => button.evaluate(({ offsetWidth }) => offsetWidth);
  const before = await width();
  const reads = async (word: string) => {
    // The button in the library and the list of requests must show the same word.
    for (const place of ['.songs button', '.requests strong']) await page.waitForSelector(`${place}::-p-text(${word})`);
    // The word stands inside the button and must not make it wider.
    expect(await width()).toBe(before);
  };
  await press('Request Kettle Song by Oona Brakespeare');
  await reads('pending');
  await hear('Request received.');
  const ownRequestId = ownRequests()[0]?.id ?? '';
  // Once the request is accepted, the word depends on the turn in the stage's queue that carries
  // this ID.
  room.change({ type: 'accept', requestId: ownRequestId });
  // The status changes before each press, so Refresh and Reconnect both have to bring news.
  for (const [news, status, word] of [
    ['Refresh', 'preparing', 'Preparing'],
    ['Reconnect', 'queued', 'Queued'],
  ] as const) {
    const turn = { title: 'Kettle Song', artist: '', singer: 'Ann', position: 1, status, ownRequestId };
    room.extras = { ...room.extras, stage: { nowPlaying: null, queue: [turn], queueTruncated: false } };
    await press(news);
    await reads(word);
  }
  await press('Withdraw Kettle Song');
  // No row has a small element left: the word goes when the request is withdrawn.
  await page.waitForSelector('.songs:not(:has(small))');
});

test('songs that the services find move nothing under a finger, and are asked for once', async () => {
  await joinAs('Ann');
  await page.type('[type=search]', 'harbour song 10');
  const own = await find('Request Harbour Song 106 by Kestrel Avenue Choir');
  // The focus stands for the finger: the same element must keep both focus and place while songs
  // come in.
  await own.focus();
  const top = await topOf('Request Harbour Song 106 by Kestrel Avenue Choir');
  const staysUnderFinger = async () => {
    expect(await own.evaluate((button) => button === document.activeElement)).toBe(true);
    expect(await topOf('Request Harbour Song 106 by Kestrel Avenue Choir')).toBe(top);
  };
  room.found = ['Paper Moon', 'Fog Horn'];
  await find('Request Fog Horn');
  await staysUnderFinger();
  // Put before the two already found, so the order changes and not just the length.
  room.found = ['Low Tide', ...room.found];
  // This handle is used to the end of the test. If the row were built anew, it would point to a
  // button no longer on the page.
  const found = await find('Request Paper Moon');
  await find('Request Low Tide');
  await staysUnderFinger();

  await press('Request Paper Moon');
  await hear('Request received.');
  const text = () => found.evaluate((button) => button.textContent);
  // Label and word run together in textContent: "Request" and "pending".
  expect(await text()).toBe('Requestpending');
  // Sooner it would count as the same press.
  await wait(500);
  // A click by script reaches the button although it is aria-disabled, so the button itself has to
  // refuse it.
  await found.evaluate((button) => button.click());
  // The request for "Paper Moon" is listed under this other title.
  await press('Withdraw The Night Bus Knows My Name');
  await hear('Request withdrawn.');
  // A withdrawn request stays in the show's list, so the count is still 1, and asking again makes
  // it 2.
  expect(ownRequests()).toHaveLength(1);
  expect(await text()).toBe('Request');
  await found.evaluate((button) => button.click());
  await expect.poll(ownRequests).toHaveLength(2);
});

// The small sizes matter: there the form may be nearly all that is in sight, which useSteadySongs
// treats as a case of its own.
test.each([
  [390, 844],
  [360, 380],
  [195, 422],
  [180, 320],
])('the form in use stays under the finger on a page of %i × %i, whatever is found', async (width, height) => {
  await page.setViewport({ ...PHONE_SIZE, width, height });
  await joinAs('Ann');
  await page.type('[type=search]', 'kettle');
  await find('Request Kettle Song by Oona Brakespeare');
  // As long as songs may come, only who goes there sees it.
  expect(await topOf('Song title')).toBeGreaterThan(height);
  await press('Song title');
  await page.keyboard.type('Paper Boat');
  const button = await find('Send to host');
  await button.scrollIntoView();
  // Taken once and tapped only after 120 more songs, 60 for each word. The finger doesn't follow
  // the button.
  const { x, y } = await button.clickablePoint();
  const places = () => Promise.all(['Song title', 'Send to host'].map(topOf));
  const before = await places();
  const areFound = async (word: string) => {
    // The places run from 0 to 59, so the song with 59 is the last of its sixty.
    room.found = [...room.found, ...Array.from({ length: 60 }, (_, place) => `${word} ${place}`)];
    // The page looks at once.
    await page.evaluate(() => dispatchEvent(new Event('online')));
    await find(`Request ${word} 59`);
  };
  for (const word of ['Moon', 'Tide']) {
    await areFound(word);
    expect(await places()).toEqual(before);
  }
  // A tap at the old point rather than a press by name, which would find the button wherever it
  // had gone.
  await page.touchscreen.tap(x, y);
  await hear('Missing-song request sent to the host.');
  // The form makes no request, so one here would mean that the tap had hit a song.
  expect(ownRequests()).toEqual([]);

  // Back at the songs, the guest keeps those.
  await (await find('Request Moon 30')).scrollIntoView();
  // The form was used last, but is out of sight now, so the songs are what has to stay.
  const top = await topOf('Request Moon 30');
  await areFound('Fog');
  expect(await topOf('Request Moon 30')).toBe(top);
});

test('a form that is all the guest sees stays when songs come, and when the search ends', async () => {
  await joinAs('Ann');
  const goToEnd = () => page.evaluate(() => scrollTo(0, document.body.scrollHeight));
  const length = () => page.evaluate(() => document.body.scrollHeight);
  await page.type('[type=search]', 'kettle');
  await goToEnd();
  const top = await topOf('Song title');
  const before = await length();
  // The page gets shorter when the search ends. That takes longer than a poll waits by default.
  await expect.poll(length, patiently).toBeLessThan(before);
  expect(await topOf('Song title')).toBe(top);

  // Held back so that "Searching…" is sure to be seen. The space typed next starts a new search
  // that still finds the same song.
  const answerSearches = holdSearches();
  await page.keyboard.press('Space');
  await page.waitForSelector('.library::-p-text(Searching…)');
  answerSearches();
  await find('Request Kettle Song by Oona Brakespeare');
  await goToEnd();
  room.found = Array.from({ length: 60 }, (_, place) => `Moon ${place}`);
  await find('Request Moon 59');
  expect(await topOf('Song title')).toBe(top);
});

test.each([
  [390, 844],
  [844, 390],
  [360, 400],
  [195, 422],
])('nor does it run away when the head covers the songs before it, on a page of %i × %i', async (width, height) => {
  await page.setViewport({ ...PHONE_SIZE, width, height });
  await joinAs('Ann');
  room.found = Array.from({ length: 20 }, (_, place) => `Moon ${place}`);
  await page.type('[type=search]', 'kettle');
  await find('Request Moon 19');
  // Brings the form to the top edge, so the songs before it lie under the head and the search
  // field.
  await page.$eval('.missing', (form) => form.scrollIntoView());
  const top = await topOf('Song title');
  // With the form out of sight, an unchanged top would prove nothing.
  expect(top).toBeLessThan(height);
  // Goes from 20 found songs to 60, the last being "Tide 39".
  room.found = [...room.found, ...Array.from({ length: 40 }, (_, place) => `Tide ${place}`)];
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await find('Request Tide 39');
  expect(await topOf('Song title')).toBe(top);
});

test('who asks for more songs sees them, also when the head covers those before', async () => {
  await joinAs('Ann');
  const more = await find('Load more songs');
  // At the top edge the button would lie under the head; 70 px back brings it into sight while the
  // songs before it stay covered.
  await more.evaluate((button) => {
    button.scrollIntoView();
    scrollBy(0, -70);
  });
  const top = await topOf('Load more songs');
  await more.tap();
  // The list starts with 50 songs, so the 51st is the first new one.
  const next = await page.waitForSelector('.songs li:nth-child(51)');
  await nextPicture();
  // A precision of -2 allows a difference of less than 50 px: the new song stands about where the
  // button was.
  expect(await next?.evaluate((song) => song.getBoundingClientRect().top)).toBeCloseTo(top, -2);
});

test('who scrolls a little while nothing is found yet reads on from the first songs', async () => {
  await joinAs('Ann');
  await page.type('[type=search]', 'moon');
  await page.waitForSelector('.library::-p-text(Searching…)');
  await page.evaluate(() => scrollBy(0, 160));
  room.found = Array.from({ length: 60 }, (_, place) => `Moon ${place}`);
  await find('Request Moon 59');
  // Had the page held on to the form instead, it would have scrolled past the new songs, and this
  // one would lie above the upper edge.
  expect(await topOf('Request Moon 6')).toBeGreaterThan(0);
});

/** A finger that was on its way to it. */
const tapOnceSongsCome = async (name: string) =>
  (await find(name)).evaluate((element) => {
    // Measured before the songs come. The click later goes to whatever lies at that point by then.
    const { top, right } = element.getBoundingClientRect();
    const place = { clientX: right - 30, clientY: top + 20, bubbles: true, view: window };
    const tap = () => {
      const song = document.elementFromPoint(place.clientX, place.clientY);
      // Noted on the body, so a test can make sure that the tap did meet a "Request" button.
      document.body.dataset.tapped = song?.textContent ?? '';
      song?.dispatchEvent(new MouseEvent('click', place));
    };
    const list = document.querySelector('.songs');
    // A MutationObserver is called right after the rows are put in, before the next picture. The
    // click so comes at the worst moment, before the page has made up for the growth.
    if (list) new MutationObserver(tap).observe(list, { childList: true });
  });

test('a tap on the form that comes a moment too late asks for no song that has taken its place', async () => {
  await joinAs('Ann');
  await page.type('[type=search]', 'kettle');
  await find('Request Kettle Song by Oona Brakespeare');
  // The form comes into sight only once the search has ended and the list has shrunk.
  await expect.poll(() => topOf('Song title'), patiently).toBeLessThan(PHONE_SIZE.height);
  await tapOnceSongsCome('Song title');
  room.found = Array.from({ length: 60 }, (_, place) => `Moon ${place}`);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  // Without this, the empty list of requests below could just mean that the tap had missed.
  await page.waitForSelector('[data-tapped^="Request"]');
  await wait(300);
  expect(ownRequests()).toEqual([]);
});

test('nor does a second tap on "Load more songs"', async () => {
  await joinAs('Ann');
  const more = await find('Load more songs');
  await more.evaluate((button) => button.scrollIntoView({ block: 'center' }));
  await tapOnceSongsCome('Load more songs');
  await page.evaluate(() => {
    const ask = fetch;
    // Each question waits 700 ms, longer than the 400 ms after which useLasting shows the loading,
    // so the button is already blocked when the songs arrive.
    window.fetch = async (...question) => {
      await new Promise((resolve) => setTimeout(resolve, 700));
      return ask(...question);
    };
  });
  await more.tap();
  await page.waitForSelector('[data-tapped^="Request"]');
  // Longer than the 700 ms above, or a request would still be on its way when counted.
  await wait(1_500);
  expect(ownRequests()).toEqual([]);
});

test('a phone that knows less than ours of today gets its songs', async () => {
  // Runs before the scripts of each document loaded from now on, so the page finds these missing
  // from the start. Without ResizeObserver, useSteadySongs does nothing, but asking for a song
  // must still work.
  await page.evaluateOnNewDocument(() => {
    for (const [owner, name] of [
      [Array.prototype, 'at'],
      [Crypto.prototype, 'randomUUID'],
      [window, 'ResizeObserver'],
    ] as const) {
      Reflect.deleteProperty(owner, name);
    }
  });
  const address = page.url();
  // The detour makes the next step a real load. With only the part behind "#" changed, the old
  // document would stay, with everything still in it.
  await page.goto('about:blank');
  await page.goto(`${address}#invite=${'n'.repeat(43)}`);
  await joinAs('Ann');
  await press('Request Kettle Song by Oona Brakespeare');
  await hear('Request received.');
});

test.each([195, 180])('on a page only %i wide, as at twice the size, every title can be read', async (width) => {
  await page.setViewport({ ...PHONE_SIZE, width, height: 400 });
  await joinAs('Ann');
  // Up to 9 px more than the line's height is let through: at a height of 20, 29 passes and 30
  // counts as cut.
  const titles = await page.$$eval('.songs strong', (all) =>
    // Some letters are higher than their line.
    all.map(({ clientHeight, scrollHeight, textContent }) => ({ isCut: scrollHeight > clientHeight + 9, textContent })),
  );
  // An empty list would pass the next check without showing anything.
  expect(titles).toHaveLength(50);
  expect(titles.filter(({ isCut }) => isCut)).toEqual([]);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
});

test('who hears the page hears how a search goes, and which version he asks for', async () => {
  const title = 'Kettle Song';
  // A second version of the same title, so only the artist tells the two "Request" buttons apart.
  room.change({ type: 'addVersion', version: { id: 'version-other', title, artist: 'Lo', rating: 'clean' } });
  room.extras = { ...room.extras, sources: ['local'] };
  await joinAs('Ann');
  const line = await page.waitForSelector('.library ::-p-aria([role="status"])');
  if (!line) throw new Error('The line is missing.');
  const says = async (text: string) => {
    const heard = async () => {
      // By default the snapshot leaves out nodes it holds to be of no interest; here the line's
      // whole content counts.
      const node = await page.accessibility.snapshot({ root: line, interestingOnly: false });
      return JSON.stringify(node);
    };
    await expect.poll(heard).toContain(text);
  };
  const answerSearches = holdSearches();
  await page.type('[type=search]', 'nothing');
  await says('Searching…');
  answerSearches();
  await says('No songs match your search.');
  // Selects the old word, so that typing replaces it.
  await page.$eval('[type=search]', (field) => (field as HTMLInputElement).select());
  await page.keyboard.type('kettle');
  await find('Request Kettle Song by Oona Brakespeare');
  await find('Request Kettle Song by Lo');
  // With songs to show, the line has no text and takes up no height.
  expect(await line.evaluate(({ textContent, clientHeight }) => [textContent, clientHeight])).toEqual(['', 0]);
});

test('the search field stays under the head while somebody types', async () => {
  room.extras = { ...room.extras, sources: ['local'] };
  // Nothing makes the page look anew but the line that is back.
  await page.evaluate(() => Object.assign(window, { setInterval: () => 0 }));
  await joinAs('Ann');
  await press('Search host library');
  const top = await topOf('Search host library');
  // The text grows to "harbour 7 nothing", which matches no song: even an empty list must not let
  // the field slip.
  for (const text of ['harbour', ' 7', ' nothing']) {
    const answerSearches = holdSearches();
    await page.keyboard.type(text);
    await page.waitForSelector('[aria-busy=true]');
    expect(await topOf('Search host library')).toBe(top);
    answerSearches();
    await page.waitForSelector('[aria-busy=false]');
    expect(await topOf('Search host library')).toBe(top);
  }
  expect(await page.$eval('.library', (library) => library.textContent)).toContain('No songs match your search.');
  await page.setOfflineMode(true);
  await page.keyboard.type('!');
  await hear('Could not search songs.');
  // A precision of -1 allows less than 5 px.
  expect(await topOf('Search host library')).toBeCloseTo(top, -1);
  // Being online again must start the failed search anew, without the guest typing anything.
  await page.setOfflineMode(false);
  await page.waitForSelector('.library::-p-text(No songs match your search.)');
});

test('a guest whose request got no answer learns what became of it', async () => {
  await joinAs('Ann');
  // The room takes the request in, but the page doesn't hear of it.
  room.losesNextAnswer = true;
  await press('Request Kettle Song by Oona Brakespeare');
  await find('Check request outcome');
  expect(
    await (await find('Request Seventeen Umbrellas by The Unhurried Postmen')).evaluate(
      (button) => button.ariaDisabled,
    ),
  ).toBe('true');
  // The tap does reach the button, which is only aria-disabled, and has to be refused there.
  await press('Request Seventeen Umbrellas by The Unhurried Postmen');
  await press('Check request outcome');
  await find('Withdraw Kettle Song');
  await hear('Request received.');
  // Just the first request: neither the blocked press nor the check has made another.
  expect(ownRequests()).toHaveLength(1);
});

test('a song that is called like its file makes the page no wider than the phone', async () => {
  // There is no space in it where a line could break.
  const title = 'Kestrel_Avenue_Choir-Harbour_Song-(Karaoke_Version)-720p';
  room.change({ type: 'addVersion', version: { id: 'version-file', title, artist: title, rating: 'clean' } });
  await joinAs('W'.repeat(100));
  await page.type('[type=search]', '720p');
  await press(`Request ${title} by ${title}`);
  await press(`Star ${title}`);
  await find(`Withdraw ${title}`);
  // Waits for the starred list, so the long title stands there too when the width is measured.
  await page.waitForSelector('summary');
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(PHONE_SIZE.width);
});

test('stars stay in the phone, for each name its own', async () => {
  await joinAs('Ann');
  await press('Star Kettle Song');
  await find('Remove Kettle Song from starred songs');
  await page.close();
  // Put into the shared variable, so that the helpers and the cleanup use the new page. What was
  // starred has to outlast the old one.
  page = await phones.open();
  await joinAs('Bo');
  await press('Star Seventeen Umbrellas');
  // Ann has starred this song in the same browser, but for Bo it has no star.
  await find('Star Kettle Song');
  await page.close();
  page = await phones.open();
  await joinAs('Ann');
  await find('Remove Kettle Song from starred songs');
  // The count of 1 shows that Bo's star has not got into Ann's list.
  expect(await page.$eval('summary', (summary) => summary.textContent)).toBe("Ann's Starred Songs (1)");
});

test('a photo travels small, and on white where it was transparent', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'photos-'));
  const picture = (name: string, size: string, format: string) => {
    const path = join(folder, name);
    // Black at an opacity of 0: if the transparency were merely dropped, the photo would come out
    // black.
    const source = `color=black@0:size=${size},format=${format}`;
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-frames:v', '1', path]);
    return path;
  };
  try {
    await joinAs('Ann');
    const send = async (path: string) => {
      const field = (await page.$('input[type=file]')) as ElementHandle<HTMLInputElement>;
      await field.uploadFile(path);
      await press('Send to singer display');
    };
    // One bit per pixel keeps the file small, so it is the 49 million pixels that make it too
    // large.
    await send(picture('large.png', '7000x7000', 'monob'));
    await page.waitForSelector('[role=alert]::-p-text(The selected image is too large.)');
    await send(picture('transparent.png', '5000x3000', 'rgba'));
    await hear('Photo sent to the host.');
    // The page's own policy would forbid to look at it there.
    const drawn = await (await phones.browser.newPage()).evaluate(async (photo) => {
      const image = await createImageBitmap(await (await fetch(photo)).blob());
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
      context?.drawImage(image, 0, 0);
      return [image.width, image.height, ...(context?.getImageData(9, 9, 1, 1).data ?? [])];
    }, room.photos[0] ?? '');
    // The longer side shrinks from 5000 to 1280, so the other becomes 3000 × 1280 / 5000 = 768.
    // The pixel at (9, 9) must be white and opaque.
    expect(drawn).toEqual([1280, 768, 255, 255, 255, 255]);
  } finally {
    // In finally, so the pictures go away even when a check fails.
    rmSync(folder, { recursive: true });
  }
});

test('every control has a name and every text can be read', async () => {
  // Used in three states: before joining, with a star and a request, and with the warning about a
  // lost answer.
  const isFine = async () => {
    expect(await namelessControls(page)).toEqual([]);
    // A button that can be pressed again takes a moment to get its colour back.
    await expect.poll(() => page.evaluate(faintTexts)).toEqual([]);
  };
  await find('Join the show');
  await isFine();
  await joinAs('Cleo');
  await press('Star Kettle Song');
  await press('Request Kettle Song by Oona Brakespeare');
  await find('Withdraw Kettle Song');
  await isFine();
  room.losesNextAnswer = true;
  await press('Request Fog by Ida Pell');
  await find('Check request outcome');
  await isFine();
});
