import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type SoundServer, startSoundServer } from '../fixtures/sound-server.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

let profile = '';
let sound: SoundServer;
beforeEach(async () => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-preferences-'));
  sound = await startSoundServer();
});
afterEach(async () => {
  await sound.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

const patiently = { timeout: 20_000 };

test('the singer display plays on the sound output that was chosen by its name', async () => {
  sound.plugIn('Booth');
  sound.plugIn('Stage');
  prepareNight(profile, { songs: [{ id: 'a', seconds: 60 }], requests: [['Ana', 'a']], settings: {} });
  const app = await startApp({ profile, screens: [{ width: 1440, height: 900 }], args: [] });
  const { host } = app;

  await host.locator('[aria-label="Preferences"]').click();
  await host.waitForSelector('dialog [type=search]:focus');
  await host.keyboard.type('headphones');
  const outputs = await host.waitForSelector('::-p-aria([name="Output Device"][role="combobox"])');
  const names = () => outputs?.$$eval('option', (options) => options.map(({ label }) => label));
  await expect.poll(names, patiently).toEqual(['System default', 'Booth', 'Stage']);
  await outputs?.focus();
  await host.keyboard.type('Stage');
  await host.locator('::-p-aria(Save preferences)').click();
  await host.waitForFunction(() => !document.querySelector('dialog'));
  expect(JSON.parse(readFileSync(join(profile, 'settings.json'), 'utf8')).audioOutputId).not.toBe('');

  await host.locator('[aria-label="Play/Pause"]').click();
  await expect.poll(() => sound.loudness('Stage'), patiently).toBeGreaterThan(0.01);
  expect(await sound.loudness('Booth')).toBe(0);
  expect(await app.quit()).toBe(0);
});
