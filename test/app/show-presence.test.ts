/*
 * Checks what a relay hears of a show: nothing until the host agrees, then an enrolment and
 * heartbeats, and a close when he changes his mind or quits. One relay process serves the whole
 * run, while the profile is new for each test. `calls` gives all that has arrived since the relay
 * started, so the expected list grows with each step.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type RelayProcess, startRelay } from '../relay/start-relay.ts';
import { click, find } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { startWithRelay } from './relay-night.ts';

const patiently = { timeout: 30_000 };
const SHARE = 'Share local show activity';

let relay: RelayProcess;
let profile = '';
beforeAll(async () => {
  relay = await startRelay();
});
afterAll(() => relay?.end());
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-presence-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

/** A heartbeat comes again and again for as long as the show is on: all in a row count as one. */
const calls = async () =>
  (await relay.seen('/v1/presence/'))
    .map(({ path }) => path.split('/').at(-1))
    .filter((call, place, all) => call !== all[place - 1]);
const play = (host: Page) => host.evaluate(() => qmr.playPause());
const statuses = (host: Page) =>
  host.evaluate(() => qmr.getState().then(({ requests }) => requests.map(({ status }) => status)));

async function openAnalytics(host: Page): Promise<void> {
  await host.keyboard.down('Control');
  await host.keyboard.press('Comma');
  await host.keyboard.up('Control');
  // Letters typed before the search field has the focus would go elsewhere.
  await host.waitForSelector('dialog [type=search]:focus');
  await host.keyboard.type('analytics');
  await find(host, SHARE, 'checkbox');
}

test('the relay hears of a show only from a host who agreed, and until he changes his mind', async () => {
  // The first song is over within the wait, and the second outlasts the test, so the show stays on
  // while the checkbox changes.
  const songs = [
    { id: 'a', seconds: 4 },
    { id: 'b', seconds: 300 },
  ];
  const requests = [
    ['Ana', 'a'],
    ['Bo', 'b'],
  ] as const;
  prepareNight(profile, { songs, requests, settings: { autoAdvance: false } });
  const { host, quit } = await startWithRelay(profile, relay);
  expect(await play(host)).toEqual({ ok: true });
  // Without automatic advance Bo is only staged. A whole song has been sung by now, and the relay
  // must not have heard of it.
  await expect.poll(() => statuses(host), patiently).toEqual(['completed', 'staged']);
  expect(await calls()).toEqual([]);

  await openAnalytics(host);
  await click(host, SHARE, 'checkbox');
  await host.waitForSelector('::-p-text(Saved on this device.)');
  // The poll ends with the first `ok`, so it doesn't pause the song again.
  await expect.poll(() => play(host), patiently).toEqual({ ok: true });
  await expect.poll(calls, patiently).toEqual(['enroll', 'heartbeat']);
  await click(host, SHARE, 'checkbox');
  await expect.poll(calls, patiently).toEqual(['enroll', 'heartbeat', 'close']);
  // The song still plays, so agreeing again is enough for a new enrolment.
  await click(host, SHARE, 'checkbox');
  await expect.poll(calls, patiently).toEqual(['enroll', 'heartbeat', 'close', 'enroll', 'heartbeat']);

  expect(await quit()).toBe(0);
  expect((await calls()).at(-1)).toBe('close');
  // The comparison is exact: the file holds the choice and no other key.
  expect(JSON.parse(readFileSync(join(profile, 'local-show-presence.json'), 'utf8'))).toEqual({
    version: 1,
    enabled: true,
  });
});
