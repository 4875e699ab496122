/*
 * Changes preferences in the real application and listens on a sound server of its own to learn
 * which output the song really reaches. Two outputs are plugged in before the start; one is chosen
 * in the dialog, and an accent color is set through the menu before the dialog is saved. The
 * settings file and the loudness of both outputs then show whether everything was kept.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type SoundServer, startSoundServer } from '../fixtures/sound-server.ts';
import { click } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let profile = '';
let sound: SoundServer;
let started: StartedApp | null = null;
beforeEach(async () => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-preferences-'));
  sound = await startSoundServer();
});
// The application goes first, since it uses both the sound server and the profile. Setting started
// to null keeps a later test that fails before its start from killing this one again.
afterEach(async () => {
  await started?.kill();
  started = null;
  await sound.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

const patiently = { timeout: 60_000 };

test('the singer display plays on the output that was chosen by name, and the menu may be used in between', async () => {
  sound.plugIn('Booth');
  sound.plugIn('Stage');
  prepareNight(profile, { songs: [{ id: 'a', seconds: 20 }], requests: [['Ana', 'a']], settings: {} });
  started = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
  const { host } = started;

  await host.locator('[aria-label="Preferences"]').click();
  // Typing goes to whatever has the focus, so the search field must have it first.
  await host.waitForSelector('dialog [type=search]:focus');
  await host.keyboard.type('headphones');
  const outputs = await host.waitForSelector('::-p-aria([name="Output Device"][role="combobox"])');
  const names = () => outputs?.$$eval('option', (options) => options.map(({ label }) => label));
  await expect.poll(names, patiently).toEqual(['System default', 'Booth', 'Stage']);
  await outputs?.focus();
  // By one letter: a list takes those that come slowly for the first ones of other names.
  await host.keyboard.press('S');
  const pause = await host.waitForSelector('::-p-aria([name="Pause Interval (seconds)"])');
  await pause?.press('ArrowUp');

  // The dialog still holds unsaved changes here. Saving them must not bring back the accent from
  // before, so the file is checked for both.
  for (const item of ['View', 'Choose Accent Color']) await host.locator(`aria/${item}[role="menuitem"]`).click();
  await host.locator('aria/Pink[role="menuitemradio"]').click();
  await host.waitForFunction(() => document.documentElement.dataset.accent === 'pink');
  await host.locator('::-p-aria(Save preferences)').click();
  await host.waitForFunction(() => !document.querySelector('dialog'));
  // Read once the dialog has closed. The output's id can't be known beforehand, so any text that
  // isn't empty will do.
  const saved = JSON.parse(readFileSync(join(profile, 'settings.json'), 'utf8'));
  expect(saved).toMatchObject({
    accentColor: 'pink',
    pauseIntervalSeconds: 1,
    audioOutputId: expect.stringMatching(/./),
  });

  await click(host, 'Play/Pause', 'button');
  await expect.poll(() => sound.loudness('Stage'), patiently).toBeGreaterThan(0.01);
  // Asked only after Stage is heard, since silence before the song begins would prove nothing.
  expect(await sound.loudness('Booth')).toBe(0);
});
