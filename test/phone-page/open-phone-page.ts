/*
 * Serves the built guests' page from a local HTTPS listener and opens it in a browser that poses
 * as a phone. The calls the page makes reach answerGuestCall with the room that the test supplies.
 * One listener and one browser serve all pages opened through the returned object, and closing it
 * ends both.
 */
import { join } from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { answerGuestCall, type GuestCall } from '../../src/main/rooms/guests/answer-guest-call.ts';
import type { GuestAuthority } from '../../src/main/rooms/guests/guest-authority.ts';
import { singerPage } from '../../src/main/rooms/https/lan-transport.ts';
import { startPrivateHttps } from '../../src/main/rooms/https/private-https.ts';
import { browserPath } from '../fixtures/built-page.ts';
import { makeOwnCertificate } from '../fixtures/own-certificate.ts';

export interface PhonePages {
  readonly browser: Browser;
  /** As a guest opens it who has scanned the code. */
  open(): Promise<Page>;
  close(): Promise<void>;
}

/**
 * Touch and mobile mode belong to the viewport here, so the page is laid out and operated as on a
 * phone.
 */
export const PHONE_SIZE = { width: 390, height: 844, hasTouch: true, isMobile: true };

/** It trusts the certificates of tests. */
export function launchPhone(): Promise<Browser> {
  return puppeteer.launch({
    executablePath: browserPath(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    acceptInsecureCerts: true,
  });
}

/** The guests' page as their phones get it from a host, for whatever room the test has then. */
export async function openPhonePages(room: () => GuestAuthority): Promise<PhonePages> {
  const certificate = makeOwnCertificate();
  // Port 0 lets the system pick a free port, so the address is known only from the returned
  // origin.
  const { origin, close } = await startPrivateHttps<GuestCall>(
    {
      page: singerPage(join(import.meta.dirname, '../../build/remote-pages')),
      // The phones of all tests have one address.
      limits: { requestsPerMinute: 100_000, connections: 1024, timeoutMs: 10_000 },
      address: '127.0.0.1',
      hostname: '127.0.0.1',
      port: 0,
      cert: certificate.cert,
      key: certificate.key,
      onError: (cause) => console.error('The listener failed:', cause),
    },
    {
      api: new URL('../../src/main/rooms/https/guest-api.ts', import.meta.url),
      // The room is fetched anew for each call, so a test can swap it while a page stays open.
      answer: (call) => answerGuestCall(room(), call),
    },
  );
  // Removed only once the listener has started with its cert and key.
  certificate.remove();
  const browser = await launchPhone();
  return {
    browser,
    async open() {
      const page = await browser.newPage();
      // Listening and the size are set up before the page loads, so errors during loading are
      // reported too.
      page.on('pageerror', (error) => console.error('The page failed:', error));
      await page.setViewport(PHONE_SIZE);
      // The invite stands in the fragment, which a browser does not send to the server; only the
      // page's own script can read it.
      await page.goto(`${origin}/singer/#invite=${'i'.repeat(43)}`);
      return page;
    },
    async close() {
      // The browser goes first, so no page is left calling a listener that has closed.
      await browser.close();
      await close();
    },
  };
}
