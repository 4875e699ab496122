import type { DrawnCommand, DrawnMenuBar, MenuPath } from '../../../src/shared/drawn-menu.ts';
import { create } from './elements.ts';
import { takeKeyboard } from './keyboard.ts';
import { withoutCase } from './letter-case.ts';
import { entriesFor, labelOf, type MenuEntry, stepFocus } from './menu-panel.ts';
import { type OpenMenu, openMenu } from './open-menu.ts';

export interface MenuBar {
  update(bar: DrawnMenuBar): void;
  items(): DrawnMenuBar['items'];
  /** As after Alt: the first menu has the focus and none is open. */
  enter(): void;
  /** Opens the menu whose underlined letter it is. */
  openByLetter(key: string): boolean;
  leave(): void;
}

export function createMenuBar(layer: HTMLElement, choose: (command: DrawnCommand, path: MenuPath) => void): MenuBar {
  const element = create('div', { class: 'bar', role: 'menubar', 'aria-label': 'Application menu', hidden: true });
  /** Under an open menu: a press beside it only closes it. */
  const shield = create('div', { class: 'shield', hidden: true });
  layer.append(shield, element);
  const root = layer.getRootNode();

  let bar: DrawnMenuBar = { place: 'none', items: [] };
  let titles: readonly MenuEntry[] = [];
  /** Gives keyboard and focus back; null: the bar is not in use. */
  let giveBack: (() => void) | null = null;
  let open: { readonly menu: OpenMenu; readonly title: MenuEntry } | null = null;
  let dragging = false;
  /** Whoever only looks into a menu with the mouse never meant to give the keyboard to the bar. */
  let byMouse = false;

  const draw = () => {
    titles = bar.items.flatMap((item) => {
      if (item.type === 'separator') return [];
      const title = create('div', { role: 'menuitem', 'aria-haspopup': 'menu', tabindex: -1 }, labelOf(item));
      title.ariaExpanded = 'false';
      title.ariaDisabled = String(!item.enabled);
      return [{ item, element: title }];
    });
    element.replaceChildren(...titles.map((title) => title.element));
    element.hidden = bar.place !== 'shown' && !giveBack;
    setPageInset(bar.place === 'shown' ? element.offsetHeight : 0);
  };

  const use = () => {
    if (giveBack) return;
    const before = document.activeElement;
    const giveKeysBack = takeKeyboard({ keyDown, typed() {} });
    giveBack = () => {
      giveKeysBack();
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
    element.hidden = false;
  };

  const closeMenu = () => {
    open?.menu.close();
    if (open) open.title.element.ariaExpanded = 'false';
    open = null;
    shield.hidden = true;
  };

  const leave = () => {
    closeMenu();
    dragging = false;
    byMouse = false;
    element.classList.remove('keyed');
    if (!giveBack) return;
    const focusReturns = giveBack;
    giveBack = null;
    focusReturns();
    draw();
  };

  const openTitle = (title: MenuEntry | undefined) => {
    if (!title || open?.title === title) return;
    use();
    closeMenu();
    title.element.focus();
    if (title.item.type !== 'submenu' || !title.item.enabled) return;
    title.element.ariaExpanded = 'true';
    const beside = title.element.getBoundingClientRect();
    const menu = openMenu(layer, title.item.items, title.item.label, { beside, side: 'below' }, (command, path) => {
      leave();
      choose(command, path);
    });
    open = { menu, title };
    shield.hidden = false;
  };

  const openByKey = (title: MenuEntry | undefined, from: 'ArrowDown' | 'ArrowUp') => {
    openTitle(title);
    open?.menu.keyDown(new KeyboardEvent('keydown', { key: from }));
  };

  const stepTitle = (by: number) => {
    const opened = open?.title;
    opened?.element.focus();
    closeMenu();
    stepFocus(titles, by);
    if (opened) openByKey(focusedTitle(), 'ArrowDown');
  };
  const focusedTitle = () => titles.find((title) => title.element.matches(':focus'));

  const keyDown = (event: KeyboardEvent) => {
    if (open?.menu.keyDown(event)) return;
    event.preventDefault();
    const { key } = event;
    if (key === 'ArrowLeft') stepTitle(-1);
    else if (key === 'ArrowRight') stepTitle(1);
    else if (key === 'Escape' && open && !byMouse) {
      const { title } = open;
      closeMenu();
      title.element.focus();
    } else if (key === 'Escape' || key === 'Tab' || key === 'Alt' || key === 'F10') leave();
    else if (key === 'ArrowDown' || key === 'Enter' || key === ' ') openByKey(focusedTitle(), 'ArrowDown');
    else if (key === 'ArrowUp') openByKey(focusedTitle(), 'ArrowUp');
    else if (key.length === 1) openByKey(entriesFor(titles, key)[0], 'ArrowDown');
  };

  const titleAt = (event: Event) =>
    titles.find((title) => event.target instanceof Node && title.element.contains(event.target));
  element.addEventListener('pointerdown', (event) => {
    const title = titleAt(event);
    event.preventDefault();
    if (!event.isTrusted || event.button !== 0) return;
    if (!title || open?.title === title) return leave();
    openTitle(title);
    dragging = true;
    byMouse = true;
  });
  element.addEventListener('pointermove', (event) => {
    if (open) openTitle(titleAt(event));
  });
  // Pressed on a title and let go on an item, as in menus of old.
  layer.addEventListener('pointerup', (event) => {
    if (dragging && event.isTrusted && event.target instanceof Element) open?.menu.pressed(event.target);
    dragging = false;
  });
  shield.addEventListener('pointerdown', (event) => {
    event.preventDefault();
    leave();
  });
  // With no menu open the press is meant for the page.
  addEventListener(
    'pointerdown',
    ({ target }) => {
      if (root instanceof ShadowRoot && target !== root.host) leave();
    },
    true,
  );
  // The user has gone to another window.
  addEventListener('blur', (event) => {
    if (event.target === window) leave();
  });

  return {
    update(next) {
      bar = next;
      if (!giveBack) return draw();
      // Menus don't come or go under the user's hands.
      for (const title of titles) {
        const now = bar.items.find((item) => item.type === 'submenu' && item.label === title.item.label);
        if (now?.type !== 'submenu') continue;
        title.item = now;
        title.element.ariaDisabled = String(!now.enabled);
        if (open?.title === title) open.menu.update(now.items);
      }
    },
    items: () => bar.items,
    enter() {
      if (bar.place === 'none' || titles.length === 0) return;
      use();
      element.classList.add('keyed');
      titles[0]?.element.focus();
    },
    openByLetter(key) {
      const title = titles.find(({ item }) => item.letter !== null && sameLetter(item.label.charAt(item.letter), key));
      if (!title || bar.place === 'none') return false;
      openByKey(title, 'ArrowDown');
      return true;
    },
    leave,
  };
}

const sameLetter = (one: string, other: string) => withoutCase(one) === withoutCase(other);

/**
 * The page lies below the bar. A layout that fills the window takes `calc(100vh - var(--menu-bar-height, 0px))` as its
 * height, and what sticks to the top of the window `top: var(--menu-bar-height, 0px)`.
 */
function setPageInset(height: number): void {
  const { style } = document.documentElement;
  style.setProperty('--menu-bar-height', `${height}px`);
  style.paddingTop = height === 0 ? '' : 'var(--menu-bar-height)';
}
