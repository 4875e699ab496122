/*
 * Keeps one open menu as a stack of levels, the outermost first, each submenu after the level that
 * holds its opener. Clicks, confirming keys and finished presses go through `activate`, which
 * opens a submenu or hands a command to `choose`. The stack is cut from a given depth to its end,
 * so a submenu does not outlive its parent. The page's own focus is the record of the current
 * entry, and key handling asks for it anew each time. Choosing does not close the menu: that is up
 * to whoever holds the returned object.
 */
import type { DrawnCommand, DrawnMenuItem, MenuPath } from '../../../src/shared/drawn-menu.ts';
import { drawMenu, entriesFor, type MenuEntry, type MenuPanel, redrawEntries, stepFocus } from './menu-panel.ts';
import { type MenuAnchor, placeMenu } from './menu-place.ts';

export interface OpenMenu {
  /** False: the key means nothing to a menu, or leads out of it: to the next menu of the bar, or away. */
  keyDown(event: KeyboardEvent): boolean;
  /** For a press that began on the menu bar and ends on an item. */
  pressed(element: Element): void;
  /** What can be chosen in it may have changed. */
  update(items: readonly DrawnMenuItem[]): void;
  close(): void;
}

interface Level extends MenuPanel {
  readonly name: string;
  readonly opener: MenuEntry | null;
}

const submenuDelay = 150;
const byPointer: FocusOptions = { preventScroll: true, focusVisible: false };

/** One menu with the submenus that are open beside it. */
export function openMenu(
  parent: HTMLElement,
  items: readonly DrawnMenuItem[],
  name: string,
  anchor: MenuAnchor,
  choose: (command: DrawnCommand, path: MenuPath) => void,
): OpenMenu {
  const levels: Level[] = [];
  let pending = 0;

  const open = (shown: readonly DrawnMenuItem[], title: string, opener: MenuEntry | null, at: MenuAnchor) => {
    const panel = drawMenu(shown, title);
    const level = { ...panel, name: title, opener };
    levels.push(level);
    parent.append(panel.element);
    // Placing measures the rendered panel, so it has to be in the page by now.
    placeMenu(panel.element, at);
    for (const entry of panel.entries) {
      entry.element.addEventListener('pointermove', () => hover(level, entry));
      entry.element.addEventListener('click', (event) => event.isTrusted && activate(level, entry));
    }
    // The panel takes the focus, not an entry: from here ArrowDown goes to the first entry and
    // ArrowUp to the last.
    panel.element.focus({ preventScroll: true });
    return level;
  };

  const closeFrom = (depth: number) => {
    for (const level of levels.splice(depth).reverse()) {
      level.element.remove();
      if (level.opener) level.opener.element.ariaExpanded = 'false';
    }
  };

  const openSubmenu = (level: Level, entry: MenuEntry) => {
    const depth = levels.indexOf(level) + 1;
    // A submenu that is already open stays as it is, along with what is open beyond it.
    if (entry.item.type !== 'submenu' || levels[depth]?.opener === entry) return levels[depth];
    closeFrom(depth);
    entry.element.ariaExpanded = 'true';
    const beside = entry.element.getBoundingClientRect();
    return open(entry.item.items, entry.item.label, entry, { beside, side: 'right' });
  };

  const hover = (level: Level, entry: MenuEntry) => {
    // Further moves over the same entry must not start the delay again.
    if (entry.element.matches(':focus')) return;
    entry.element.focus(byPointer);
    clearTimeout(pending);
    // The pointer may cross other items on its way into the submenu.
    pending = window.setTimeout(() => {
      const depth = levels.indexOf(level) + 1;
      // Depth 0 means that the level was closed during the delay, as `indexOf` then gives -1.
      if (depth === 0 || !entry.element.matches(':focus')) return;
      if (levels[depth]?.opener !== entry) closeFrom(depth);
      if (entry.item.type !== 'submenu' || !entry.item.enabled) return;
      openSubmenu(level, entry);
      // Opening has moved the focus into the new panel, but the pointer still rests on the opener.
      entry.element.focus(byPointer);
    }, submenuDelay);
  };

  const activate = (level: Level, entry: MenuEntry) => {
    const { item } = entry;
    if (!item.enabled) return;
    clearTimeout(pending);
    // The path names the menus from the outermost inwards, then the item: "PDF" in the submenu
    // "Export" of "File" gives ["File", "Export", "PDF"].
    if (item.type === 'submenu') openSubmenu(level, entry);
    else choose(item, [...levels.slice(0, levels.indexOf(level) + 1).map((each) => each.name), item.label]);
  };

  const focusedLevel = () => levels.findLast(({ element }) => element.matches(':focus-within')) ?? levels.at(-1);

  // A single match is entered at once. With several only the focus moves, and as the search starts
  // behind the focused entry, repeating the letter goes round them.
  const type = (level: Level, key: string) => {
    const [first, ...others] = entriesFor(level.entries, key);
    first?.element.focus();
    if (first && others.length === 0) enter(level, first);
  };
  const enter = (level: Level, entry: MenuEntry) => {
    activate(level, entry);
    if (entry.item.type === 'submenu' && entry.item.enabled) levels.at(-1)?.entries[0]?.element.focus();
  };

  open(items, name, null, anchor);

  return {
    keyDown(event) {
      const level = focusedLevel();
      if (!level) return false;
      const focused = level.entries.find(({ element }) => element.matches(':focus'));
      clearTimeout(pending);
      if (event.key === 'ArrowDown') stepFocus(level.entries, 1);
      else if (event.key === 'ArrowUp') stepFocus(level.entries, -1);
      else if (event.key === 'Home') level.entries[0]?.element.focus();
      else if (event.key === 'End') level.entries.at(-1)?.element.focus();
      else if (event.key === 'Enter' || event.key === ' ') {
        if (focused) enter(level, focused);
      } else if (event.key === 'ArrowRight' && focused?.item.type === 'submenu' && focused.item.enabled) {
        enter(level, focused);
      } else if ((event.key === 'ArrowLeft' || event.key === 'Escape') && level.opener) {
        // Closes the focused level and those beyond it. The outermost has no opener, so there both
        // keys fall through to false.
        closeFrom(levels.indexOf(level));
        level.opener.element.focus();
      } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) type(level, event.key);
      else return false;
      event.preventDefault();
      return true;
    },
    pressed(element) {
      for (const level of levels) {
        const entry = level.entries.find((each) => each.element.contains(element));
        if (entry) activate(level, entry);
      }
    },
    update(items) {
      // The order matters: redrawing a level puts the new item into the same entry object that the
      // next level holds as its opener.
      for (const { opener, entries } of levels) {
        // Its opener has just been brought up to date.
        redrawEntries(entries, opener?.item.type === 'submenu' ? opener.item.items : items);
      }
    },
    close() {
      clearTimeout(pending);
      closeFrom(0);
    },
  };
}
