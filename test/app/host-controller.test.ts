/*
 * Runs the app in a venue's private network and lets a phone browser there control the show over
 * HTTPS. The first test follows one evening in order: sign in, approve, play, skip, lose the
 * network and get it back, then sign in again after the password changes. The second calls the
 * host's bridge directly with one wrong value at a time and compares the sentences that come back.
 * Both prepare the app with startNight, which leaves one request waiting, and then with
 * startController, which fills in the preferences as a host would.
 */
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import type { HostControllerStart } from '../../src/bridges/remote-host-controller.ts';
import '../../ui/src/window-bridges.ts';
import type { OwnCertificate } from '../fixtures/own-certificate.ts';
import {
  giveAddress,
  openPhoneBrowser,
  runOnPhone,
  takeAddress,
  testsInVenue,
  VENUE_ADDRESS,
  VENUE_NAME,
} from '../fixtures/private-network.ts';
import { click, find, mouse } from './hands.ts';
import { certificateFor, chooseFiles, startVenueNight } from './venue-night.ts';

const patiently = { timeout: 30_000 };
const ORIGIN = `https://${VENUE_NAME}:8444`;
/**
 * The same place as startController enters by hand. It types no port, so the form has to offer
 * 8444 by itself for ORIGIN to lead to the controller.
 */
const PLACE: HostControllerStart = { address: VENUE_ADDRESS, hostname: VENUE_NAME, port: 8444 };
/**
 * The search at the end of the first test looks for "dozen lanterns", which is part of this
 * password and of its successor. Whoever changes one of them has to keep the shared words or
 * change the search.
 */
const PASSWORD = 'a dozen lanterns';

testsInVenue(import.meta.filename, () => {
  test('the host approves, plays and skips from his phone, whoever else tries to get in', async () => {
    const certificate = certificateFor(`DNS:${VENUE_NAME}`, 2);
    const { host, quit, profile } = await startNight(certificate);
    await startController(host, certificate);

    const phones = await openPhoneBrowser();
    onTestFinished(() => phones.close());
    const phone = await phones.newPage();
    // Once a page has a dialog listener, the dialog stays open and holds up the page until the
    // listener answers it.
    phone.on('dialog', (dialog) => dialog.accept());
    await phone.goto(`${ORIGIN}/host`);
    // The refused guesses use the host's own username and come right before his sign-in, so they
    // show that somebody else's failures do not shut him out.
    await guessPasswords();
    await signIn(phone, PASSWORD);

    /** While one press is on its way, the next counts for nothing. */
    const press = async (name: string) => {
      // The button must exist and be enabled again, which it is only after the press before has
      // been dealt with.
      await phone.waitForSelector(`::-p-aria([name="${name}"][role="button"])[aria-disabled=false]`);
      await click(phone, name, 'button');
    };
    // Started before the first press, so that approving, playing and skipping all happen while the
    // show keeps changing under the phone's page.
    const stopRoom = await keepBusy(host);
    await press('Approve Song lanterns-2');
    // Asks the host's own state and not the phone's page, so a press counts only when it has
    // reached the show. The request "wish" is the one that startNight left waiting.
    const statusOf = (id: string) =>
      host.evaluate(async (request) => (await qmr.getState()).requests.find((one) => one.id === request)?.status, id);
    await expect.poll(() => statusOf('wish'), patiently).toBe('accepted');
    await press('Play Next');
    // The Pause button shows that the song has begun. Skipping before that could hit a show in
    // which nothing plays yet.
    await find(phone, 'Pause', 'button');
    await press('Skip');
    await expect.poll(() => statusOf('r1'), patiently).toBe('skipped');
    await stopRoom();

    takeAddress();
    await phone.waitForSelector('::-p-text(Connection lost. Waiting for Melvane…)');
    giveAddress();
    // The notice has to go away without a reload or a new sign-in, since nothing on the phone is
    // pressed between the two changes of address.
    await phone.waitForFunction(() => document.querySelector('#notice')?.textContent === '');

    // Saving a sign-in ends the sessions made with the former one, so the phone has to be sent
    // back to its form.
    await saveSignIn(host, 'another dozen lanterns');
    await phone.waitForSelector('::-p-text(Your controller session ended. Sign in again.)');
    await signIn(phone, 'another dozen lanterns');
    expect(await quit()).toBe(0);
    // With these options grep prints the names of files that contain a match, so empty output
    // means that neither password nor a private key lies readable in the profile. It comes after
    // quitting, when the app has written what it had to write.
    expect(spawnSync('grep', ['-rlE', 'dozen lanterns|PRIVATE KEY', profile], { encoding: 'utf8' }).stdout).toBe('');
  });

  test('it starts only where the host’s browser would find and trust it, and each failure says why', async () => {
    const certificate = certificateFor(`DNS:${VENUE_NAME}`, 2);
    const { host, quit } = await startNight(certificate);
    await startController(host, certificate);
    // Success and failure both come back as text, so that one comparison serves for each case. An
    // error is caught inside the page because only its message is wanted here.
    const start = (changes: Partial<HostControllerStart>) =>
      host.evaluate((place) => qmr.remoteHostController.start(place).then(String, (error) => error.message), {
        ...PLACE,
        ...changes,
      });
    expect(await start({})).toBe('The controller is already starting or running.');
    await click(host, 'Stop Controller', 'button');
    // The button returns once the controller has stopped. Without this wait the next attempts
    // could still be answered with "already starting or running".
    await find(host, 'Start Controller', 'button');

    const incomplete = 'Choose a private interface, HTTPS hostname, port, certificate and private key.';
    const elsewhere = 'The hostname must resolve only to the selected interface.';
    const other = createServer().listen(8445, VENUE_ADDRESS);
    // Each row changes one value of a place that is otherwise right. The first three fail as
    // input, among them a hostname with a capital letter. "localhost" is well formed but resolves
    // to another address. The venue's address used as a hostname resolves correctly, yet the
    // certificate names only VENUE_NAME. The last row meets the server that holds port 8445.
    for (const [changes, sentence] of [
      [{ address: '127.0.0.1' }, incomplete],
      [{ hostname: 'Sing.venue.example' }, incomplete],
      [{ port: 0 }, incomplete],
      [{ hostname: 'localhost' }, elsewhere],
      [{ hostname: VENUE_ADDRESS }, 'The TLS certificate is expired, not yet valid, or does not cover the hostname.'],
      [{ port: 8445 }, 'Another program uses this port. Choose a different one.'],
    ] as const) {
      expect(await start(changes)).toBe(sentence);
    }
    other.close();

    // A second certificate for the same name. The computer trusts only the one that startNight was
    // given, so the name fits and the trust is missing.
    await chooseFiles(host, certificateFor(`DNS:${VENUE_NAME}`, 2));
    expect(await start({})).toBe('The certificate is not trusted or does not match the hostname.');
    // The certificate's own file stands in for the key: it can be read, but it holds no key.
    await chooseFiles(host, { ...certificate, keyPath: certificate.path });
    expect(await start({})).toBe(
      'The controller could not start. Check the TLS files, hostname, port and selected interface.',
    );
    await chooseFiles(host, certificate);
    // Both calls are made within one evaluation, and the start is not awaited before the stop, so
    // the stop arrives while the start is still under way.
    const stopped = host.evaluate(async (place) => {
      const started = qmr.remoteHostController.start(place).then(String, (error) => error.message);
      await qmr.remoteHostController.stop();
      return started;
    }, PLACE);
    expect(await stopped).toBe('Controller startup was cancelled.');
    // The app quits while this start is pending. The window may close before it answers, so a
    // rejection is swallowed here, and what counts is the exit code.
    void start({}).catch(() => {});
    expect(await quit()).toBe(0);
  });
});

async function startNight(authority: OwnCertificate) {
  // Where the computer keeps the authorities that it trusts.
  const night = await startVenueNight({ SSL_CERT_FILE: authority.path }, { autoApprove: false });
  // Automatic approval is off, so this request stays open until somebody approves it. Its fixed id
  // lets the test ask for its status later.
  await night.host.evaluate(() =>
    qmr.command({ type: 'request', requestId: 'wish', singerId: 'Ana', versionId: 'lanterns-2' }),
  );
  return night;
}

/**
 * Goes through the preferences with keyboard and mouse. Text goes to whatever has the focus, so
 * each field is clicked before anything is typed. The function returns when the Stop button is
 * there, which means that the controller runs.
 */
async function startController(host: Page, certificate: OwnCertificate): Promise<void> {
  await host.keyboard.down('Control');
  await host.keyboard.press('Comma');
  await host.keyboard.up('Control');
  await click(host, 'Search preferences', 'searchbox');
  await host.keyboard.type('remote host');
  await click(host, 'Host username', 'textbox');
  await host.keyboard.type('ottoline');
  await saveSignIn(host, PASSWORD);
  await mouse.choose(host, 'Private network address', VENUE_ADDRESS);
  await click(host, 'Certificate hostname', 'textbox');
  await host.keyboard.type(VENUE_NAME);
  await chooseFiles(host, certificate);
  await click(host, 'Start Controller', 'button');
  await find(host, 'Stop Controller', 'button');
}

async function saveSignIn(host: Page, password: string): Promise<void> {
  await click(host, 'New host password', 'textbox');
  await host.keyboard.type(password);
  await click(host, 'Save Host Sign-In', 'button');
  // Waiting for the confirmation lets callers rely on the new password from here on.
  await host.waitForSelector('::-p-text(Sign-in saved. Remote browsers need to sign in again.)');
}

async function signIn(phone: Page, password: string): Promise<void> {
  await click(phone, 'Username', 'textbox');
  await phone.keyboard.type('ottoline');
  await click(phone, 'Password', 'textbox');
  await phone.keyboard.type(password);
  await click(phone, 'Sign In', 'button');
  // The Sign Out button appears only after the sign-in was accepted, so a refused password makes
  // this wait fail.
  await find(phone, 'Sign Out', 'button');
}

/** Somebody else in the venue, until he is refused. */
async function guessPasswords(): Promise<void> {
  // This source runs in a process of its own on the phone's side of the network. Each guess waits
  // for the answer to the one before. Counting from 10 down to 0 makes eleven requests: the first
  // ten have to be answered with 401 and the eleventh with 429. A limit that comes sooner or later
  // gives exit code 1.
  const guesses = `
    const { request } = require('node:https');
    const guess = (left) => request('${ORIGIN}/api/host/session', {
      method: 'POST',
      rejectUnauthorized: false,
      localAddress: '192.168.77.99',
      headers: { origin: '${ORIGIN}', 'content-type': 'application/json' },
    }, (response) => {
      response.resume();
      if (left > 0 && response.statusCode === 401) guess(left - 1);
      else process.exitCode = left === 0 && response.statusCode === 429 ? 0 : 1;
    }).end('{"username":"ottoline","password":"a dozen guesses"}');
    guess(10);
  `;
  // The first value of the exit event is the code. It is null when a signal ended the process, and
  // that fails the next line as well.
  const [status] = await once(runOnPhone(process.execPath, '-e', guesses), 'exit');
  expect(status).toBe(0);
}

/** The show changes as quickly as in a full room, but never before the last change is done. */
async function keepBusy(host: Page): Promise<() => Promise<void>> {
  // The handle refers to an object that lives in the page, so the loop there and the function
  // returned below share one flag. The loop is not awaited, because it ends only when that flag is
  // set.
  const room = await host.evaluateHandle(() => {
    const filling = { isOver: false };
    const fill = async () => {
      // The growing number gives each guest an id of its own.
      for (let names = 1; !filling.isOver; names += 1) {
        await qmr.command({ type: 'addSinger', singer: { id: `guest-${names}`, name: `Guest ${names}` } });
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
    };
    void fill();
    return filling;
  });
  return () =>
    room.evaluate((filling) => {
      // The loop looks at this before its next guest, so one command may still finish after the
      // stop.
      filling.isOver = true;
    });
}
