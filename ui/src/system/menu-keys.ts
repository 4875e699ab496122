/*
 * Turns key presses into menu commands or into a step into the menu bar while nothing has the
 * keyboard. A press is tried as a shortcut first, then as F10, then as Alt with a letter, and one
 * that matches is kept from the page. Alt alone can only be judged on release, so a flag carries
 * it from key down to key up.
 */
import type { DrawnCommand, DrawnMenuItem, MenuPath } from '../../../src/shared/drawn-menu.ts';
import type { IdleKeys } from './keyboard.ts';
import type { MenuBar } from './menu-bar.ts';

/** The characters of keys that lie elsewhere on other keyboards. */
const characters: Readonly<Record<string, string>> = { Equal: '=+', Minus: '-', Digit0: '0' };
const numberPad: Readonly<Record<string, string>> = { Equal: 'NumpadAdd', Minus: 'NumpadSubtract', Digit0: 'Numpad0' };

function isPressed(shortcut: string, event: KeyboardEvent): boolean {
  const parts = shortcut.split('+');
  const code = parts.pop() ?? '';
  const held = (name: string) => parts.includes(name);
  // Shift is left out here, since it may be needed just to type the character: “Control+Equal”
  // matches Ctrl with “=” and also Ctrl+Shift giving “+”.
  if (held('Control') !== event.ctrlKey || held('Alt') !== event.altKey || held('Meta') !== event.metaKey) return false;
  if (characters[code]?.includes(event.key) || numberPad[code] === event.code) return true;
  // Other keys go by their position on the keyboard, and Shift must match exactly.
  return code === event.code && held('Shift') === event.shiftKey;
}

interface Found {
  readonly command: DrawnCommand;
  readonly path: MenuPath;
}

/**
 * Searches depth first, so of two equal shortcuts the earlier item wins. A disabled submenu hides
 * the shortcuts of everything inside it. The path collects the labels from the bar down to the
 * item.
 */
function findShortcut(items: readonly DrawnMenuItem[], event: KeyboardEvent, above: MenuPath): Found | null {
  for (const item of items) {
    if (item.type === 'separator' || !item.enabled) continue;
    const path = [...above, item.label];
    if (item.type === 'submenu') {
      const found = findShortcut(item.items, event, path);
      if (found) return found;
    } else if (item.shortcut && isPressed(item.shortcut, event)) return { command: item, path };
  }
  return null;
}

/** The keys that reach the menu while it is closed: Alt alone, F10, Alt with a letter, and the items' shortcuts. */
export function createMenuKeys(bar: MenuBar, choose: (command: DrawnCommand, path: MenuPath) => void): IdleKeys {
  let onlyAlt = false;
  // Alt held for a click, for scrolling or for leaving the window is not meant for the menu.
  for (const type of ['pointerdown', 'wheel', 'blur']) {
    addEventListener(
      type,
      () => {
        onlyAlt = false;
      },
      { capture: true, passive: true },
    );
  }

  return {
    keyDown(event) {
      const modified = event.ctrlKey || event.shiftKey || event.metaKey;
      // Set anew by each key down: Alt then E clears it, and so does an Alt held long enough to
      // repeat.
      onlyAlt = event.key === 'Alt' && !modified && !event.repeat;
      const taken = () => {
        event.preventDefault();
        event.stopImmediatePropagation();
      };
      const found = findShortcut(bar.items(), event, []);
      if (found) {
        taken();
        choose(found.command, found.path);
      } else if (event.key === 'F10' && !modified && !event.altKey) {
        taken();
        bar.enter();
      } else if (event.altKey && !modified && event.key.length === 1 && bar.openByLetter(event.key)) taken();
    },
    keyUp(event) {
      if (event.key !== 'Alt' || !onlyAlt) return;
      onlyAlt = false;
      event.preventDefault();
      bar.enter();
    },
  };
}
