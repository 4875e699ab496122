import type { DrawnCommand, DrawnMenuItem } from '../../../src/shared/drawn-menu.ts';
import { create, icon } from './elements.ts';
import { withoutCase } from './letter-case.ts';

export type MenuEntryItem = Exclude<DrawnMenuItem, { readonly type: 'separator' }>;

export interface MenuEntry {
  /** As it is now. */
  item: MenuEntryItem;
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

function drawCommand(element: HTMLElement, item: DrawnCommand): void {
  element.replaceChildren(labelOf(item));
  if (item.type !== 'command') element.setAttribute('aria-checked', String(item.checked));
  if (item.checked) element.prepend(icon('check'));
  if (item.keys) {
    element.setAttribute('aria-keyshortcuts', item.keys);
    element.append(create('kbd', { 'aria-hidden': 'true' }, item.keys));
  }
}

function drawSubmenu(element: HTMLElement, item: MenuEntryItem): void {
  element.ariaHasPopup = 'menu';
  element.replaceChildren(labelOf(item), icon('next'));
}

function drawEntry({ element, item }: MenuEntry): void {
  if (item.type === 'submenu') drawSubmenu(element, item);
  else drawCommand(element, item);
  element.ariaDisabled = String(!item.enabled);
}

export function drawMenu(items: readonly DrawnMenuItem[], name: string): MenuPanel {
  const entries: MenuEntry[] = [];
  const element = create('div', { class: 'menu', role: 'menu', 'aria-label': name, tabindex: -1 });
  for (const item of items) {
    if (item.type === 'separator') {
      element.append(create('hr', {}));
      continue;
    }
    const entry = { item, element: create('div', { role: roles[item.type], tabindex: -1 }) };
    if (item.type === 'submenu') entry.element.ariaExpanded = 'false';
    drawEntry(entry);
    element.append(entry.element);
    entries.push(entry);
  }
  const marked = entries.some(({ item }) => item.type === 'checkbox' || item.type === 'radio');
  element.classList.toggle('marked', marked);
  return { element, entries };
}

/** An open menu keeps its items, but what can be chosen in it and what is marked may change. */
export function redrawEntries(entries: readonly MenuEntry[], items: readonly DrawnMenuItem[]): void {
  for (const entry of entries) {
    const { type, label } = entry.item;
    const now = items.find((item) => item.type === type && item.label === label);
    if (!now || now.type === 'separator') continue;
    entry.item = now;
    drawEntry(entry);
  }
}

/** Focuses the entry that is a step away, from the last round to the first. */
export function stepFocus(entries: readonly MenuEntry[], by: number): void {
  const at = entries.findIndex(({ element }) => element.matches(':focus'));
  const next = at === -1 ? (by > 0 ? 0 : entries.length - 1) : (at + by + entries.length) % entries.length;
  entries[next]?.element.focus();
}

/** The entries that a typed letter means: by underlined letters, else by first letters; from the focused one on. */
export function entriesFor(entries: readonly MenuEntry[], key: string): readonly MenuEntry[] {
  const letter = withoutCase(key);
  const at = entries.findIndex(({ element }) => element.matches(':focus'));
  const fromHere = [...entries.slice(at + 1), ...entries.slice(0, at + 1)];
  const means = (index: (item: MenuEntryItem) => number | null) =>
    fromHere.filter(({ item }) => withoutCase(item.label.charAt(index(item) ?? -1)) === letter);
  const underlined = means((item) => item.letter);
  return underlined.length > 0 ? underlined : means(() => 0);
}
