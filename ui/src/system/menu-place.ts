export interface MenuAnchor {
  readonly beside: Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;
  /** A menu of the bar and a pop-up menu open below their anchor, a submenu to its right. */
  readonly side: 'below' | 'right';
}

const edge = 4;

/** Puts the menu at its anchor, on the other side where there is more room, and never outside the window. */
export function placeMenu(menu: HTMLElement, { beside, side }: MenuAnchor): void {
  const { width, height } = menu.getBoundingClientRect();
  const within = (start: number, length: number, whole: number) =>
    Math.max(edge, Math.min(start, whole - length - edge));

  let left = side === 'below' ? beside.left : beside.right;
  let top = side === 'below' ? beside.bottom : beside.top - edge;
  if (side === 'right' && left + width > innerWidth - edge) left = beside.left - width;
  if (side === 'below' && top + height > innerHeight - edge && beside.top > innerHeight - beside.bottom) {
    top = beside.top - height;
  }
  menu.style.left = `${within(left, width, innerWidth)}px`;
  menu.style.top = `${within(top, height, innerHeight)}px`;
}
