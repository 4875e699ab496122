import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { parseSettings } from './settings/parse-settings.ts';
import { parseShortcuts } from './settings/shortcuts.ts';
import { hasShowTypes } from './show/show-types.ts';
import { validState } from './show/valid-state.ts';

/**
 * As hosts have it on their disks. These files never change: where one of them is refused, or loses what the host chose,
 * nobody could go on with what he has.
 */
function stored(name: string) {
  return JSON.parse(readFileSync(join(import.meta.dirname, '../../test/fixtures/stored', name), 'utf8'));
}

test('stored preferences are read for ever (migrate-settings.ts brings them up to date)', () => {
  const { settingsVersion: _, ...chosen } = stored('settings.json');
  expect(parseSettings(stored('settings.json'))).toMatchObject(chosen);
});

test('stored shortcuts are read for ever', () => {
  expect(parseShortcuts(stored('keybindings.json'))).toMatchObject(stored('keybindings.json'));
});

test('a stored show is read for ever (what came later is optional in it)', () => {
  const show = stored('show.json');
  expect([hasShowTypes(show), validState(show, false)]).toEqual([true, true]);
});
