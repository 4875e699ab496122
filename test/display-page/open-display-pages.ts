import { once } from 'node:events';
import { createReadStream, statSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { displayBridge } from '../../src/bridges/display-bridge.ts';
import type { DisplayEvent, DisplaySeekRequest, OutputRecovery } from '../../src/bridges/display-event.ts';
import type { DisplayState, DisplayVideo, EarlyVideo } from '../../src/bridges/display-state.ts';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import { DEFAULT_SHORTCUTS } from '../../src/domain/settings/shortcuts.ts';
import type { SilencedSound } from '../../ui/src/components/room-silence.ts';
import { browserPath, buildPage, sendFile } from '../fixtures/built-page.ts';

export interface DisplayPage {
  readonly page: Page;
  show(state: DisplayState): Promise<void>;
  loadEarly(song: EarlyVideo | null): Promise<void>;
  seek(request: DisplaySeekRequest): Promise<void>;
  /** As the host window does it. */
  silence(silenced: SilencedSound): Promise<void>;
  recoverOutput(recovery: OutputRecovery): Promise<void>;
  /** What the page has reported of its songs. */
  events(): Promise<readonly DisplayEvent[]>;
  /** Everything else that it sent: the member's name, then the values. */
  told(): Promise<readonly (readonly [member: string, ...values: readonly unknown[]])[]>;
}

/**
 * One browser and one server are shared by all pages opened from here, and `close` ends both.
 */
export interface DisplayPages {
  readonly browser: Browser;
  open(): Promise<DisplayPage>;
  close(): Promise<void>;
}

/**
 * Lives in the page, not in the test. `listeners` holds one callback for each member name, `sent`
 * every call of the other members in order.
 */
interface StandIn {
  readonly listeners: Record<string, (value: unknown) => void>;
  readonly sent: [member: string, ...values: unknown[]][];
}

declare global {
  var standIn: StandIn;
}

/**
 * Without a port, so it stays the same although the server takes any free one; a resolver rule
 * leads it there. Browsers treat names under `localhost` as secure, which access to audio devices
 * requires.
 */
const ORIGIN = 'http://app.melvane.localhost';

/**
 * The singer display's page as the application serves it, in a real browser with a stand-in for its bridge. The address
 * "qmr-media://play/a" gives the file "a.mp4" of the given folder, "qmr-media://stem/a" its "a.ogg".
 * `networkEnabled`: the test hears of requests, for which the page keeps up to 200 MB of what it has loaded.
 */
export async function openDisplayPages(songs: string, networkEnabled = true): Promise<DisplayPages> {
  const files = await buildPage('display', []);
  const server = createServer(({ url = '/', headers }, response) => {
    const name = new URL(url, ORIGIN).pathname.slice(1);
    // For "/qmr-media/stem/a" this gives the route "stem" and the song "a", hence "a.ogg". A name
    // that does not match leaves `song` undefined and is looked up among the built files.
    const [, route, song] = /^qmr-media\/(play|stem)\/(\w+)$/.exec(name) ?? [];
    if (song) return void sendSong(join(songs, song + (route === 'play' ? '.mp4' : '.ogg')), headers.range, response);
    sendFile(files, name, response);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  // Sound must play without a click, and Puppeteer's default muting is taken away. Chrome refuses
  // to start as root with its sandbox, hence the extra argument in that case.
  const browser = await puppeteer.launch({
    executablePath: browserPath(),
    args: [
      `--host-resolver-rules=MAP app.melvane.localhost:80 127.0.0.1:${port}`,
      '--autoplay-policy=no-user-gesture-required',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    ignoreDefaultArgs: ['--mute-audio'],
    defaultViewport: { width: 1920, height: 1080 },
    networkEnabled,
  });
  // Without the microphone's permission sound outputs have no usable ids.
  const session = await browser.target().createCDPSession();
  await session.send('Browser.grantPermissions', {
    origin: ORIGIN,
    permissions: ['audioCapture', 'speakerSelection'],
  });
  return {
    browser,
    async open() {
      const page = await browser.newPage();
      page.on('pageerror', (error) => console.error('The page failed:', error));
      page.on('console', (message) => console.log('The page says:', message.text()));
      // Registered before `goto`, since the page's scripts expect the bridge to be there when they
      // start. It runs anew in each document, so a reload begins with an empty log.
      await page.evaluateOnNewDocument(
        (members) => {
          globalThis.standIn = { listeners: {}, sent: [] };
          const member = ([name, kind]: readonly [string, string]) => {
            const listen = (callback: (value: unknown) => void) => {
              // A later callback for the same member replaces the earlier one.
              standIn.listeners[name] = callback;
            };
            const send = (...values: unknown[]) => void standIn.sent.push([name, ...values]);
            return [name, kind === 'listener' ? listen : send] as const;
          };
          Object.assign(globalThis, { qmrDisplay: Object.fromEntries(members.map(member)) });
        },
        Object.entries(displayBridge).map(([name, { kind }]) => [name, kind] as const),
      );
      await page.goto(`${ORIGIN}/display/index.html`);
      // Pushing before the page is ready could find no listener, and `?.` in `push` would drop the
      // value without an error.
      await page.waitForFunction(() => standIn.sent.some(([member]) => member === 'ready'));
      const push = (member: keyof typeof displayBridge) => (value: object | null) =>
        page.evaluate((name, pushed) => standIn.listeners[name]?.(pushed), member, value);
      const sent = () => page.evaluate(() => standIn.sent);
      return {
        page,
        // Resolves only after the next animation frame has begun, so that a test does not look at
        // the page before it has reacted.
        async show(state) {
          await push('subscribe')(state);
          // The page measures what it is about to draw.
          await page.evaluate(() => new Promise(requestAnimationFrame));
        },
        loadEarly: push('onEarlySong'),
        seek: push('onSeek'),
        // A channel object does not hear its own messages, but others of the same name in this
        // page do. That is why a new one is made for sending.
        silence: (silenced) =>
          page.evaluate((value) => new BroadcastChannel('room-silence').postMessage(value), silenced),
        recoverOutput: push('onOutputRecovery'),
        // The log is never emptied: each call returns everything since the page loaded, so compare
        // with an earlier result to find what is new.
        events: async () =>
          (await sent()).flatMap(([name, event]) => (name === 'event' ? [event as DisplayEvent] : [])),
        told: async () => (await sent()).filter(([name]) => name !== 'event'),
      };
    },
    // The browser goes first, as its open connections would keep the server from closing.
    async close() {
      await browser.close();
      server.close();
    },
  };
}

async function sendSong(path: string, range: string | undefined, response: ServerResponse): Promise<void> {
  const size = statSync(path, { throwIfNoEntry: false })?.size;
  if (size === undefined) return void response.writeHead(404).end();
  // Only the start of the range counts, and the answer runs to the end of the file. With 1000
  // bytes and "bytes=100-", 900 bytes follow as "bytes 100-999/1000". Without a range it starts at
  // 0.
  const start = Number(/^bytes=(\d+)-/.exec(range ?? '')?.[1] ?? 0);
  response.writeHead(206, {
    'content-type': 'video/mp4',
    'content-length': size - start,
    'content-range': `bytes ${start}-${size - 1}/${size}`,
  });
  // A player breaks off whenever it has enough.
  await pipeline(createReadStream(path, { start }), response).catch(() => {});
}

/** Like the application's own, with what a test changes. */
export function displayState(changes: Partial<DisplayState>): DisplayState {
  // The output follows that of the playback given in `changes`, so the two agree unless a test
  // sets `outputId` itself. `changes` is spread last and wins over every default.
  const { fontFamily } = DEFAULT_SETTINGS;
  return {
    playback: null,
    adjustment: null,
    queue: null,
    next: [],
    logo: null,
    shortcuts: DEFAULT_SHORTCUTS,
    outputId: changes.playback?.outputId ?? '',
    bumperVolume: 1,
    applauseVolume: 1,
    fontFamily,
    roomQrUrl: null,
    roomQrTheme: 'night',
    branding: DEFAULT_SETTINGS,
    ...changes,
  };
}

/**
 * `generation` stays "one" unless changed; a test that needs a different one must pass it.
 */
export function playing(changes: Partial<DisplayVideo>): DisplayVideo {
  return {
    generation: 'one',
    status: 'playing',
    kind: 'video',
    src: 'qmr-media://play/a',
    position: 0,
    title: 'The Night Bus Knows My Name',
    singer: 'Ottoline Marsh & Dae-ho Lim',
    volume: 1,
    outputId: '',
    ...changes,
  };
}
