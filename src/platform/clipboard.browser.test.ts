/*
 * Runs the clipboard against a real browser with a throwaway profile and a page served from this
 * computer. The setup leaves that page behind another window, so the text steps go through the
 * focus emulation of `createClipboard`. The test reads text back through the same clipboard, but
 * checks the picture with the page's own clipboard access.
 */
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { browserPlaces } from '../shared/browser-places.ts';
import { createClipboard } from './clipboard.ts';

const profile = mkdtempSync(join(tmpdir(), 'clipboard-'));
let server: Server;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  // Under this policy the page may not fetch a data: address, so a `writePng` that decoded its
  // picture that way would fail here.
  const answer = '<meta http-equiv="Content-Security-Policy" content="default-src \'self\'"><title>Ours</title>';
  server = createServer((_, response) => response.setHeader('content-type', 'text/html').end(answer));
  // Port 0 lets the system pick a free one, which is read back below. A loopback address counts as
  // a secure context, without which `navigator.clipboard` does not exist.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  browser = await puppeteer.launch({
    executablePath: browserPlaces(process.platform, process.env).find((place) => existsSync(place)) ?? '',
    userDataDir: profile,
    pipe: true,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  // Another window lies on top: ours has no focus.
  await (await browser.newPage()).bringToFront();
});

afterAll(async () => {
  // Either may be undefined when the setup failed half way.
  await browser?.close();
  server?.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

test('text and pictures reach the clipboard from a page without the focus', async () => {
  const clipboard = createClipboard(() => page.createCDPSession());
  // Quotes, a line break, U+2028, a backtick, `$0` and a character outside the basic plane: each
  // could be damaged when the text is put into source code.
  const text = 'https://example.com/?a="1"&b=\'2\'\n\u2028`$0` 🎤';
  await clipboard.writeText(text);
  expect(await clipboard.readText()).toBe(text);

  const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  await clipboard.writePng(Buffer.from(dot, 'base64'));
  // This read bypasses `createClipboard` and its focus emulation, so the page needs the real
  // focus.
  await page.bringToFront();
  const types = await page.evaluate(async () => (await navigator.clipboard.read()).flatMap((item) => item.types));
  expect(types).toEqual(['image/png']);
  await expect(clipboard.writePng(Buffer.from('no picture'))).rejects.toThrow();
});
