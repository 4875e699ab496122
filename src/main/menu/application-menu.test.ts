/*
 * Follows the application menu through a fake desktop that keeps each menu it is given. The
 * helpers below walk the drawn items, so the test can choose one by its label and see which are
 * marked.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { MenuItem } from '../../platform/menus.ts';
import type { Desktop } from '../../platform/platform.ts';
import { runningTrial } from '../running.fixture.ts';
import { createApplicationMenu } from './application-menu.ts';

test('the menu is drawn anew when it changes, and marks what is stored, not what was asked for', () => {
  const { running, parts, services, close } = runningTrial();
  onTestFinished(close);
  const drawn: (readonly MenuItem[])[] = [];
  // Drawing a menu needs nothing of the desktop but `setMenu`.
  parts.desktop = { setMenu: (items) => void drawn.push(items) } as Partial<Desktop> as Desktop;
  const menu = createApplicationMenu(running, services, null, () => {});
  const marked = () => [...marks(drawn.at(-1) ?? [])];
  menu.refresh();
  menu.refresh();
  // The second refresh found equal inputs and drew nothing.
  expect(drawn).toHaveLength(1);
  expect(marked()).toContain('Follow System');

  // Nobody saves it: the host window may be busy.
  find(drawn[0] ?? [], 'Night')?.choose(null as never);
  // Choosing rebuilds the menu though its inputs are the same, which takes back a mark that the
  // window has already moved.
  expect(drawn).toHaveLength(2);
  expect(marked()).not.toContain('Night');

  // It has to be a new record: the menu compares the preferences by reference.
  running.writeSettings({ ...running.settings, appearance: 'night' });
  menu.refresh();
  expect(marked()).toContain('Night');
});

/**
 * Goes down into submenus and passes over items that carry no mark.
 */
function* commands(items: readonly MenuItem[]): Generator<Extract<MenuItem, { readonly checked: boolean }>> {
  for (const item of items) {
    if (item.type === 'submenu') yield* commands(item.items);
    else if ('checked' in item) yield item;
  }
}
const find = (items: readonly MenuItem[], label: string) => commands(items).find((item) => item.label === label);
const marks = (items: readonly MenuItem[]) =>
  commands(items)
    .filter(({ checked }) => checked)
    .map(({ label }) => label);
