import type { DrawnCommand, DrawnMenuItem, EditCommand, MenuPath } from '../shared/drawn-menu.ts';
import type { MenuItem, StandardRole } from './menus.ts';
import { shortcutText } from './menus-shortcuts.ts';

interface StandardItem {
  readonly label: string;
  /** Keys that the browser or the system obeys by itself. */
  readonly keys: string | null;
  readonly edits: EditCommand | null;
}

/**
 * Closing, minimising and quitting have no keys of their own: a slip of the hand must not end a show, and the host may
 * want the keys. What only macOS knows stands in the menu bar that macOS itself shows for the browser.
 */
function standardItem(role: StandardRole, platform: NodeJS.Platform): StandardItem | null {
  switch (role) {
    case 'undo':
      return { label: 'Undo', keys: 'Control+KeyZ', edits: 'undo' };
    case 'redo':
      return { label: 'Redo', keys: platform === 'win32' ? 'Control+KeyY' : 'Control+Shift+KeyZ', edits: 'redo' };
    case 'cut':
      return { label: 'Cut', keys: 'Control+KeyX', edits: 'cut' };
    case 'copy':
      return { label: 'Copy', keys: 'Control+KeyC', edits: 'copy' };
    case 'paste':
      return { label: 'Paste', keys: 'Control+KeyV', edits: 'paste' };
    case 'select-all':
      return { label: 'Select All', keys: 'Control+KeyA', edits: 'selectAll' };
    case 'minimise':
      return { label: 'Minimize', keys: null, edits: null };
    case 'close':
      return { label: 'Close', keys: null, edits: null };
    case 'quit':
      return { label: platform === 'win32' ? 'Exit' : 'Quit', keys: null, edits: null };
    case 'services':
    case 'hide':
    case 'hide-others':
    case 'show-all':
      return null;
  }
}

/** "&" stands before the letter that Alt underlines; "&&" is an "&". */
function readLabel(written: string): { readonly label: string; readonly letter: number | null } {
  const before = /^(?:[^&]|&&)*/.exec(written)?.[0] ?? '';
  const label = written.replaceAll(/&(.|$)/g, '$1');
  return { label, letter: before.length < written.length - 1 ? before.replaceAll('&&', '&').length : null };
}

function drawItem(item: MenuItem, platform: NodeJS.Platform): DrawnMenuItem | null {
  if (item.type === 'separator') return item;
  if (item.type === 'standard') {
    const standard = standardItem(item.role, platform);
    if (!standard) return null;
    const { label, keys, edits } = standard;
    const written = platform === 'darwin' ? (keys?.replace('Control', 'Meta') ?? null) : keys;
    const state = { type: 'command', enabled: true, checked: false, letter: null, shortcut: null } as const;
    return { ...state, label, keys: shortcutText(written, platform), edits };
  }
  if (item.type === 'submenu') {
    const { type, enabled } = item;
    return { type, enabled, ...readLabel(item.label), items: drawMenu(item.items, platform) };
  }
  const { type, enabled, checked, shortcut } = item;
  const keys = shortcutText(shortcut, platform);
  return { type, enabled, checked, ...readLabel(item.label), shortcut, keys, edits: null };
}

/** Lines at the ends and double lines, left over where an item is not for this system, are dropped. */
export function drawMenu(items: readonly MenuItem[], platform: NodeJS.Platform): readonly DrawnMenuItem[] {
  const drawn = items.map((item) => drawItem(item, platform)).filter((item) => item !== null);
  return drawn.filter(({ type }, index) => {
    const next = drawn[index + 1];
    return type !== 'separator' || (next && next.type !== 'separator' && drawn.slice(0, index).some(isNoLine));
  });
}
const isNoLine = ({ type }: DrawnMenuItem) => type !== 'separator';

/** The item of the template that the user chose by these labels; null: the menu has changed since. */
export function findItem(items: readonly MenuItem[], path: MenuPath, platform: NodeJS.Platform): MenuItem | null {
  const [label, ...below] = path;
  const found = items.find((item) => {
    const drawn = drawItem(item, platform);
    return drawn && drawn.type !== 'separator' && drawn.label === label && drawn.enabled;
  });
  if (!found || below.length === 0) return found ?? null;
  return found.type === 'submenu' ? findItem(found.items, below, platform) : null;
}

/** The menu after a choice: a check box changes its mark, a radio item takes it from its neighbours. */
export function moveMark(items: readonly DrawnMenuItem[], [label, ...below]: MenuPath): readonly DrawnMenuItem[] {
  const at = items.findIndex((item) => item.type !== 'separator' && item.label === label);
  const chosen = items[at];
  const replace = (change: (item: DrawnMenuItem, index: number) => DrawnMenuItem) => items.map(change);
  if (chosen?.type === 'submenu') {
    return replace((item) => (item === chosen ? { ...chosen, items: moveMark(chosen.items, below) } : item));
  }
  if (chosen?.type === 'checkbox') {
    return replace((item) => (item === chosen ? { ...chosen, checked: !chosen.checked } : item));
  }
  if (chosen?.type !== 'radio') return items;
  const isRadio = (item: DrawnMenuItem | undefined): item is DrawnCommand => item?.type === 'radio';
  const sameGroup = (index: number) => {
    const [from, to] = [Math.min(at, index), Math.max(at, index)];
    return items.slice(from, to + 1).every(isRadio);
  };
  return replace((item, index) => (isRadio(item) && sameGroup(index) ? { ...item, checked: item === chosen } : item));
}
