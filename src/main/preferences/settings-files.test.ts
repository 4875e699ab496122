/*
 * Runs the readers and writers of both preference files against a real temporary folder, because
 * permissions, leftover files and exact text are part of what they promise. The later tests go one
 * level up: the queue that keeps simultaneous changes from overwriting one another, and the save
 * that raises the show's revision before it writes. There the test supplies its own operations and
 * records the order in which they ran.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import { applySettingsPatch } from '../../domain/settings/parse-settings.ts';
import { DEFAULT_SHORTCUTS, SHORTCUT_ACTIONS } from '../../domain/settings/shortcuts.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import { readSettings, writeSettings } from './settings-file.ts';
import { SettingsUpdateQueue, saveWithDiscoveryRevision } from './settings-updates.ts';
import { readShortcuts, writeShortcuts } from './shortcuts-file.ts';

let folder: string;
let settingsPath: string;
let shortcutsPath: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'));
  settingsPath = join(folder, 'settings.json');
  shortcutsPath = join(folder, 'keybindings.json');
});
afterEach(() => rmSync(folder, { recursive: true }));

test('the first start writes the defaults, the next one reads them', () => {
  // Neither parent folder exists yet, so the first read has to make both.
  const path = join(folder, 'new', 'profile', 'settings.json');
  expect(readSettings(path, true)).toEqual({ ...DEFAULT_SETTINGS, localControlEnabled: true });
  // Without the second argument the default would be false; true can only have come from the file.
  expect(readSettings(path)).toEqual({ ...DEFAULT_SETTINGS, localControlEnabled: true });
  // The text is part of the promise: two spaces of indentation and a final newline. The flag `s`
  // lets the dot run across lines.
  expect(readFileSync(path, 'utf8')).toMatch(/^\{\n {2}"showQueueBetweenSongs": false,.+\}\n$/s);

  expect(readShortcuts(shortcutsPath)).toEqual(DEFAULT_SHORTCUTS);
  expect(Object.keys(JSON.parse(readFileSync(shortcutsPath, 'utf8')))).toEqual(SHORTCUT_ACTIONS.map(({ id }) => id));
  // The mask leaves just the permission bits: the owner may read and write, nobody else may do
  // anything.
  for (const file of [path, shortcutsPath]) expect(statSync(file).mode & 0o777).toBe(0o600);
});

test.each([
  ['{"appearance": "night"', /^Could not read settings at .*settings\.json: .*JSON/],
  ['\uFEFF{}', /^Could not read settings at .*settings\.json: .*JSON/],
  ['{"colour": 1}', /^Could not read settings at .*settings\.json: Unknown settings: colour$/],
])('preferences that read %j stop the start and stay as they are', (text, sentence) => {
  writeFileSync(settingsPath, text);
  expect(() => readSettings(settingsPath)).toThrow(sentence);
  expect(readFileSync(settingsPath, 'utf8')).toBe(text);
});

test('preferences that hold half of a character from before are mended', () => {
  // JSON.stringify writes the lone half as an escape, so it survives the file and comes back from
  // JSON.parse as half a character. In the name it becomes the replacement character; the id is
  // emptied instead, since a mended id would still match no output.
  writeFileSync(settingsPath, JSON.stringify({ audioOutputId: '\ud800', melvaneName: '\ud800 Friday' }));
  expect(readSettings(settingsPath)).toMatchObject({ audioOutputId: '', melvaneName: '\ufffd Friday' });
});

test('a write that fails leaves the old file and nothing else', () => {
  writeSettings(settingsPath, DEFAULT_SETTINGS);
  const before = readFileSync(settingsPath, 'utf8');
  // A volume of 2 is refused while parsing, before the file is touched.
  expect(() => writeSettings(settingsPath, { ...DEFAULT_SETTINGS, masterVolume: 2 })).toThrow('Invalid settings');

  // Root may write into a folder whatever its mode says, so the test has to give up that right for
  // a while, or EACCES would never come. Where the platform has no user ids, the optional calls do
  // nothing.
  const asNobody = process.getuid?.() === 0;
  chmodSync(folder, 0o555);
  if (asNobody) process.seteuid?.(65534);
  try {
    expect(() => writeSettings(settingsPath, { ...DEFAULT_SETTINGS, masterVolume: 0 })).toThrow('EACCES');
  } finally {
    // Root's rights come back first: the other user doesn't own the folder and couldn't restore
    // its mode, and then the clean-up would fail.
    if (asNobody) process.seteuid?.(0);
    chmodSync(folder, 0o755);
  }
  expect(readFileSync(settingsPath, 'utf8')).toBe(before);

  const blocked = join(folder, 'blocked');
  // A folder that isn't empty stands where the file should go, so the replacement fails at its
  // end. The listing shows that no temporary file stays behind.
  mkdirSync(join(blocked, 'inside'), { recursive: true });
  expect(() => writeSettings(blocked, DEFAULT_SETTINGS)).toThrow();
  expect(readdirSync(folder).sort()).toEqual(['blocked', 'settings.json']);
});

test('changes asked for at the same time all arrive, whatever fails between them', async () => {
  const queue = new SettingsUpdateQueue();
  let settings = readSettings(settingsPath);
  // The settings are read inside the operation, not when it is queued. With the pause between
  // reading and writing, changes that ran side by side would all start from the same settings, and
  // the last would wipe out the others.
  const change = (patch: unknown) =>
    queue.run(async () => {
      const next = applySettingsPatch(settings, patch);
      await nextTurn();
      settings = writeSettings(settingsPath, next);
      return settings;
    });
  const outcomes = await Promise.allSettled([
    change({ masterVolume: 0.5 }),
    change({ unknownA: 1, unknownB: 2 }),
    change({ appearance: 'night' }),
    queue.run(() => {
      // Thrown before there is a promise. It must reject this one change and leave the queue
      // running for the zoom after it.
      throw new Error('at once');
    }),
    change({ hostZoom: 120 }),
  ]);
  expect(outcomes.map((outcome) => (outcome.status === 'rejected' ? outcome.reason.message : 'saved'))).toEqual([
    'saved',
    'Unknown settings: unknownA, unknownB',
    'saved',
    'at once',
    'saved',
  ]);
  expect(readSettings(settingsPath)).toEqual({
    ...DEFAULT_SETTINGS,
    masterVolume: 0.5,
    appearance: 'night',
    hostZoom: 120,
  });
});

test('shortcuts that can no longer be read are laid aside by the next save, each time', () => {
  // The first text isn't JSON because of its last comma; the second is, but gives a key where a
  // list belongs. Both count as unreadable.
  for (const broken of ['{"search": ["F1"],}', '{"search": "F1"}']) {
    writeFileSync(shortcutsPath, broken);
    expect(() => readShortcuts(shortcutsPath)).toThrow(/^Could not read keyboard shortcuts at .*keybindings\.json: /);
    // The new shortcuts are checked before the old file is moved, so a refused save leaves the
    // broken text in its place.
    expect(() => writeShortcuts(shortcutsPath, { stop: ['Ctrl+KeyS'] })).toThrow('Invalid shortcut: Ctrl+KeyS');
    expect(readFileSync(shortcutsPath, 'utf8')).toBe(broken);
    // Modifiers are stored in a fixed order, whichever way they were given.
    expect(writeShortcuts(shortcutsPath, { stop: ['Shift+Control+KeyS'] }).stop).toEqual(['Control+Shift+KeyS']);
  }
  expect(readShortcuts(shortcutsPath).stop).toEqual(['Control+Shift+KeyS']);
  expect(readFileSync(`${shortcutsPath}.unreadable`, 'utf8')).toBe('{"search": ["F1"],}');
  expect(readFileSync(`${shortcutsPath}.unreadable-2`, 'utf8')).toBe('{"search": "F1"}');
  // The current file and the two laid aside. The second got a number of its own instead of
  // replacing the first.
  expect(readdirSync(folder)).toHaveLength(3);
});

test('the show has its new revision even when the preferences could not be written', () => {
  // Nothing here puts the new state in place of this one, so both saves start from the same
  // revision and arrive at the same next one.
  const state = createInitialState('show', 'epoch');
  const course: string[] = [];
  const save = (write: () => string) =>
    saveWithDiscoveryRevision(
      state,
      (next) => course.push(`saved ${next.revision}`),
      (next) => course.push(`current ${next.revision}`),
      write,
      () => {
        // The notice fails as well, yet the caller must still get the error of the write, here
        // `disk full`.
        course.push('told');
        throw new Error('nobody listens');
      },
    );
  expect(save(() => 'written')).toBe('written');
  expect(() =>
    save(() => {
      throw new Error('disk full');
    }),
  ).toThrow('disk full');
  const next = state.revision + 1;
  const begin = [`saved ${next}`, `current ${next}`];
  // The revision is saved and made current before the write in both runs; `told` stands there
  // once, for the write that failed.
  expect(course).toEqual([...begin, ...begin, 'told']);
});
