/*
 * Shows a menu at the last pointer position or, after a key press, at the focused element, and
 * answers with a promise. While it is open it holds the keyboard and lays a shield into the layer.
 * A choice, a press on the shield, a leaving key or the window losing focus each end it through
 * the same `close`, before the promise is answered.
 */
import type { DrawnCommand, DrawnMenuItem, MenuPath } from '../../../src/shared/drawn-menu.ts';
import { create } from './elements.ts';
import { takeKeyboard } from './keyboard.ts';
import type { MenuAnchor } from './menu-place.ts';
import { openMenu } from './open-menu.ts';

/** Where the user pointed last; null: the keyboard was used since. */
let pointer: { readonly x: number; readonly y: number } | null = null;

export function watchPointer(): void {
  const remember = (event: MouseEvent) => {
    pointer = { x: event.clientX, y: event.clientY };
  };
  // Capturing on the window sees the event before handlers further in can stop it.
  addEventListener('pointerdown', remember, true);
  addEventListener(
    'keydown',
    () => {
      pointer = null;
    },
    true,
  );
}

function anchor(): MenuAnchor {
  if (pointer) {
    const { x, y } = pointer;
    // A point is an anchor without size. At y = 700 in a window 768 high, a menu 200 high does not
    // fit below and opens upwards from 500.
    return { beside: { left: x, right: x, top: y, bottom: y }, side: 'below' };
  }
  const focused = document.activeElement ?? document.documentElement;
  return { beside: focused.getBoundingClientRect(), side: 'below' };
}

/** Completes when it is closed; null: nothing was chosen. */
export function popUpMenu(
  layer: HTMLElement,
  items: readonly DrawnMenuItem[],
): Promise<{ readonly command: DrawnCommand; readonly path: MenuPath } | null> {
  return new Promise((answer) => {
    const before = document.activeElement;
    const byKeyboard = pointer === null;
    const shield = create('div', { class: 'shield' });
    // Has to be read before the menu opens, since that moves the focus.
    const place = anchor();
    layer.append(shield);
    const close = () => {
      removeEventListener('blur', leaveWindow);
      menu.close();
      shield.remove();
      giveKeysBack();
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
    const giveUp = () => {
      close();
      answer(null);
    };
    const leaveWindow = (event: Event) => {
      if (event.target === window) giveUp();
    };
    addEventListener('blur', leaveWindow);
    // The first name is that of the pop-up menu itself and is left out of the answer.
    const menu = openMenu(layer, items, '', place, (command, [, ...path]) => {
      close();
      answer({ command, path });
    });
    const giveKeysBack = takeKeyboard({
      typed() {},
      keyDown(event) {
        if (menu.keyDown(event)) return;
        event.preventDefault();
        if (['Escape', 'Tab', 'Alt', 'F10'].includes(event.key)) giveUp();
      },
    });
    shield.addEventListener('pointerdown', (event) => {
      event.preventDefault();
      giveUp();
    });
    // No entry has the focus yet, so this step lands on the first one.
    if (byKeyboard) menu.keyDown(new KeyboardEvent('keydown', { key: 'ArrowDown' }));
  });
}
