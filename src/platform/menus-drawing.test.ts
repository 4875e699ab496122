/*
 * Checks the menu functions that need no browser: drawing a template, finding the item behind a
 * drawn label, moving marks and writing shortcuts. The platform is an argument, so one run covers
 * the differences between systems on any machine.
 */
import { expect, test } from 'vitest';
import type { DrawnMenuItem } from '../shared/drawn-menu.ts';
import type { MenuCommand, MenuItem } from './menus.ts';
import { drawMenu, findItem, moveMark } from './menus-drawing.ts';
import { shortcutText } from './menus-shortcuts.ts';

const item = (label: string, type: MenuCommand['type'] = 'command', checked = false): MenuItem => ({
  type,
  label,
  enabled: true,
  checked,
  shortcut: null,
  choose() {},
});
const line: MenuItem = { type: 'separator' };
const labels = (items: readonly DrawnMenuItem[]) => items.map((each) => (each.type === 'separator' ? '-' : each.label));
const marks = (items: readonly DrawnMenuItem[]) =>
  items.flatMap((each) => ('checked' in each && each.checked ? each.label : []));

// Without "services" and "hide" there remain line, About, line, line, Quit, line. The first has no
// item before it, the third element is followed by another line, and the last has nothing after
// it.
test('items that this system lacks leave no doubled lines behind', () => {
  const menu: MenuItem[] = [
    { type: 'standard', role: 'services' },
    line,
    item('About'),
    line,
    { type: 'standard', role: 'hide' },
    line,
    { type: 'standard', role: 'quit' },
    line,
  ];
  expect(labels(drawMenu(menu, 'linux'))).toEqual(['About', '-', 'Quit']);
  expect(labels(drawMenu(menu, 'win32'))).toEqual(['About', '-', 'Exit']);
});

// In the second row "Save && E" stands before the marked letter and is drawn as "Save & E", eight
// characters, so the x has index 8.
test.each([
  ['&File', 'File', 0],
  ['Save && E&xit', 'Save & Exit', 8],
  ['Rhythm && Blues', 'Rhythm & Blues', null],
  ['Play / Pause', 'Play / Pause', null],
])('the label %s', (written, label, letter) => {
  const [drawn] = drawMenu([item(written)], 'linux');
  expect(drawn).toMatchObject({ label, letter });
  expect(findItem([item(written)], [label], 'linux')).toMatchObject({ label: written });
});

// The line ends the first radio group, so Blue keeps its mark when Day takes the one of Night.
test('a radio item takes the mark from its own group only; a check box changes its own', () => {
  const appearance = [item('Night', 'radio', true), item('Day', 'radio'), line, item('Blue', 'radio', true)];
  const panels = [item('Queue', 'checkbox', true), item('Preview', 'checkbox')];
  const view: MenuItem = { type: 'submenu', label: 'View', enabled: true, items: [...appearance, ...panels] };
  let drawn = drawMenu([view], 'linux');
  for (const label of ['Day', 'Queue', 'Preview']) drawn = moveMark(drawn, ['View', label]);
  expect(drawn[0]?.type === 'submenu' && marks(drawn[0].items)).toEqual(['Day', 'Blue', 'Preview']);
});

test.each([
  ['Control+Equal', 'linux', 'Ctrl+='],
  ['Control+Shift+KeyQ', 'win32', 'Ctrl+Shift+Q'],
  ['Shift+Meta+Digit0', 'darwin', '⇧⌘0'],
] as const)('%s on %s is written %s', (shortcut, platform, text) =>
  expect(shortcutText(shortcut, platform)).toBe(text),
);
