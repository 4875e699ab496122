/*
 * Controls playback as an outside script would, and checks the result in the video of the singer
 * display. The first application is then killed, and a second one on the same profile has to
 * become reachable again.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { controlClient } from '../fixtures/control-client.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const patiently = { timeout: 30_000 };

test('a script plays a song for the room, and finds the host again after a crash', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'melvane-scripts-'));
  // Registered first and so run last by default, after the applications that use the folder are
  // killed.
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 300 }],
    requests: [['Ana', 'a']],
    settings: { hostHandle: 'nettlewick', localControlEnabled: true, localPlaybackControlEnabled: true },
  });
  const options = { profile, screens: [{ width: 1440, height: 900 }] };

  // Makes a new client for each try, so it can pick up what a restarted host has left in the
  // profile. A failure becomes text, which isn't 200, and the poll goes on.
  const canRead = () => controlClient(profile)('capabilities').then(({ status }) => status, String);

  const first = await startApp(options);
  onTestFinished(first.kill);
  await expect.poll(canRead, patiently).toBe(200);
  const ask = controlClient(profile);
  const operate = async (operation: string) => (await ask('operations', { operation })).body.result;
  // A script waits for five seconds. The singer display may need longer to open.
  await expect.poll(() => operate('playback.play'), patiently).toEqual({ ok: true });
  const display = await first.display();
  // An answer of ok doesn't prove playback; a clock past half a second does.
  await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0.5);
  expect(await operate('playback.pause')).toEqual({ ok: true });
  await display.waitForFunction(() => document.querySelector('video')?.paused);
  // A pause that was asked for twice isn't taken back.
  expect(await operate('playback.pause')).toEqual({ ok: true });
  expect(await operate('playback.status')).toMatchObject({ status: 'paused' });
  await first.kill();
  // The old client must fail plainly while no host is there.
  await expect(ask('queue')).rejects.toThrow('ECONNREFUSED');

  const second = await startApp(options);
  onTestFinished(second.kill);
  await expect.poll(canRead, patiently).toBe(200);
  expect(await second.quit()).toBe(0);
});
