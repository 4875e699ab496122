/*
 * Plays a guest's whole visit in a real browser, with a relay process between the page and the
 * host's `InternetQueueClient`. The relay starts first, because the client needs its origin and
 * certificate, and ends last, after the browser and the host have let go of it. The one test is a
 * single story: each step relies on the state that the step before has left.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import type { Browser, Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type GuestsTrial, guestsTrial, SHOW } from '../../../../src/main/rooms/guests/guests.fixture.ts';
import { loadOrCreateRoomDeviceKey } from '../../../../src/main/rooms/relay/device-key.ts';
import { InternetQueueClient } from '../../../../src/main/rooms/relay/internet-queue-client.ts';
import { launchPhone, PHONE_SIZE } from '../../../../test/phone-page/open-phone-page.ts';
import { type RelayProcess, startRelay } from '../../../../test/relay/start-relay.ts';

let relay: RelayProcess;
let trial: GuestsTrial;
let host: InternetQueueClient;
let browser: Browser;
let page: Page;

beforeEach(async () => {
  relay = await startRelay({ pollMs: 1000 });
  // Replaces the whole default list, so the bundled certificates are named again beside the
  // relay's own. It has to happen before the host connects.
  setDefaultCACertificates([...getCACertificates('bundled'), readFileSync(relay.certificate, 'utf8')]);
  trial = guestsTrial(SHOW, null);
  host = new InternetQueueClient({
    relayOrigin: relay.origin,
    screenViewerOrigin: null,
    authority: trial.services.remoteAuthority,
    connectionFile: join(trial.running.profileFolder, 'connection.json'),
    deviceProof: () => loadOrCreateRoomDeviceKey(join(trial.running.profileFolder, 'device-key')),
    suggestedSlug: () => 'friday',
    isDiscoverable: () => true,
    publish() {},
    async writeClipboard() {},
    screenFrame: async () => null,
  });
  browser = await launchPhone();
  page = await browser.newPage();
  await page.setViewport(PHONE_SIZE);
});
afterEach(async () => {
  await browser.close();
  await host.shutdown();
  trial.close();
  await relay.end();
});

const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
/**
 * Waits until the status line contains the message, and fails when it doesn't come in time.
 */
const hear = (message: string) => page.waitForSelector(`[role=status]::-p-text(${message})`);

test('a guest finds a room by its code, and is told when it ends', async () => {
  // The host hasn't started yet, so the code leads to no room.
  await page.goto(`${relay.origin}/friday`);
  await hear('This session is unavailable. Check the link with your host and try again.');
  await page.waitForSelector('::-p-aria(Find a Room)');
  await host.start({ slug: 'friday' });
  await press('Check Session');
  await page.locator('::-p-aria(Your name)').fill('Ann');
  await press('Join the show');

  // The answer gets lost on its way, and the relay with it.
  await page.waitForSelector('::-p-aria(Request Paper Moon by Ida Quill)');
  // Dies before the press, so the page can't tell whether the request has arrived.
  await relay.die();
  await press('Request Paper Moon by Ida Quill');
  await hear('The request may have been received. Check its outcome before making another request.');
  await relay.comeBack();
  // The longer it was away, the more seldom the host tries.
  await expect.poll(() => host.status().state, { timeout: 30_000 }).toBe('online');
  await press('Check request outcome');
  await hear('No outcome is available yet. You can check again or retry the original action safely.');
  // On the same spot: sooner it would count as the same press.
  await wait(500);
  await press('Retry original action');
  await hear('Request received.');
  // The lists must be equally long, so a request that was entered twice would fail here.
  expect(trial.running.state.requests).toMatchObject([{ versionId: 'version-2' }]);

  await host.stop();
  // The page is still open on the ended session, and hears of it when it asks again.
  await press('Refresh');
  await hear('This session ended or changed. Check with the host before joining again.');
});
