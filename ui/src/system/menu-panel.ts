import type { DrawnCommand, DrawnMenuItem } from '../../../src/shared/drawn-menu.ts';
import { create, icon } from './elements.ts';

export type MenuEntryItem = Exclude<DrawnMenuItem, { readonly type: 'separator' }>;

export interface MenuEntry {
  readonly item: MenuEntryItem;
  readonly element: HTMLElement;
}

/** The items between two lines of one menu, or of the menu bar. */
export interface MenuPanel {
  readonly element: HTMLElement;
  readonly entries: readonly MenuEntry[];
}

const roles = {
  command: 'menuitem',
  checkbox: 'menuitemcheckbox',
  radio: 'menuitemradio',
  submenu: 'menuitem',
} as const;

/** The label, with the letter that Alt opens it with underlined. */
export function labelOf(item: MenuEntryItem): HTMLElement {
  const { label, letter } = item;
  if (letter === null) return create('span', { class: 'label' }, label);
  const underlined = create('u', {}, label.charAt(letter));
  return create('span', { class: 'label' }, label.slice(0, letter), underlined, label.slice(letter + 1));
}

function drawCommand(item: DrawnCommand): HTMLElement {
  const element = create('div', {}, labelOf(item));
  if (item.type !== 'command') element.setAttribute('aria-checked', String(item.checked));
  if (item.checked) element.prepend(icon('check'));
  if (item.keys) {
    element.setAttribute('aria-keyshortcuts', item.keys);
    element.append(create('kbd', { 'aria-hidden': 'true' }, item.keys));
  }
  return element;
}

function drawSubmenu(item: MenuEntryItem): HTMLElement {
  const element = create('div', { 'aria-haspopup': 'menu', 'aria-expanded': 'false' }, labelOf(item));
  element.append(icon('next'));
  return element;
}

export function drawMenu(items: readonly DrawnMenuItem[], name: string): MenuPanel {
  const entries: MenuEntry[] = [];
  const element = create('div', { class: 'menu', role: 'menu', 'aria-label': name, tabindex: -1 });
  for (const item of items) {
    if (item.type === 'separator') {
      element.append(create('hr', {}));
      continue;
    }
    const drawn = item.type === 'submenu' ? drawSubmenu(item) : drawCommand(item);
    drawn.role = roles[item.type];
    drawn.tabIndex = -1;
    if (!item.enabled) drawn.ariaDisabled = 'true';
    element.append(drawn);
    entries.push({ item, element: drawn });
  }
  const marked = entries.some(({ item }) => item.type === 'checkbox' || item.type === 'radio');
  element.classList.toggle('marked', marked);
  return { element, entries };
}

/** Focuses the entry that is a step away, from the last round to the first. */
export function stepFocus(entries: readonly MenuEntry[], by: number): void {
  const at = entries.findIndex(({ element }) => element.matches(':focus'));
  const next = at === -1 ? (by > 0 ? 0 : entries.length - 1) : (at + by + entries.length) % entries.length;
  entries[next]?.element.focus();
}

/** The entries that a typed letter means: by underlined letters, else by first letters; from the focused one on. */
export function entriesFor(entries: readonly MenuEntry[], key: string): readonly MenuEntry[] {
  const letter = key.toLocaleLowerCase();
  const at = entries.findIndex(({ element }) => element.matches(':focus'));
  const fromHere = [...entries.slice(at + 1), ...entries.slice(0, at + 1)];
  const means = (index: (item: MenuEntryItem) => number | null) =>
    fromHere.filter(({ item }) => item.label.charAt(index(item) ?? -1).toLocaleLowerCase() === letter);
  const underlined = means((item) => item.letter);
  return underlined.length > 0 ? underlined : means(() => 0);
}
