/*
 * Tests how the packaged application finds, downloads and installs a new release, against a local
 * release server with a certificate of its own. All tests share the server and the certificate,
 * while each gets a fresh profile folder. A test prepares its profile, publishes a release, starts
 * the application, and then follows the update in the window or through `qmr`. `started` holds the
 * application that has to be killed afterwards, so a test that expects a restart puts the new one
 * there.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Settings } from '../../src/domain/settings/settings.ts';
import '../../ui/src/window-bridges.ts';
import { Store } from '../../src/main/store/store.ts';
import { makeOwnCertificate, type OwnCertificate } from '../fixtures/own-certificate.ts';
import { makeResources } from '../fixtures/packaged-resources.ts';
import { type ReleaseServer, startReleaseServer } from '../fixtures/release-server.ts';
import { click, find, mouse } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { noteOpenedAddresses, openedAddresses } from './opened-addresses.ts';
import { type StartedApp, startApp } from './start-app.ts';

/**
 * For expect.poll, which looks again every 50 ms and fails after 30 seconds.
 */
const patiently = { timeout: 30_000, interval: 50 };

let certificate: OwnCertificate;
let server: ReleaseServer;
let profile = '';
let started: StartedApp | null = null;

beforeAll(async () => {
  certificate = makeOwnCertificate();
  server = await startReleaseServer(certificate);
});
afterAll(() => {
  server.close();
  certificate.remove();
});
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-updates-'));
});
afterEach(async () => {
  // The application has to be gone before its profile is removed, and the removal is tried again
  // while the folder is still busy.
  await started?.kill();
  started = null;
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/** Starts it as its maker delivers it. `appImage`: the file that it believes to run from. */
async function startPackaged(appImage: string | null, launchArguments: readonly string[]): Promise<StartedApp> {
  // The resources name the test's own server and key as the source of releases, and
  // NODE_EXTRA_CA_CERTS lets Node accept the certificate of that server. Where `appImage` is null,
  // the spread adds no APPIMAGE at all.
  const resources = makeResources(profile, { releaseOrigin: server.origin, releaseKey: server.key });
  started = await startApp({
    profile,
    screens: [{ width: 1440, height: 900 }],
    arguments: launchArguments,
    environment: {
      MELVANE_RESOURCES: resources,
      NODE_EXTRA_CA_CERTS: certificate.path,
      ...noteOpenedAddresses(profile),
      ...(appImage && { APPIMAGE: appImage }),
    },
  });
  return started;
}

function prepare(settings: Partial<Settings>): string {
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 30 }],
    requests: [['Ana', 'a']],
    settings: { hostHandle: 'ana', ...settings },
  });
  mkdirSync(join(profile, 'programs'));
  const appImage = join(profile, 'programs/Melvane.AppImage');
  // The word "old" shows later whether the file has been replaced, and the mode whether the new
  // one can still be executed.
  writeFileSync(appImage, 'old', { mode: 0o755 });
  return appImage;
}
/** It is the application itself. */
const newAppImage = () => Buffer.from(`#!/bin/sh\nexec '${process.execPath}' src/main/start.ts "$@"\n`);
/**
 * Asks the bridge and not the drawn window, so it also works where no panel is open.
 */
const status = (host: Page) => host.evaluate(() => qmr.desktopUpdateStatus());

test('a new release: the question after the start, the panel, and the new application with the same show', async () => {
  const appImage = prepare({});
  server.publish({ version: '99.0.0', kind: 'appimage', file: 'Melvane.AppImage', content: newAppImage() });
  const { host, restarted } = await startPackaged(appImage, []);
  // The question has to stand there before Enter is pressed, or the key would not answer it.
  await find(host, 'Later', 'button');
  await host.keyboard.press('Enter');

  await mouse.chooseFromMenu(host, 'Help', 'Check for Updates');
  await host.waitForSelector('::-p-text(Melvane 99.0.0 is available.)');
  await click(host, 'Download Update', 'button');
  await host.waitForSelector('::-p-text(Melvane 99.0.0 is ready.)');
  // Downloading alone must leave the installed file as it was.
  expect(readFileSync(appImage, 'utf8')).toBe('old');
  // A hasty hand, in the same moment: what is being installed isn't forgotten for it.
  await host.evaluate(() => {
    qmr.installDesktopUpdate().catch(() => {});
    qmr.checkDesktopUpdate().catch(() => {});
  });
  // The restarted application is kept for afterEach. That it shows Ana proves that the stored show
  // came through the change of the file.
  started = await restarted();
  await started.host.waitForSelector('::-p-text(Ana)');
  expect(readFileSync(appImage)).toEqual(newAppImage());
});

test('while a song is paused nothing is downloaded; the mode that installs does it at quitting', async () => {
  const appImage = prepare({ desktopUpdateMode: 'off' });
  server.publish({ version: '99.0.0', kind: 'appimage', file: 'Melvane.AppImage', content: newAppImage() });
  // The server has been asked by earlier tests too, so the requests count from here.
  const asked = server.asked.length;
  const { host, quit } = await startPackaged(appImage, []);
  // The first call plays the song and the second pauses it; each is repeated until it is answered
  // with ok.
  await expect.poll(() => host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });
  await expect.poll(() => host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });
  expect(await host.evaluate(() => qmr.checkDesktopUpdate())).toMatchObject({ phase: 'available' });
  await mouse.chooseFromMenu(host, 'Help', 'Check for Updates');
  await click(host, 'Upgrade Now', 'button');
  await host.waitForSelector('::-p-text(End active shows, rooms and imports before upgrading Melvane.)');
  // Neither the check nor the press on "Upgrade Now" may have fetched the file.
  expect(server.asked.slice(asked).filter((path) => path.endsWith('.AppImage'))).toEqual([]);
  await click(host, 'Check Now', 'button');
  await host.waitForSelector('::-p-text(End active shows)', { hidden: true });

  // Nothing is pressed after this: the saved mode brings the download, and quitting puts the new
  // file in place.
  await host.evaluate(() => qmr.saveSettings({ desktopUpdateMode: 'install' }));
  await expect.poll(() => status(host), patiently).toMatchObject({ phase: 'downloaded', version: '99.0.0' });
  expect(await quit()).toBe(0);
  expect(readFileSync(appImage)).toEqual(newAppImage());
  // The mask leaves the permission bits and drops the file type, which `mode` holds as well.
  expect(statSync(appImage).mode & 0o777).toBe(0o755);
});

test('a session that is loaded takes its place, and no update with it', async () => {
  const appImage = prepare({ desktopUpdateMode: 'install' });
  const session = join(profile, 'night.zsn');
  const store = new Store(join(profile, 'show.sqlite'));
  // A backup of the prepared show serves as the session. The store is closed before the
  // application opens the same database.
  await store.backup(session);
  store.close();
  server.publish({ version: '99.0.0', kind: 'appimage', file: 'Melvane.AppImage', content: newAppImage() });
  const { host, restarted } = await startPackaged(appImage, [session]);
  await expect.poll(() => status(host), patiently).toMatchObject({ phase: 'downloaded' });
  await click(host, 'Restore and Restart', 'button');
  started = await restarted();
  // The one backup shows that the show was replaced. The file still says "old", although a
  // download was ready and the mode was to install it.
  expect(readdirSync(join(profile, 'show-restore-backups'))).toHaveLength(1);
  expect(readFileSync(appImage, 'utf8')).toBe('old');
});

test('without an AppImage the package is handed to the system; a download that is killed leaves the show whole', async () => {
  prepare({ desktopUpdateMode: 'download' });
  const content = Buffer.alloc(3_000_000, 'package');
  server.publish({ version: '99.0.0', kind: 'deb', file: 'melvane.deb', content });
  const begun = Promise.withResolvers<void>();
  // The header promises 3,000,000 bytes, but 2,000,000 are written and the response is never
  // ended. So the application is killed in the middle of the download.
  server.answerFile((response) => {
    response.writeHead(200, { 'content-length': content.length }).write(content.subarray(0, 2_000_000));
    begun.resolve();
  });
  const { kill } = await startPackaged(null, []);
  await begun.promise;
  const cached = () => readdirSync(join(profile, 'desktop-updates'));
  await expect.poll(cached, patiently).toEqual([expect.stringContaining('.qmr-download-')]);
  await kill();

  server.answerFile((response) => response.end(content));
  const { host, ended } = await startPackaged(null, []);
  await expect.poll(() => status(host), patiently).toMatchObject({ phase: 'downloaded', installable: true });
  // The partial file of the killed start is gone, and the complete package is the only one left,
  // with 24 hexadecimal digits before its name.
  expect(cached()).toEqual([expect.stringMatching(/^[0-9a-f]{24}-melvane\.deb$/)]);
  await host.evaluate(() => qmr.installDesktopUpdate());
  expect(await ended()).toBe(0);
  // The system was handed exactly one address, the path of the downloaded package.
  expect(openedAddresses(profile)).toBe(`${join(profile, 'desktop-updates', cached()[0] ?? '')}\n`);
});
