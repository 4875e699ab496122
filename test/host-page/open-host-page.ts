import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import react from '@vitejs/plugin-react';
import puppeteer, { type Page } from 'puppeteer-core';
import type { Plugin } from 'vite';
import type { SettingsPatch } from '../../src/domain/settings/settings.ts';
import { browserPath, buildPage, sendFile } from '../fixtures/built-page.ts';

export interface HostPageOptions {
  readonly show: 'small' | 'large' | 'empty';
  /** What differs from the defaults. `hostZoom` works as in the application. */
  readonly settings: SettingsPatch;
  /** Of the window, in real pixels. */
  readonly width: number;
  readonly height: number;
  /** The files of some songs are gone from the start: the page looks for them then, and seldom again. */
  readonly filesAreLost?: boolean;
}

export interface OpenHostPage {
  readonly page: Page;
  /** Loads it again with another start. */
  load(options: HostPageOptions): Promise<void>;
  close(): Promise<void>;
}

/** Before anything of the page itself. */
const STAND_IN: Plugin = {
  name: 'stand-in',
  transformIndexHtml: {
    order: 'pre',
    handler: () => [
      {
        tag: 'script',
        attrs: { type: 'module', src: '../../../test/host-page/stand-in.ts' },
        injectTo: 'head-prepend',
      },
    ],
  },
};

/** The real page of the host window in a real browser, with `stand-in.ts` in place of the main process. */
export async function openHostPage(options: HostPageOptions): Promise<OpenHostPage> {
  const files = new Map([...(await buildPage('renderer', [react(), STAND_IN])), ['favicon.ico', '']]);
  const server = createServer((request, response) => {
    const name = new URL(request.url ?? '/', 'http://localhost').pathname.slice(1);
    sendFile(files, name, response);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const browser = await puppeteer.launch({
    executablePath: browserPath(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    ignoreDefaultArgs: ['--hide-scrollbars'],
    defaultViewport: null,
  });
  const close = async () => {
    await browser.close();
    server.close();
  };
  try {
    const page = await browser.newPage();
    page.on('pageerror', (error) => console.error('The page failed:', error));
    page.on('console', (message) => console.log('The page says:', message.text()));
    const load = async ({ show, settings, width, height, filesAreLost = false }: HostPageOptions) => {
      const zoom = (settings.hostZoom ?? 100) / 100;
      await page.setViewport({
        width: Math.round(width / zoom),
        height: Math.round(height / zoom),
        deviceScaleFactor: zoom,
      });
      const query = new URLSearchParams({
        show,
        settings: JSON.stringify(settings),
        ...(filesAreLost && { lost: 'files' }),
      });
      await page.goto(`http://127.0.0.1:${port}/renderer/index.html?${query}`);
      await page.evaluate(() => document.fonts.ready.then(() => {}));
    };
    await load(options);
    return { page, load, close };
  } catch (error) {
    await close();
    throw error;
  }
}
