/*
 * Checks which profile folder is chosen from the facts about the application and an optional
 * folder from the command line. The rows share one packaged application and change only what their
 * case needs.
 */
import { expect, test } from 'vitest';
import { profileFolder } from './profile-folder.ts';

const facts = {
  packaged: true,
  packageName: 'tarnwick-melvane',
  applicationDataFolder: '/data',
  defaultProfileFolder: '/data/tarnwick-melvane',
  workingFolder: '/home/kim',
};

// `/data/./old` and `/data` joined with `old` are the same folder once normalised, so the fixed
// name takes the place of `old`.
test.each([
  ['the default', facts, null, '/data/tarnwick-melvane'],
  [
    'another package name',
    { ...facts, packageName: 'old', defaultProfileFolder: '/data/./old' },
    null,
    '/data/tarnwick-melvane',
  ],
  ['a folder that the system chose', { ...facts, defaultProfileFolder: '/else' }, null, '/else'],
  ['a relative path', facts, 'shows/friday', '/home/kim/shows/friday'],
  ['a development run', { ...facts, packaged: false, defaultProfileFolder: 'here' }, null, 'here'],
])('%s', (_, given, explicit, folder) => {
  expect(profileFolder(given, explicit)).toBe(folder);
});

test('without a place for application data nothing starts', () => {
  expect(() => profileFolder({ ...facts, applicationDataFolder: '' }, null)).toThrow(
    'Application data directory is unavailable.',
  );
});
