/*
 * Follows one guest's phone through a night, with the host window, the singer display and the
 * phone open together. The phone requests a song, applauds, sends a photo, reports its singer away
 * and withdraws the request. What it does is checked where it should arrive: in the host's state
 * or on the display. The steps build on each other, since the song that is played and withdrawn is
 * the one requested first.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { testsInVenue, VENUE_ADDRESS } from '../fixtures/private-network.ts';
import { click, find } from './hands.ts';
import { certificateFor, joinByPhone, startVenueNight } from './venue-night.ts';

const patiently = { timeout: 30_000 };

testsInVenue(import.meta.filename, () => {
  test('what a guest does with his phone is heard and seen in the room', async () => {
    const certificate = certificateFor(`IP:${VENUE_ADDRESS}`, 2);
    const { host, display, quit, profile } = await startVenueNight({ NODE_EXTRA_CA_CERTS: certificate.path });
    const phone = await joinByPhone(host, certificate);
    const press = (name: string) => click(phone, name, 'button');
    const hear = (message: string) => phone.waitForSelector(`[role=status]::-p-text(${message})`);

    // The host gets the request, and the phone no answer.
    const network = await phone.createCDPSession();
    // The request is stopped at its response, so the host has dealt with it by the time the phone
    // sees a broken connection. Interception then ends, and the question about the outcome passes.
    network.on('Fetch.requestPaused', async ({ requestId }) => {
      await network.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' });
      await network.send('Fetch.disable');
    });
    await network.send('Fetch.enable', { patterns: [{ urlPattern: '*/api/v1/request', requestStage: 'Response' }] });
    await press('Request Song lanterns-2 by The Lanterns');
    await press('Check request outcome');
    await hear('Request received.');
    await find(phone, 'Withdraw Song lanterns-2', 'button');
    const ownRequests = () =>
      host.evaluate(async () => {
        const { requests } = await qmr.getState();
        return requests.filter(({ versionId }) => versionId === 'lanterns-2').map(({ status }) => status);
      });
    // A single entry shows that asking for the outcome did not request the song a second time.
    expect(await ownRequests()).toEqual(['accepted']);

    expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
    const room = await display();
    // A time above zero means that the video is really running, not just loaded.
    await room.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0, patiently);
    // It stands for a moment only.
    const applause = room.waitForSelector('.applause ::-p-text(Applause)');
    // The wait for the applause began before this press, otherwise it could be over before anybody
    // looks.
    await press('👏 Applaud');
    await applause;
    await hear('Applause sent.');

    const photo = join(profile, 'photo.png');
    // FFmpeg draws its own test pattern, so no picture file is needed.
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=size=1600x1200', '-frames:v', '1', photo]);
    const field = (await phone.$('input[type=file]')) as ElementHandle<HTMLInputElement>;
    await field.uploadFile(photo);
    await press('Send to singer display');
    await room.waitForSelector('.photo img', patiently);
    await hear('Photo sent to the host.');

    await press('Mark me unavailable');
    await phone.waitForSelector('::-p-text(Unavailable · return in about 5 min)');
    await press('Withdraw Song lanterns-2');
    await hear('Request withdrawn.');
    expect(await ownRequests()).toEqual(['withdrawn']);
    expect(await quit()).toBe(0);
  });
});
