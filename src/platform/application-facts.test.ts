import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { developmentFacts, findApplicationDataFolder } from './application-facts.ts';

test.each([
  ['linux', {}, '/home/ann/.config'],
  ['linux', { XDG_CONFIG_HOME: '/data/config' }, '/data/config'],
  ['linux', { XDG_CONFIG_HOME: 'not/absolute' }, '/home/ann/.config'],
  ['darwin', { XDG_CONFIG_HOME: '/data/config' }, '/home/ann/Library/Application Support'],
  ['win32', { APPDATA: 'D:\\Roaming' }, 'D:\\Roaming'],
] as const)('application data on %s with %o', (platform, environment, folder) => {
  expect(findApplicationDataFolder(platform, environment, '/home/ann')).toBe(folder);
});

test('a development run has its profile under the name of the package', () => {
  const facts = developmentFacts(resolve(import.meta.dirname, '../..'));
  expect(facts).toMatchObject({ packaged: false, packageName: 'tarnwick-melvane' });
  expect(facts.defaultProfileFolder.endsWith('tarnwick-melvane')).toBe(true);
});
