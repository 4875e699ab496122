import { resolve } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findApplicationDataFolder, readApplicationFacts } from './application-facts.ts';

test.each([
  ['linux', {}, '/home/ann/.config'],
  ['linux', { XDG_CONFIG_HOME: '/data/config' }, '/data/config'],
  ['linux', { XDG_CONFIG_HOME: 'not/absolute' }, '/home/ann/.config'],
  ['darwin', { XDG_CONFIG_HOME: '/data/config' }, '/home/ann/Library/Application Support'],
  ['win32', { APPDATA: 'D:\\Roaming' }, 'D:\\Roaming'],
] as const)('application data on %s with %o', (platform, environment, folder) => {
  expect(findApplicationDataFolder(platform, environment, '/home/ann')).toBe(folder);
});

test('a packaged build is known by its resources, and has its profile under the name of the package', () => {
  const application = resolve(import.meta.dirname, '../..');
  const development = readApplicationFacts(application);
  expect(development).toMatchObject({ packaged: false, resourcesFolder: resolve(application, 'assets') });
  expect(development.defaultProfileFolder.endsWith('tarnwick-melvane')).toBe(true);
  vi.stubEnv('MELVANE_RESOURCES', '/opt/tarnwick-melvane/resources');
  const packaged = readApplicationFacts(application);
  vi.unstubAllEnvs();
  expect(packaged).toMatchObject({ packaged: true, resourcesFolder: '/opt/tarnwick-melvane/resources' });
});
