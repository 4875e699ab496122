/*
 * Signs a host in to an imitation of KaraFun, queues one of its songs and listens to what comes
 * out of a sound server. The song has two parts with one steady tone each, so the pitch that is
 * heard tells which part is louder. Signing out in the middle of the song has to end picture and
 * sound. The test runs only for root, since the service listens on port 443.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempDisposableSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test as anyTest, expect, onTestFinished } from 'vitest';
import { makeKit, timedLine } from '../../src/catalog/karafun/kit.fixture.ts';
import { startSoundServer } from '../fixtures/sound-server.ts';
import { answerAsKaraFun } from '../service/karafun.ts';
import { startService } from '../service/service.ts';
import { click, findAndQueue, keyboard } from './hands.ts';
import { startSubscribed, trustingBrowser } from './subscribed-host.ts';

/** Recordings lie at the usual port, which only root may serve. */
const test = anyTest.runIf(process.getuid?.() === 0);

const patiently = { timeout: 60_000 };
/**
 * The file numbers 2 and 3 refer to the entries of the kit made below, in which entry 1 is this
 * timing itself. Its duration is that of the tones.
 */
const TIMING = `<karaoke duration="60"><files><file index="2" label="ins.ogg"/><file index="3" label="ld_Ana.ogg"/></files>
  <page>${timedLine([[['Seventeen umbrellas', 0, 50]]])}</page></karaoke>`;

test('a host signs in to KaraFun, sings one of its songs, and turns the lead voice up', async () => {
  const folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-karafun-'));
  onTestFinished(folder.remove);
  const sound = await startSoundServer();
  onTestFinished(sound.close);
  sound.plugIn('room');
  // The service is closed when the test leaves this scope, also after a failure.
  await using service = await startService({ names: [], port: 443 });
  /** One tone for each part. */
  const tone = (pitch: number) => {
    const path = join(folder.path, `${pitch}.ogg`);
    const source = `sine=frequency=${pitch}:sample_rate=44100:duration=60`;
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-af', 'volume=4', '-c:a', 'libvorbis', path]);
    return readFileSync(path);
  };
  // The tones lie far apart, 300 for the instrumental and 900 for the lead voice, so that they
  // cannot be confused after rounding.
  const kit = makeKit([
    [1, Buffer.from(TIMING)],
    [2, tone(300)],
    [3, tone(900)],
  ]);
  const song = { id: '17', title: 'Seventeen Umbrellas', artist: 'The Unhurried Postmen', kit };
  const { login, places } = answerAsKaraFun(service, [song]);
  const { host, display } = await startSubscribed(folder.path, {
    service,
    login,
    deployment: { karaFun: places },
    environment: { MELVANE_BROWSER: trustingBrowser(folder.path) },
  });

  await click(host, 'Sources', 'button');
  await click(host, 'Use Credentials File…', 'button');
  await keyboard.chooseFile(host, 'login.txt', 'Choose');
  await host.waitForSelector('[aria-label="KaraFun"] ::-p-text(Sign Out)');

  await findAndQueue(host, 'umbrella', 'Seventeen Umbrellas', 'Юрій');

  // A recording may not be ready at once, so the attempt is repeated. Polling ends with the first
  // success, and therefore does not pause the song again.
  await expect.poll(() => host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });
  // Near silence counts as 0, because a pitch measured there would mean nothing. Otherwise the
  // pitch is rounded to hundreds: 290 or 310 gives 3.
  const pitch = async () => ((await sound.loudness('room')) < 0.05 ? 0 : Math.round((await sound.pitch('room')) / 100));
  await expect.poll(pitch, patiently).toBe(3);

  await click(host, 'Vocal Mix', 'button');
  // Home and End move a slider to its lowest and its highest value.
  const setVolume = async (label: string, key: 'Home' | 'End') => {
    await host.focus(`[aria-label="${label} Volume"]`);
    await host.keyboard.press(key);
  };
  await setVolume('Lead Vocals · Ana', 'End');
  await setVolume('Instrumental', 'Home');
  // With the instrumental at its lowest, the tone of 900 is what remains.
  await expect.poll(pitch, patiently).toBe(9);

  const screen = await display();
  await host.evaluate(() => qmr.karaFun.signOut());
  // The words are drawn on a canvas, so its absence means that the song has left the singer
  // screen.
  await screen.waitForFunction(() => document.querySelector('canvas') === null);
  await expect.poll(pitch, patiently).toBe(0);
  // The song stays refused after the sign-out, and the host learns where to sign in again.
  expect(await host.evaluate(() => qmr.playPause())).toEqual({
    ok: false,
    error: 'Sign in to KaraFun in Sources before playing this recording.',
  });
});
