/*
 * Drives windows of a real browser on a test desktop with two monitors and checks what the
 * platform tells about them against what the page itself sees. One desktop, one host window and
 * one folder with a generated video are set up before the first test and shared by all that
 * follow. The tests run in order and lean on that: the host stays open until the last test closes
 * every window, so subscriptions to it are ended within the test that made them. Where an event is
 * awaited, its listener is set before the act that causes it, or the event could be missed.
 */
import { execFileSync } from 'node:child_process';
import { createReadStream, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestDesktop, type TestDesktop } from './desktop.fixture.ts';
import type { AppWindow, MediaRequest, MediaResponse } from './platform.ts';
import type { Signal } from './signal.ts';

const folder = mkdtempSync(join(tmpdir(), 'windows-'));
const song = join(folder, 'song.mp4');
/**
 * Filled by serveSong in the order of arrival, so that a test can look afterwards at what the
 * platform handed to the media handler.
 */
const requests: MediaRequest[] = [];
let runtime: TestDesktop;
let host: AppWindow;

/** Half a minute: white, then from the middle on black. */
function makeSong(): void {
  // Two stretches of 15 seconds make the 30: a position below 15 shows white, one above it black.
  // The brightness of a picture therefore tells which part of the song is playing.
  const picture = 'color=white:s=320x180:r=30:d=15[a];color=black:s=320x180:r=30:d=15[b];[a][b]concat';
  // A key frame every 30 frames, which is one a second, keeps jumps short. The tone has no end of
  // its own, so -t 30 cuts it, and faststart puts the index in front so that playing can begin
  // before the whole file is read.
  const options = '-pix_fmt yuv420p -c:v libx264 -preset ultrafast -g 30 -c:a aac -t 30 -movflags +faststart';
  const input = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=440'];
  // The path is passed apart from the options, which are split at spaces: a temporary folder with
  // a space in its name would otherwise fall to pieces.
  execFileSync('ffmpeg', ['-loglevel', 'error', ...input, ...options.split(' '), song]);
}

async function serveSong(request: MediaRequest): Promise<MediaResponse> {
  requests.push(request);
  const { size } = statSync(song);
  // "bytes=100-" gives first "100" and an empty last, so the answer runs from byte 100 to the end
  // of the file with status 206. Without a range, or with a form that the pattern doesn't match
  // such as "bytes=-500", nothing is captured and the whole file goes out with status 200.
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  const start = Number(first ?? 0);
  // Both ends are inclusive, here, in content-range and in createReadStream alike. Hence the last
  // byte is size - 1, and "bytes=0-99" has a length of 99 - 0 + 1 = 100.
  const end = last ? Number(last) : size - 1;
  return {
    status: first ? 206 : 200,
    headers: {
      'content-type': 'video/mp4',
      'accept-ranges': 'bytes',
      'content-length': String(end - start + 1),
      ...(first ? { 'content-range': `bytes ${start}-${end}/${size}` } : {}),
    },
    body: createReadStream(song, { start, end }),
  };
}

/**
 * Resolves with the first value that the signal gives from now on, then unsubscribes. The signal
 * must not call back from within subscribe, because stop has no value until that returns.
 */
const next = <T>(signal: Signal<T>) =>
  new Promise<T>((resolve) => {
    const stop = signal.subscribe((value) => {
      stop();
      resolve(value);
    });
  });

beforeAll(async () => {
  makeSong();
  runtime = await startTestDesktop('1920x1080,1280x720', {
    'host.html': `<meta http-equiv="Content-Security-Policy" content="connect-src 'self'; script-src 'none'"><title>Host</title>`,
    'display.html':
      '<title>Display</title><body style="margin:0"><video style="width:100vw" src="/qmr-media/play/a%20b"></video>',
    // As Escape does at the worst moment.
    'stopped.html': `<title>Stopped</title><script>if (!sessionStorage.tried) { sessionStorage.tried = 1; stop(); }</script>`,
    'links.html': `<title>Links</title><a id="away" href="/host.html">Away</a><a id="new" target="_blank" href="https://example.com/">New</a>`,
  });
  runtime.desktop.serveMedia('play', serveSong);
  host = await runtime.open({ page: 'host.html' });
});
afterAll(async () => {
  // The setup may have failed before there was a runtime, and the folder has to go all the same.
  // The desktop closes first, since it may still be reading the song.
  await runtime?.close();
  rmSync(folder, { recursive: true });
});

test('a display that refuses to close hides, plays on and is pictured', async () => {
  const [, second] = runtime.desktop.monitors.all();
  const display = await runtime.open({ page: 'display.html', position: { x: 1920, y: 0 }, width: 1280, height: 720 });
  expect(display.bounds()).toEqual(second?.bounds);
  // The refusal has to be given before the subscriber returns, because the window takes the answer
  // at once. Hiding takes longer and isn't waited for.
  const stop = display.closeRequested.subscribe((request) => {
    request.refuse();
    void display.hide();
  });

  const page = await runtime.pageAt('/display.html');
  await page.evaluate(() => document.querySelector('video')?.play());
  const hidden = next(display.shownChanged);
  // What the close button of the window does.
  await page.close({ runBeforeUnload: true });
  expect(await hidden).toBe(false);
  expect([display.alive, display.visible, runtime.desktop.windows().length]).toEqual([true, false, 2]);

  const position = () => page.evaluate(() => document.querySelector('video')?.currentTime ?? 0);
  const before = await position();
  // A hidden page that was paused would stay at the same time; half a second of progress shows
  // that the video plays on.
  await vi.waitFor(async () => expect(await position()).toBeGreaterThan(before + 0.5), 10_000);
  const watch = display.watch({ width: 640, height: 640, quality: 80 });
  const seen = async () => describePicture(await watch.picture());
  // The page is 1280x720. Fitted into 640x640 it is halved to 640x360 and keeps its shape.
  expect(await seen()).toBe('640x360 light');
  await page.evaluate(
    () =>
      new Promise((resolve) => {
        const video = document.querySelector('video') as HTMLVideoElement;
        // The first callback may still bring a frame from before the jump, so a second one is
        // waited for. Second 20 lies in the black half.
        video.requestVideoFrameCallback(() => video.requestVideoFrameCallback(resolve));
        video.currentTime = 20;
      }),
  );
  await expect.poll(seen).toBe('640x360 dark');
  watch.end();
  // The path reaches the handler as the page wrote it, with the %20 not decoded.
  expect(requests[0]).toMatchObject({ path: 'a%20b' });
  expect(JSON.stringify(requests.map(({ headers }) => headers))).not.toContain('cookie');

  // With the subscriber still there, close() would be refused again and return with the window
  // alive.
  stop();
  await display.close();
  expect([display.alive, runtime.desktop.windows()]).toEqual([false, [host]]);
});

test('a browser that is quit asks the window first that was opened first, and no other once it refuses', async () => {
  const later = await runtime.open({ page: 'links.html' });
  const asked: AppWindow[] = [];
  // Subscribed in the reverse order of opening, so that the order of asking can't come from the
  // order of subscribing.
  const stops = [later, host].map((window) =>
    window.closeRequested.subscribe((request) => {
      asked.push(window);
      request.refuse();
    }),
  );
  const session = await (await runtime.pageAt('/host.html')).browser().target().createCDPSession();
  // On macOS "Quit" in the menu bar does the same.
  await session.send('Target.createTarget', { url: 'chrome://quit' });
  await expect.poll(() => asked.length).toBeGreaterThan(0);
  // The poll ends with the first question. The pause leaves time for a second one, which would
  // show up in the list.
  await wait(300);
  expect(asked).toEqual([host]);
  expect(runtime.desktop.windows()).toEqual([host, later]);
  for (const stop of stops) stop();
  // destroy() doesn't ask closeRequested, as close() would.
  await later.destroy();
});

test('of a page that moved the last change is pictured, too', async () => {
  const window = await runtime.open({ page: 'links.html', width: 640, height: 360 });
  const page = await runtime.pageAt('/links.html');
  const watch = window.watch({ width: 640, height: 640, quality: 80 });
  await watch.picture();
  // Forty frames alternate between two light greys, then black comes last and nothing moves after
  // it. If pictures were sent merely while the page keeps changing, the black one could be missed.
  const moved = page.evaluate(async () => {
    for (let step = 0; step < 40; step += 1) {
      document.body.style.background = step % 2 ? '#fff' : '#eee';
      await new Promise(requestAnimationFrame);
    }
    document.body.style.background = '#000';
  });
  await Promise.all([moved, watch.picture()]);
  await expect.poll(async () => describePicture(await watch.picture())).toMatch('dark');
  watch.end();
  await window.destroy();
});

/**
 * Gives size and brightness in words, such as "640x360 dark". The picture goes to both programs
 * through standard input, and the options are split at spaces, so none of them may contain one.
 */
function describePicture(picture: Uint8Array): string {
  const run = (program: string, options: string) =>
    execFileSync(program, ['-loglevel', 'error', '-i', '-', ...options.split(' ')], { input: picture });
  const size = run('ffprobe', '-show_entries stream=width,height -of csv=p=0:s=x').toString().trim();
  // Scaled to a single grey pixel, the picture comes out as one byte: its average brightness from
  // 0 to 255. Without output the value is 0, which counts as dark.
  const [light = 0] = run('ffmpeg', '-vf scale=1:1 -f rawvideo -pix_fmt gray -');
  return `${size} ${light > 127 ? 'light' : 'dark'}`;
}

test('media that the page gives up is no longer read', async () => {
  // Nothing is written to this stream and nobody ends it, so the fetch can't finish by itself.
  const body = new PassThrough();
  const asked = Promise.withResolvers<MediaRequest>();
  runtime.desktop.serveMedia('endless', async (request) => {
    asked.resolve(request);
    return { status: 200, headers: {}, body };
  });
  const page = await runtime.pageAt('/host.html');
  // Not awaited yet: it settles after the abort below. The controller is put on the page's window
  // so that a later evaluate can reach it.
  const given = page.evaluate(async () => {
    const given = new AbortController();
    Object.assign(window, { given });
    return fetch('/qmr-media/endless/1', { signal: given.signal }).then(
      (response) => response.text(),
      (error: Error) => error.name,
    );
  });
  const { signal } = await asked.promise;
  const closed = new Promise((resolve) => body.once('close', resolve));
  await page.evaluate(() => Reflect.get(window, 'given').abort());
  expect(await given).toBe('AbortError');
  await closed;
  expect([signal.aborted, body.destroyed]).toEqual([true, true]);
});

test('nobody leaves a page or opens a window; a link that wants one is told', async () => {
  const window = await runtime.open({ page: 'links.html' });
  const page = await runtime.pageAt('/links.html');
  const followed = next(window.linkFollowed);
  await page.click('#new');
  expect(await followed).toBe('https://example.com/');

  const left = vi.fn();
  // Listens from after the first load on, so what is counted are the attempts below.
  page.on('framenavigated', left);
  await page.click('#away');
  await page.evaluate(() => {
    globalThis.open('/host.html');
    location.reload();
    location.href = '/host.html';
  });
  for (const keys of [['F5'], ['Control', 'r'], ['Alt', 'ArrowLeft'], ['Control', 'n'], ['Control', 'w']] as const) {
    for (const key of keys) await page.keyboard.down(key);
    for (const key of keys.toReversed()) await page.keyboard.up(key);
  }
  // A change of the hash stays within the document and is allowed. It is the one navigation that
  // the listener may have counted; the link, reload, new address and keys before it must have
  // added none.
  await page.evaluate(() => {
    location.hash = 'part';
  });
  expect(await page.evaluate(() => location.pathname + location.hash)).toBe('/links.html#part');
  expect(left).toHaveBeenCalledOnce();
  expect(runtime.desktop.windows()).toEqual([host, window]);
  await window.destroy();
});

test('a window is sent to another heading of its page, also to the one where it was', async () => {
  const window = await runtime.open({ page: 'links.html' });
  const page = await runtime.pageAt('/links.html');
  const place = () => page.evaluate(() => [location.hash, document.title]);
  // The same heading comes twice because the address doesn't change the second time, and a browser
  // could then stay in the document. The title tells: "Read" turns back into "Links" only when the
  // page is loaded anew.
  for (const heading of ['guide/first', 'guide/first', 'guide/second']) {
    await page.evaluate(() => {
      document.title = 'Read';
    });
    await window.loadAt(heading);
    expect(await place()).toEqual([`#${heading}`, 'Links']);
    const followed = next(window.linkFollowed);
    await page.click('#new');
    expect(await followed).toBe('https://example.com/');
  }
  // loadAt() keeps its heading in the window, so a plain load() returns to the last one.
  await window.load();
  expect(await place()).toEqual(['#guide/second', 'Links']);
  await window.destroy();
});

test('the page gets the keys that the browser would take as if untouched, and never a claimed one', async () => {
  const page = await runtime.pageAt('/host.html');
  await page.evaluate(() => {
    const keys: string[] = [];
    Object.assign(window, { keys });
    addEventListener('keydown', (event) => {
      const before = event.defaultPrevented;
      event.preventDefault();
      // Notes whether the event was already prevented when it arrived and whether the page could
      // prevent it itself. "F5 false true" is a key that came untouched and obeyed the page.
      keys.push(`${event.code} ${before} ${event.defaultPrevented}`);
    });
  });
  const claimed: string[] = [];
  const stop = host.keyPressed.subscribe(({ type, code }) => claimed.push(`${type} ${code}`));
  host.setClaimedKeys(['Escape']);
  // Claiming is told to the page without waiting for an answer. So Escape is pressed until one
  // press is reported, and the list is emptied afterwards, since earlier presses may have reached
  // the page.
  const claim = async () => {
    await page.keyboard.press('Escape');
    return claimed.length;
  };
  await expect.poll(claim).toBeGreaterThan(0);
  await page.evaluate(() => Reflect.get(window, 'keys').splice(0));
  await page.keyboard.press('Escape');
  await page.keyboard.press('F5');
  expect(await page.evaluate(() => Reflect.get(window, 'keys'))).toEqual(['F5 false true']);
  await expect.poll(() => claimed.slice(-2)).toEqual(['down Escape', 'up Escape']);
  stop();
  host.setClaimedKeys([]);
});

test('fullscreen, moving and zoom are told and take effect', async () => {
  const events: string[] = [];
  const stops = [
    host.enteredFullscreen.subscribe(() => events.push('entered')),
    host.leftFullscreen.subscribe(() => events.push('left')),
    host.shownChanged.subscribe((shown) => events.push(shown ? 'shown' : 'hidden')),
  ];
  const filled = next(host.moved);
  await host.setFullscreen(true);
  await filled;
  expect([host.fullscreen, host.bounds()]).toEqual([true, { x: 0, y: 0, width: 1920, height: 1080 }]);
  await host.hide();
  await host.setFullscreen(true);
  await host.setFullscreen(false);
  // Hiding a fullscreen window would add another "left"; here it left fullscreen at the hiding, so
  // that comes before "hidden". On the way back "entered" comes before "shown".
  expect(events).toEqual(['entered', 'left', 'hidden', 'entered', 'shown', 'left']);

  const moved = next(host.moved);
  await host.setBounds({ x: 100, y: 50, width: 1000, height: 700 });
  await moved;
  expect(host.bounds()).toEqual({ x: 100, y: 50, width: 1000, height: 700 });

  await host.setZoom(1.25);
  const page = await runtime.pageAt('/host.html');
  // 1000 pixels at a zoom of 1.25 are 1000 / 1.25 = 800 for the page, and media queries have to
  // agree with innerWidth.
  await page.waitForFunction(() => innerWidth === 800 && matchMedia('(max-width: 800px)').matches);
  await host.setZoom(1);
  await page.waitForFunction(() => innerWidth === 1000);
  for (const stop of stops) stop();
});

test('monitors come and go, and so does the dark', async () => {
  const { monitors, colourScheme } = runtime.desktop;
  const session = await (await runtime.pageAt('/host.html')).createCDPSession();
  const added = next(monitors.added);
  // The two monitors are 1920 and 1280 wide, so 3200 puts the third right beside them.
  const { screenInfo } = await session.send('Emulation.addScreen', { left: 3200, top: 0, width: 1024, height: 768 });
  const monitor = await added;
  expect(monitor).toMatchObject({ bounds: { x: 3200, y: 0, width: 1024, height: 768 }, primary: false });
  expect(monitors.all()).toHaveLength(3);
  const removed = next(monitors.removed);
  await session.send('Emulation.removeScreen', { screenId: screenInfo.id });
  expect(await removed).toEqual(monitor);

  const changed = next(colourScheme.changed);
  await session.send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value: 'dark' }] });
  expect([await changed, colourScheme.prefersDark]).toEqual([true, true]);
});

test('a page whose process died, and a browser that died, come back', async () => {
  const display = await runtime.open({ page: 'display.html', shown: 'hidden', position: { x: 1920, y: 0 } });
  const hostLost = vi.fn();
  const stop = host.pageLost.subscribe(hostLost);
  const crash = async () => {
    const lost = next(display.pageLost);
    const session = await (await runtime.pageAt('/display.html')).createCDPSession();
    // A page that crashes can't answer this call, so it isn't awaited and its failure is dropped.
    // The event is what the test waits for.
    session.send('Page.crash').catch(() => {});
    expect(await lost).toBe('page');
    // After the loss of a page alone the window keeps its browser window and loads into it. After
    // the death of the browser there is none, and load() opens a new one first.
    await display.load();
  };
  await crash();
  expect(hostLost).not.toHaveBeenCalled();

  // The new page fills the window as it is now, not as it was when it was hidden.
  await display.show(false);
  await display.setBounds({ x: 1920, y: 0, width: 700, height: 500 });
  const size = async () => (await runtime.pageAt('/display.html')).evaluate(() => [innerWidth, innerHeight]);
  await display.setZoom(1.25);
  // 700 x 500 at a zoom of 1.25 leaves 560 x 400 for the page. The same is expected after the next
  // crash, as the zoom must outlast the page.
  await expect.poll(size).toEqual([560, 400]);
  await expect.poll(display.contentSize).toEqual({ width: 560, height: 400 });
  await crash();
  await expect.poll(size).toEqual([560, 400]);
  await display.setZoom(1);
  await display.hide();

  const bothLost = Promise.all([next(display.pageLost), next(host.pageLost)]);
  await runtime.killBrowser();
  expect(await bothLost).toEqual(['browser', 'browser']);
  await Promise.all([host.load(), display.load()]);
  expect(await (await runtime.pageAt('/host.html')).title()).toBe('Host');
  // Place and state are kept by the window, not by the browser: the host is in sight again, the
  // display still hidden and on the second monitor.
  expect([host.visible, display.visible, display.bounds().x]).toEqual([true, false, 1920]);
  stop();
});

test('a page whose loading was stopped is loaded again', async () => {
  const window = await runtime.open({ page: 'stopped.html' });
  const page = await runtime.pageAt('/stopped.html');
  // The script stops the first load only, because its mark in sessionStorage outlasts loading
  // again in the same window. Mark and title together show that a second load followed and
  // finished.
  expect(await page.evaluate(() => [sessionStorage.tried, document.title])).toEqual(['1', 'Stopped']);
  await window.destroy();
});

test('a window comes up although the one that had the focus closes in the same moment', async () => {
  const display = await runtime.open({ page: 'links.html', shown: 'hidden' });
  const splash = await runtime.open({ page: 'host.html' });
  // show(false) gives the keyboard back to the window that has it. Unless the splash is known to
  // have it by now, its closing wouldn't matter to the display.
  await vi.waitFor(() => expect(splash.focused).toBe(true), 20_000);
  await Promise.all([display.show(false), splash.destroy()]);
  expect(display.visible).toBe(true);
  await display.destroy();
});

test('all sound of a page can be ended', async () => {
  const page = await runtime.pageAt('/host.html');
  await page.evaluate(async () => {
    const context = new AudioContext();
    const element = new Audio();
    Object.assign(window, { context, element });
    // The context has to run first; one that was suspended from the start would pass the check
    // below without silence() doing anything.
    await context.resume();
  });
  await host.silence();
  await page.waitForFunction(() => Reflect.get(window, 'context').state === 'suspended');
  expect(await page.evaluate(() => Reflect.get(window, 'element').muted)).toBe(true);
});

test('without a window the runtime goes on; the next one may open while the last one closes', async () => {
  // This closes the shared host too, so no test that needs it can come after.
  expect(await runtime.desktop.closeWindows()).toBe(true);
  expect(runtime.desktop.windows()).toEqual([]);
  const last = await runtime.open({ page: 'host.html' });
  const [next] = await Promise.all([runtime.open({ page: 'host.html' }), last.destroy()]);
  expect(runtime.desktop.windows().map(({ id }) => id)).toEqual([next.id]);
  // The expectation is attached before the windows are closed, so that the rejection finds a
  // handler. Closing marks the window as no longer alive while its browser window is still
  // opening; open() sees that at its end, closes what it got and throws.
  const opening = expect(runtime.open({ page: 'host.html' })).rejects.toThrow(
    'The window was closed while it was opening.',
  );
  await runtime.desktop.closeWindows();
  await opening;
});
