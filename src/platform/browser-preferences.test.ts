/*
 * Writes the preferences into an empty folder, then changes the file as a browser would and writes
 * them again, to show that only the window's place is touched.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writePreferences } from './browser-preferences.ts';

test('the browser opens its window where it stood last, and keeps all else that it has written', () => {
  const folder = mkdtempSync(join(tmpdir(), 'browser-preferences-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'Default/Preferences');
  const read = () => JSON.parse(readFileSync(file, 'utf8'));
  const name = 'app.melvane.localhost_/start';

  writePreferences(folder);
  const first = read();
  expect(first).toMatchObject({ extensions: { theme: { system_theme: 1 } } });
  // Without an earlier place the usual one is taken, with 650 as its left edge.
  expect(first.browser.app_window_placement[name]).toMatchObject({ left: 650, maximized: false });

  // The browser files the place under the name split at its dots. The second call has to copy it
  // to the whole name, in place of the 650 from the first.
  const stood = { left: 490, top: 336, right: 1110, bottom: 696, maximized: false };
  const written = {
    media: { device_id_salt: 'salt' },
    browser: {
      has_seen_welcome_page: true,
      app_window_placement: {
        ...first.browser.app_window_placement,
        app: { melvane: { 'localhost_/start': stood } },
      },
    },
  };
  writeFileSync(file, JSON.stringify(written));
  writePreferences(folder);
  written.browser.app_window_placement[name] = stood;
  expect(read()).toEqual(written);
});
