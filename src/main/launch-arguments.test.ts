/*
 * Pins down how raw launch arguments become a first view, a session file, a switch value and the
 * arguments of the next process.
 */
import { expect, test } from 'vitest';
import {
  hasSwitch,
  launchSession,
  parseLaunchIntent,
  restartArguments,
  sessionLaunchFile,
  switchValue,
} from './launch-arguments.ts';

// Keybindings win over settings in either order. Nothing after `--` counts as a switch, so the
// fourth case is left with `--settings` alone.
test.each([
  [['--settings', '--keybindings'], 'keybindings'],
  [['--keybindings', '--settings'], 'keybindings'],
  [['show.zsn', '--settings'], 'preferences'],
  [['--settings', '--', '--keybindings'], 'preferences'],
  [['--', '--settings'], null],
  [['settings'], null],
] as const)('%j asks for %s', (launchArguments, intent) => {
  expect(parseLaunchIntent(launchArguments)).toBe(intent);
});

// The expected paths are POSIX ones. There `fileURLToPath` throws for an address with a host, such
// as `elsewhere`, and that counts as no session.
test.each([
  ['friday.json.zsn', '/home/kim/friday.json.zsn'],
  ['/media/Friday.ZSN', '/media/Friday.ZSN'],
  ['FILE:///media/friday%20night.zsn', '/media/friday night.zsn'],
  ['file://elsewhere/friday.zsn', null],
  ['-friday.zsn', null],
  ['', null],
  ['friday.json', null],
])('the argument "%s" names the session %s', (argument, file) => {
  expect(sessionLaunchFile(argument, '/home/kim')).toBe(file);
});

test('the first session file of a launch counts, from the folder of that launch', () => {
  expect(launchSession({ arguments: ['--settings', 'a.zsn', 'b.zsn'], workingFolder: '/shows' })).toBe('/shows/a.zsn');
});

test('switches with and without a value', () => {
  const launchArguments = ['--user-data-dir=first', '--user-data-dir=/tmp/a=b', '--after-show-restore', '--empty='];
  // The last of two equal switches wins, and only the text up to its first `=` is cut off, so
  // `a=b` stays whole.
  expect(switchValue(launchArguments, 'user-data-dir')).toBe('/tmp/a=b');
  expect(switchValue(launchArguments, 'empty')).toBeNull();
  expect(hasSwitch(launchArguments, 'after-show-restore')).toBe(true);
  expect(hasSwitch(launchArguments, 'user-data-dir')).toBe(false);
});

test('the next process gets the same arguments, without sessions and with one mark of a restored show', () => {
  const launch = {
    arguments: ['--user-data-dir=/shows', '--after-show-restore', 'friday.zsn', '--settings', 'file:///a%20b.ZSN'],
    workingFolder: '/home/kim',
  };
  // Relative names and file addresses are both dropped as sessions, and so is the old mark.
  expect(restartArguments(launch, false)).toEqual(['--user-data-dir=/shows', '--settings']);
  expect(restartArguments(launch, true)).toEqual(['--user-data-dir=/shows', '--settings', '--after-show-restore']);
});
