/*
 * Drives the playback controls in a real browser page: keyboard order, double presses, popups,
 * dragging, waiting texts, layout and preview frames. One page is opened for the whole file, and
 * each test calls load first, so that it doesn't start from what the one before left behind. Input
 * goes through the page's keyboard and mouse, while host events are set off by functions that the
 * page offers globally. Results are polled, since the page answers some time after the input.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

/**
 * Reads again and again until the matcher holds, and fails after ten seconds.
 */
const becomes = <Value>(read: () => Promise<Value>) => expect.poll(read, { timeout: 10_000 });
const text = (label: string) => host.page.$eval(`[aria-label="${label}"]`, (element) => element.textContent);
const focused = () => host.page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
/**
 * Only the part before the first ' ·' counts, so details that follow the state don't matter to the
 * comparison.
 */
const stage = () => host.page.$eval('header [role=status]', (line) => line.textContent?.split(' ·')[0]);
const press = async (...keys: readonly ('Tab' | 'Space' | 'End' | 'Enter' | 'Home' | 'ArrowLeft')[]) => {
  // One after the other: each key must land where the previous one left the focus.
  for (const key of keys) await host.page.keyboard.press(key);
};

test('by keyboard alone: pause, go on, move the song and the volume, each from where the focus is', async () => {
  const { page, load } = host;
  await load(START);
  // Starts one stop before Play/Pause, so a single Tab reaches it.
  await page.focus('[aria-label^="Previous"]');
  await press('Tab', 'Space');
  await becomes(stage).toBe('Paused');
  expect(await focused()).toBe('Play/Pause');
  await press('Space');
  await becomes(stage).toBe('On stage');

  // From Play/Pause the four Tabs pass Stop, Skip and Applause and reach Rewind. The song stands
  // at 84 seconds, so ten less are 74, shown as 1:14. A control that dropped out of the Tab order
  // would shift all that follows.
  await press('Tab', 'Tab', 'Tab', 'Tab', 'Enter');
  await becomes(() => text('Elapsed time')).toBe('1:14');
  expect(await focused()).toBe('Rewind 10 seconds');
  await press('Tab', 'End');
  await becomes(() => text('Remaining time')).toBe('−0:00');
  await press('Home');
  await becomes(() => text('Elapsed time')).toBe('0:00');
  // The clock alone could show a place the host never took over, so the host is asked as well.
  expect(await page.evaluate(() => qmr.getTimeline().then(({ position }) => position))).toBe(0);

  await press('Tab', 'Tab', 'ArrowLeft', 'ArrowLeft');
  const volume = () => page.evaluate(() => qmr.getSettings().then(({ settings }) => settings.masterVolume));
  // Two steps of one on the slider of 0 to 100 end at 98, which Volume divides by 100 for the
  // settings.
  await becomes(volume).toBe(0.98);
  expect(await focused()).toBe('Global Volume');
});

test.each(['mouse', 'keys'])('Stop pressed twice by %s ends the song, and the music only after a while', async (by) => {
  const { page, load } = host;
  await load(START);
  await page.evaluate(() => {
    // Collects what the page announces on the channel, so that the test can tell the silenced song
    // from silenced music.
    const silenced: unknown[] = [];
    new BroadcastChannel('room-silence').onmessage = ({ data }) => silenced.push(data);
    // On a busy computer the second press would come too late: the page reads when each was.
    const clock = { now: 0 };
    // Listening in the capture phase on the window comes before the button's own handling, which
    // then reads the set time. Both clicks of a pair bear the same time, however slowly they
    // arrive.
    addEventListener('click', (event) => Object.defineProperty(event, 'timeStamp', { value: clock.now }), true);
    // Made global because the later evaluate calls are strings that find the list and the clock by
    // name.
    Object.assign(globalThis, { silenced, clock });
  });
  const silenced = () => page.evaluate('silenced');
  await page.focus('[aria-label=Stop]');
  const pressTwice = () =>
    by === 'keys' ? press('Enter', 'Enter') : page.click('[aria-label=Stop]', { count: 2, delay: 20 });
  await pressTwice();
  await becomes(stage).not.toBe('On stage');
  // Leaves time for a wrong second message to arrive; without the wait the check could pass too
  // early.
  await wait(500);
  await becomes(silenced).toEqual(['song']);
  // Moves the page's clock on by 500, so the next pair counts as a new press and not as the rest
  // of the first.
  await page.evaluate('clock.now += 500');
  await pressTwice();
  await becomes(silenced).toContain('everything');
});

test('a double-click on Play/Pause counts once, whether the song pauses or goes on', async () => {
  const { page, load } = host;
  await load(START);
  // The first double-click has to pause and the second to resume. If both halves counted, each
  // pair would cancel itself out.
  for (const expected of ['Paused', 'On stage']) {
    await page.click('[aria-label="Play/Pause"]', { count: 2, delay: 20 });
    await becomes(stage).toBe(expected);
    // The state is read once more after half a second, since a late second toggle would show only
    // then.
    await wait(500);
    expect(await stage()).toBe(expected);
  }
});

test('the popup for key and tempo takes the focus, and gives it back', async () => {
  const { page, load } = host;
  await load(START);
  await page.focus('[aria-label^="Key and Tempo"]');
  await press('Enter');
  await becomes(focused).toBe('Close Key and Tempo');
  // The focus is on the close button by now, so the same key closes the popup.
  await press('Enter');
  await becomes(focused).toMatch(/^Key and Tempo, /);
});

test.each([
  ['Key & Tempo', 'keys', '[aria-label=Tempo] input'],
  ['Key & Tempo', 'mouse', '[aria-label=Tempo] input'],
  ['Vocal Mix', 'keys', '[aria-label="Lead Vocals Volume"]'],
])('who works in "%s", opened by %s, finds the keyboard on its button when the song ends', async (name, by, field) => {
  const { page, load } = host;
  await load(START);
  // The Vocal Mix button has no popup to open until a status for the playing song has arrived.
  await page.evaluate('pushVocalMix()');
  const button = await page.waitForSelector(`button[popovertarget]::-p-text(${name})`);
  await (by === 'keys' ? button?.press('Enter') : button?.click());
  // Pressing a key in a field puts the focus inside the popup, which is the case under test: it is
  // about to close around the focused element.
  await (await page.waitForSelector(`:popover-open ${field}`))?.press('End');
  await page.evaluate(async () => {
    const { playback } = await qmr.getState();
    // Skipping ends this generation, and with it what the popup is about.
    await qmr.command({ type: 'skip', generationId: playback?.generationId ?? '', confirmed: true });
  });
  await page.waitForFunction(() => !document.querySelector('[role=dialog]:popover-open'));
  expect(await button?.evaluate((element) => element === document.activeElement)).toBe(true);
});

test('the song moves when the slider is let go, not before', async () => {
  const { page, load } = host;
  await load(START);
  const slider = await (await page.$('[aria-label="Playback position"]'))?.boundingBox();
  // The 12 pixels lead from the slider's upper edge into it, so that the mouse hits it.
  const [left, width, y] = [slider?.x ?? 0, slider?.width ?? 0, (slider?.y ?? 0) + 12];
  const position = () => page.evaluate(() => qmr.getTimeline().then((timeline) => timeline.position));
  // Half of the slider is 126 seconds, so a third is 84, where the song already stands: the press
  // itself moves nothing.
  await page.mouse.move(left + width / 3, y);
  await page.mouse.down();
  await page.mouse.move(left + width / 2, y, { steps: 3 });
  // While the button is down, the clock follows the slider but the host still reports 84. Only
  // letting go sends the 126 seconds.
  expect(await text('Elapsed time')).toBe('2:06');
  expect(await position()).toBe(84);
  await page.mouse.up();
  await becomes(position).toBeCloseTo(126, 0);
});

test('between songs it says why Play has to wait', async () => {
  const { page, load } = host;
  await load({ ...START, settings: { pauseIntervalSeconds: 30 } });
  await page.evaluate("chooseFromMenu('skip')");
  // The skip has to be confirmed in a dialog before the pause begins.
  await page.locator('dialog button[type=submit]').click();
  await page.waitForSelector('::-p-text(Play possible in)');
  // The same countdown changes its words: once the show advances by itself, it announces the next
  // song rather than when Play is possible.
  await page.evaluate('pushAdvance(true)');
  await page.waitForSelector('::-p-text(Next song in)');
  expect(await page.$eval('[aria-label="Play/Pause"]', (button) => button.ariaDisabled)).toBe('true');
  // The caption and the title are separate elements, and textContent joins them without a space.
  expect(await text('Playback controls')).toContain('Player readyNo song selected');

  // The first that waits is now one that isn't here yet.
  await page.evaluate(() => qmr.command({ type: 'removeRequest', requestId: 'request-1' }));
  await becomes(() => text('Playback controls')).toContain('Next · Waiting for download…Seventeen Umbrellas');
  // Content wider than its box would be cut off, so equal or smaller means the whole title can be
  // read.
  const isWhole = () =>
    page.$eval('[title="Seventeen Umbrellas"]', ({ scrollWidth, clientWidth }) => scrollWidth <= clientWidth);
  expect(await isWhole()).toBe(true);
  await page.setViewport({ width: 850, height: 700 });
  expect(await isWhole()).toBe(true);
});

test.each([1366, 1000, 850])('in a window of %i points the host reads whole why nobody can sing', async (width) => {
  const { page, load } = host;
  await load({ ...START, width, height: 700 });
  const footer = () => page.$eval('[aria-label="Playback controls"]', ({ clientHeight }) => clientHeight);
  // Measured before the message appears, to be compared at the end: the text must fit without
  // making the controls taller.
  const before = await footer();
  const failure = 'The saved recording has changed. Choose Prepare Song / Retry in Song Library, and press Play.';
  await page.evaluate(async (failure) => {
    const progress = { phase: 'failed', received: 0, total: null, failure, isStuck: true };
    // Kept globally because the push below is a string that runs in a later call and finds it by
    // name.
    Object.assign(globalThis, { coming: { 'version-3': progress } });
    const { playback, requests } = await qmr.getState();
    await qmr.command({ type: 'skip', generationId: playback?.generationId ?? '', confirmed: true });
    for (const { id, versionId, status } of requests) {
      // All waiting requests but the failed one are removed. A single other singer left would be
      // somebody who can sing, and the message would not be due.
      if (status !== 'playing' && versionId !== 'version-3')
        await qmr.command({ type: 'removeRequest', requestId: id });
    }
  }, failure);
  await page.evaluate('pushComingSongs(coming)');
  const line = await page.waitForSelector(`[role=status]::-p-text(${failure})`);
  // Text that needs more lines than its box has would make scrollHeight the larger one.
  expect(await line?.evaluate((element) => element.scrollHeight <= element.clientHeight)).toBe(true);
  expect(await footer()).toBe(before);
});

test('the longest title ends before the buttons beside it', async () => {
  const { page, load } = host;
  await load(START);
  // If an element isn't found, both values fall back to 0 and the check for more than 0 fails, so
  // a changed page can't pass unnoticed.
  const [title = 0, button = 0] = await page.evaluate(() => {
    const footer = document.querySelector('[aria-label="Track position"]')?.parentElement;
    const mix = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Vocal Mix');
    const title = footer?.querySelector('strong');
    if (!title || !mix) return [];
    // Written straight into the page, as only the layout matters here, not where a title comes
    // from.
    title.textContent = 'The Night Bus Knows My Name '.repeat(9);
    return [title.getBoundingClientRect().right, mix.getBoundingClientRect().left];
  });
  expect(title).toBeGreaterThan(0);
  expect(title).toBeLessThan(button);
});

test('pictures that come faster than the preview draws them are left out, but for the newest', async () => {
  const { page, load } = host;
  await load(START);
  await page.evaluate(async () => {
    const { decode } = ImageDecoder.prototype;
    Object.assign(globalThis, { decoded: 0 });
    // Counts each decoding and then runs the browser's own one, so the preview still works as
    // usual.
    ImageDecoder.prototype.decode = function (options) {
      Reflect.set(globalThis, 'decoded', Reflect.get(globalThis, 'decoded') + 1);
      return decode.call(this, options);
    };
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
    canvas.getContext('2d');
    const frame = { image: canvas.toDataURL('image/jpeg'), width: 640, height: 360 };
    const pushFrames = (count: number) => {
      // The loop never waits, so all frames arrive before the page can finish drawing the first.
      for (let sent = 0; sent < count; sent += 1) Reflect.get(globalThis, 'pushSingerPreview')(frame);
    };
    Object.assign(globalThis, { pushFrames });
  });
  const decoded = () => page.evaluate('decoded');
  await page.evaluate('pushFrames(1)');
  await becomes(decoded).toBe(1);
  await page.waitForSelector('[aria-label="Live singer display preview"]', { visible: true });
  // Of these nine only two are decoded, the one begun at once and the newest that waits behind it;
  // with the single frame before, that makes 3.
  await page.evaluate('pushFrames(9)');
  await becomes(decoded).toBe(3);
});
