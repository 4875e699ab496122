/*
 * Opens a singer room in the venue's private network, first with everything that must prevent it
 * and then with a guest inside. The first test shows that a refused room leaves its port free and
 * that the right certificate still works afterwards. The second follows a guest from the code on
 * the screen through a lost address to the removal of his access. Both work the host window
 * through the shared helpers for the venue.
 */
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import {
  giveAddress,
  openPhoneBrowser,
  takeAddress,
  testsInVenue,
  VENUE_ADDRESS,
  VENUE_NAME,
} from '../fixtures/private-network.ts';
import { click, find } from './hands.ts';
import { certificateFor, chooseFiles, prepareRoom, readCode, startVenueNight } from './venue-night.ts';

const patiently = { timeout: 30_000 };
const PORT = 8443;

testsInVenue(import.meta.filename, () => {
  test('a room opens only where phones can trust it, and each failure leaves the port free', async () => {
    const trusted = certificateFor(`IP:${VENUE_ADDRESS}`, 2);
    // Trusted by this computer, but not by strangers' phones.
    const home = certificateFor(`IP:${VENUE_ADDRESS}`, 2);
    // Node takes the first certificate as an additional authority. The second one reaches it only
    // through the system's store, for which SSL_CERT_FILE stands here. The room has to open with
    // the first and refuse the second.
    const { host, quit } = await startVenueNight({
      NODE_EXTRA_CA_CERTS: trusted.path,
      NODE_USE_SYSTEM_CA: '1',
      SSL_CERT_FILE: home.path,
    });
    await prepareRoom(host, VENUE_ADDRESS, trusted);
    // One sentence covers all these failures, whether the port is taken or the certificate is
    // wrong.
    const expectRefusal = async () => {
      await click(host, 'Open Room', 'button');
      const said = await host.waitForSelector('form [role=alert]');
      expect(await said?.evaluate((alert) => alert.textContent)).toBe(
        'Remote room could not open. Check the TLS files, trust, hostname and selected interface.',
      );
    };

    const other = createServer().listen(PORT, VENUE_ADDRESS);
    // The port is really taken from this event on. Without the wait the room could be quicker and
    // open.
    await once(other, 'listening');
    await expectRefusal();
    other.close();
    // One certificate that only the computer trusts, one that is not valid now, and one for
    // another address.
    for (const wrong of [home, certificateFor(`IP:${VENUE_ADDRESS}`, -1), certificateFor('IP:192.168.77.9', 2)]) {
      await chooseFiles(host, wrong);
      await expectRefusal();
      // Listening works only if the refused room has let go of the port. If it has not, the server
      // reports an error, and the wait for "listening" rejects with it.
      const next = createServer().listen(PORT, VENUE_ADDRESS);
      await once(next, 'listening');
      next.close();
    }
    // The same window that was refused four times opens the room now, so no failure has left
    // anything behind that blocks it.
    await chooseFiles(host, trusted);
    await click(host, 'Open Room', 'button');
    await find(host, 'Close Room', 'button');
    expect(await quit()).toBe(0);
  });

  test('a guest joins with the code on the screen, and goes on after the computer had lost its address', async () => {
    const certificate = certificateFor(`DNS:${VENUE_NAME}`, 2);
    const { host, display, quit, profile } = await startVenueNight({ NODE_EXTRA_CA_CERTS: certificate.path });
    await prepareRoom(host, VENUE_NAME, certificate);
    await click(host, 'Open Room', 'button');
    await find(host, 'Copy Link', 'button');
    const link = await readCode(host);
    // The invitation stands behind the #, and browsers do not send that part of an address to the
    // server.
    expect(link).toMatch(/^https:\/\/sing\.venue\.example:8443\/singer\/#invite=[\w-]{43}$/);

    await click(host, 'Copy Link', 'button');
    await host.waitForSelector('::-p-text(Singer link copied.)');

    const phones = await openPhoneBrowser();
    onTestFinished(() => phones.close());
    const phone = await phones.newPage();
    await phone.goto(link);
    await click(phone, 'Your name', 'textbox');
    await phone.keyboard.type('Юрій');
    await click(phone, 'Join the show', 'button');
    // The guest has arrived when the host can take his access away again.
    await find(host, 'Remove Access of Юрій', 'button');

    expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
    const room = await display();
    // Gives 0 as long as there is no video, so the polling below can begin before the song does.
    const sung = () => room.evaluate(() => document.querySelector('video')?.currentTime ?? 0);
    await expect.poll(sung, patiently).toBeGreaterThan(0);
    takeAddress();
    await host.waitForSelector('::-p-text(The selected interface is no longer available.)');
    // Read only after the loss was noticed, so the further second is sung without the network.
    const before = await sung();
    await expect.poll(sung, patiently).toBeGreaterThan(before + 1);
    giveAddress();
    await host.waitForSelector('::-p-text(Anyone with this link can join.)');
    // The phone uses the page it already had and does not join again, so its access has outlasted
    // the loss.
    await click(phone, 'Request Song lanterns-1 by The Lanterns', 'button');
    const requests = () => host.evaluate(async () => (await qmr.getState()).requests.length);
    await expect.poll(requests, patiently).toBe(2);

    await click(host, 'New Invitation', 'button');
    // A new invitation has to change the code on the screen, not only the link behind it.
    await expect.poll(() => readCode(host), patiently).not.toBe(link);
    await click(host, 'Remove Access of Юрій', 'button');
    await host.waitForSelector('::-p-text(No singers have joined yet.)');
    expect(await quit()).toBe(0);
    // Only the part behind the equals sign is looked for, since the address itself is no secret.
    // The app has quit by now, so the search covers what it leaves on the disk.
    const secret = link.split('=')[1] ?? '';
    expect(spawnSync('grep', ['-rl', secret, profile], { encoding: 'utf8' }).stdout).toBe('');
  });
});
