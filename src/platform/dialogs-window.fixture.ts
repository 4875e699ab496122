/*
 * Builds a small stand of its own for the drawing of menus and dialogs: a headless browser, one
 * page for each `open`, and a `SystemLayer` that talks to it. A wire runs at each end. The page
 * sends its texts through the binding `toMain`, and this side answers by evaluating `receive` in
 * the world named "system", where the drawing lives. Scripts and binding are registered first and
 * the page is loaded last, because they take effect in documents that come afterwards.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { browserPlaces } from '../shared/browser-places.ts';
import { guardPage } from './page-guard.ts';
import type { AppWindow } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';
import { createWire, type Wire } from './wire.ts';

/** One page with the platform's drawing in it, for tests of menus and dialogs without the rest of the runtime. */
export interface TestWindow {
  readonly page: Page;
  readonly window: AppWindow;
  readonly layer: SystemLayer;
}

export interface TestBrowser {
  open(
    html: string,
    size: { readonly width: number; readonly height: number; readonly zoom: number },
  ): Promise<TestWindow>;
  close(): Promise<void>;
}

/**
 * Read from the build's output at each `open`, so the pages must have been built before, and anew
 * after a change to the drawing.
 */
const drawing = join(import.meta.dirname, '../../build/pages/system.js');

/**
 * The page's end of the wire. `createWire` is inserted as its own source text, so it may use
 * nothing from outside its body: an import or a constant of its module would be undefined in the
 * page.
 */
const connect = `
  const handlers = new Map();
  const call = (kind, [value]) => handlers.get(kind)(value);
  const wire = (${createWire})({ transmit: (text) => toMain(text), answer: call, hear: call });
  globalThis.receive = wire.receive;
  globalThis.systemLayer = {
    ask: (kind, value) => wire.ask(kind, [value]),
    tell: (kind, value) => wire.tell(kind, [value]),
    handle: (kind, handler) => void handlers.set(kind, handler),
  };`;

export async function startTestBrowser(): Promise<TestBrowser> {
  const profile = mkdtempSync(join(tmpdir(), 'dialogs-'));
  const browser: Browser = await puppeteer.launch({
    executablePath: browserPlaces(process.platform, process.env).find((place) => existsSync(place)) ?? '',
    userDataDir: profile,
    pipe: true,
    ignoreDefaultArgs: ['--hide-scrollbars'],
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });

  const open: TestBrowser['open'] = async (html, { width, height, zoom }) => {
    const page = await browser.newPage();
    // The size is given in device pixels, the viewport in CSS pixels: a width of 1200 at a zoom of
    // 1.5 makes 800, drawn at a scale of 1.5.
    await page.setViewport({
      width: Math.round(width / zoom),
      height: Math.round(height / zoom),
      deviceScaleFactor: zoom,
    });
    const session = await page.createCDPSession();
    const handlers = new Map<string, Parameters<SystemLayer['handle']>[1]>();
    // Only `id` and `alive` exist; whatever else a handler reads from this window is undefined.
    const window = { id: 1, alive: true } as AppWindow;
    const call = (kind: string, [value]: readonly unknown[]) => handlers.get(kind)?.(window, value);
    // The id of the "system" world in the latest document. Each load creates a new world, so the
    // listener below replaces it, and nothing can be transmitted before the first one.
    let world = 0;
    const transmit = (text: string) =>
      void session.send('Runtime.evaluate', { contextId: world, expression: `receive(${JSON.stringify(text)})` });
    const wire: Wire = createWire({ transmit, answer: call, hear: call });

    await session.send('Runtime.enable');
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name === 'system') world = context.id;
    });
    session.on('Runtime.bindingCalled', ({ payload }) => wire.receive(payload));
    session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => console.error(exceptionDetails));
    // Only the "system" world gets the binding; the scripts of the tested page don't see it.
    await session.send('Runtime.addBinding', { name: 'toMain', executionContextName: 'system' });
    await session.send('Page.enable');
    // Without a world's name this runs among the page's own scripts, and before them.
    await session.send('Page.addScriptToEvaluateOnNewDocument', { source: `(${guardPage})()` });
    // `connect` comes first, so `systemLayer` exists by the time the drawing runs.
    const source = `${connect}\n${readFileSync(drawing, 'utf8')}`;
    await session.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: 'system' });
    const layer: SystemLayer = {
      // The window is ignored, as this layer serves just the one page.
      ask: (_, kind, question) => wire.ask(kind, [question]),
      tell: (_, kind, value) => wire.tell(kind, [value]),
      handle: (kind, handler) => void handlers.set(kind, handler),
    };
    await page.goto(`data:text/html;charset=utf-8,${encodeURIComponent(html)}`);
    await page.bringToFront();
    return { page, window, layer };
  };

  return {
    open,
    async close() {
      await browser.close();
      // The browser's files may be released a little late, hence the retries.
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
