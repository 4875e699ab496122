/*
 * Opens preferences over a real file in a fresh temporary folder and compares two views that may
 * differ: what this run uses and what the disk holds. A test starts without a file or writes one
 * first, then opens it as a start of the application would.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import type { SettingsPatch } from '../../domain/settings/settings.ts';
import { openPreferences } from './preferences.ts';

let folder = '';
let path = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-preferences-'));
  path = join(folder, 'settings.json');
});
afterEach(() => rmSync(folder, { recursive: true }));

const stored = () => JSON.parse(readFileSync(path, 'utf8'));

test('a new host is asked to set the application up, and is new until something was saved', () => {
  const preferences = openPreferences(path, true, false);
  expect(preferences).toMatchObject({ created: true, current: { hostSetupPending: true, localControlEnabled: true } });
  expect(stored()).toEqual(preferences.current);
  preferences.write({ ...preferences.current, hostHandle: 'the-pub', hostSetupPending: false });
  expect(preferences.created).toBe(false);
  // Even a packaged build asks no more: the stored handle rules the set-up out.
  expect(openPreferences(path, true, true)).toMatchObject({ created: false, current: { hostSetupPending: false } });
});

// A handle ends the set-up even where the file still calls it pending. Without one, a file that
// calls it finished is overruled in a packaged build, but holds in an unpackaged one.
test.each<[SettingsPatch, boolean, boolean]>([
  [{ hostHandle: 'the-pub', hostSetupPending: true }, true, false],
  [{ hostHandle: '', hostSetupPending: false }, true, true],
  [{ hostHandle: '', hostSetupPending: false }, false, false],
])('stored %j in a packaged build (%s): set-up %s', (patch, packaged, pending) => {
  writeFileSync(path, JSON.stringify({ ...DEFAULT_SETTINGS, ...patch }));
  expect(openPreferences(path, false, packaged).current.hostSetupPending).toBe(pending);
  expect(stored().hostSetupPending).toBe(pending);
});

test('a banner that is not meant for the launch is off, but not forgotten', () => {
  writeFileSync(path, JSON.stringify({ ...DEFAULT_SETTINGS, bannerEnabled: true, bannerOnLaunch: false }));
  expect(openPreferences(path, false, false).current.bannerEnabled).toBe(false);
  // The banner is switched off in memory, after the last write of the opening, so the file keeps
  // the host's choice.
  expect(stored().bannerEnabled).toBe(true);
});
