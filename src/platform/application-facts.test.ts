/*
 * Checks where the application looks for its folders and how it tells a packaged build from a
 * development run. The folder lookups get platform, environment and home as arguments, so all
 * platforms are tried on any machine. `readApplicationFacts` reads the real process, so there the
 * environment is stubbed.
 */
import { mkdirSync, mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findApplicationDataFolder, findCacheFolder } from '../machine/system-folders.ts';
import { findVideosFolder, readApplicationFacts } from './application-facts.ts';

// On Linux a relative or empty XDG value counts as none, and macOS doesn't heed these variables at
// all.
test.each([
  ['linux', {}, '/home/ann/.config', '/home/ann/.cache'],
  ['linux', { XDG_CONFIG_HOME: '/data/config', XDG_CACHE_HOME: '/data/cache' }, '/data/config', '/data/cache'],
  ['linux', { XDG_CONFIG_HOME: 'not/absolute', XDG_CACHE_HOME: '' }, '/home/ann/.config', '/home/ann/.cache'],
  ['darwin', { XDG_CONFIG_HOME: '/x' }, '/home/ann/Library/Application Support', '/home/ann/Library/Caches'],
  ['win32', { APPDATA: 'D:\\Roaming', LOCALAPPDATA: 'D:\\Local' }, 'D:\\Roaming', 'D:\\Local'],
] as const)('application data and cache on %s with %o', (platform, environment, data, cache) => {
  expect(findApplicationDataFolder(platform, environment, '/home/ann')).toBe(data);
  expect(findCacheFolder(platform, environment, '/home/ann')).toBe(cache);
});

// "$HOME/" is the home folder itself, which is no folder of videos, so the usual name is taken.
// The line about music shows that only the right entry is read.
test.each([
  ['linux', 'XDG_MUSIC_DIR="$HOME/Musik"\nXDG_VIDEOS_DIR="$HOME/Vidéos"\n', 'Vidéos'],
  ['linux', 'XDG_VIDEOS_DIR="$HOME/"\n', 'Videos'],
  ['linux', '', 'Videos'],
  ['darwin', '', 'Movies'],
] as const)('the folder of videos on %s, whose desktop says %j, is "%s"', (platform, list, expected) => {
  // `using` removes the folder when the test ends, even by a failed expectation.
  using home = mkdtempDisposableSync(join(tmpdir(), 'home-'));
  // With an empty environment the list of folders is looked for here, under the temporary home.
  mkdirSync(join(home.path, '.config'));
  if (list) writeFileSync(join(home.path, '.config/user-dirs.dirs'), list);
  expect(findVideosFolder(platform, {}, home.path)).toBe(join(home.path, expected));
});

test('a packaged build is known by its resources, and has its profile under the name of the package', () => {
  // Two folders up lies the package.json from which name and version are read.
  const application = resolve(import.meta.dirname, '../..');
  const development = readApplicationFacts(application);
  expect(development).toMatchObject({ packaged: false, resourcesFolder: resolve(application, 'assets') });
  expect(development.defaultProfileFolder.endsWith('tarnwick-melvane')).toBe(true);
  vi.stubEnv('MELVANE_RESOURCES', '/opt/tarnwick-melvane/resources');
  const packaged = readApplicationFacts(application);
  // Undone before the expectations, so that a failed one doesn't leave the variable to the next
  // test.
  vi.unstubAllEnvs();
  expect(packaged).toMatchObject({ packaged: true, resourcesFolder: '/opt/tarnwick-melvane/resources' });
});

test('started by a relative path, a packaged build knows its resources by their whole path', () => {
  vi.stubEnv('MELVANE_RESOURCES', './opt/resources');
  const { resourcesFolder } = readApplicationFacts(resolve(import.meta.dirname, '../..'));
  vi.unstubAllEnvs();
  // From a working folder /work, "./opt/resources" becomes /work/opt/resources.
  expect(resourcesFolder).toBe(join(process.cwd(), 'opt/resources'));
});
