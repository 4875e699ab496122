/*
 * Keeps one menu template and its drawn form for the windows, and turns the labels chosen in a
 * window back into the item to perform. The choice is looked up in the template, moves a mark in
 * the drawn form if it has one, and then runs. Pop-up menus use the same lookup but leave this
 * shared state alone.
 */
import { isDeepStrictEqual } from 'node:util';
import type { DrawnMenuBar, DrawnMenuItem, MenuPath } from '../shared/drawn-menu.ts';
import { askUser } from './dialogs-asking.ts';
import type { MenuItem, StandardRole } from './menus.ts';
import { drawMenu, findItem, moveMark } from './menus-drawing.ts';
import type { AppWindow, Desktop, WindowOptions } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';

export interface MenuSurroundings {
  windows(): readonly AppWindow[];
  menuOf(window: AppWindow): WindowOptions['menu'];
  quit(): void;
  readClipboard(): Promise<string>;
}

/** The application's menu in all windows, and pop-up menus. */
export function createMenus(
  layer: SystemLayer,
  { windows, menuOf, quit, readClipboard }: MenuSurroundings,
): Pick<Desktop, 'setMenu' | 'popUpMenu'> {
  const { platform } = process;
  let template: readonly MenuItem[] = [];
  let drawn: readonly DrawnMenuItem[] = [];

  const show = (window: AppWindow) => {
    const place = menuOf(window);
    const bar: DrawnMenuBar = { place, items: place === 'none' ? [] : drawn };
    layer.tell(window, 'menu:bar', bar);
  };
  const perform = (window: AppWindow, item: MenuItem | null): unknown => {
    if (item?.type === 'standard') return performStandard(window, item.role, quit);
    if (!item || item.type === 'separator' || item.type === 'submenu') return null;
    return item.choose(window);
  };

  // A window that gets ready after setMenu fetches the current bar this way.
  layer.handle('menu:ready', show);
  layer.handle('clipboard-text', readClipboard);
  layer.handle('menu:choose', (window, path) => {
    if (!isMenuPath(path) || menuOf(window) === 'none') return null;
    const item = findItem(template, path, platform);
    // The marks move before choose runs, so a setMenu with the same marks finds nothing to redraw.
    if (item?.type === 'checkbox' || item?.type === 'radio') {
      drawn = moveMark(drawn, path);
      for (const each of windows()) show(each);
    }
    return perform(window, item);
  });

  return {
    setMenu(items) {
      // Replaced even when the drawing stays equal: the comparison below can't see new choose
      // functions.
      template = items;
      const next = drawMenu(items, platform);
      if (isDeepStrictEqual(next, drawn)) return;
      drawn = next;
      for (const window of windows()) show(window);
    },
    async popUpMenu(window, items) {
      const path = await askUser(layer, window, 'menu:pop-up', drawMenu(items, platform));
      if (isMenuPath(path)) await perform(window, findItem(items, path, platform));
    },
  };
}

/**
 * An empty array passes too, but findItem finds nothing for it.
 */
function isMenuPath(value: unknown): value is MenuPath {
  return Array.isArray(value) && value.every((label) => typeof label === 'string');
}

/**
 * The editing roles do nothing here; their drawn items carry an edit command instead.
 */
function performStandard(window: AppWindow, role: StandardRole, quit: () => void): unknown {
  if (role === 'minimise') return window.minimise();
  if (role === 'close') return window.close();
  if (role === 'quit') return quit();
  return null;
}
