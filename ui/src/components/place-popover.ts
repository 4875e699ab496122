import type { Size } from './place-tip.ts';

export interface PopoverWish {
  readonly width: number;
  /** "start": their left edges meet; "end": their right ones. */
  readonly align: 'start' | 'end' | 'center';
  readonly preferAbove: boolean;
}

export interface PopoverPlace {
  readonly left: number;
  readonly width: number;
  readonly maxHeight: number;
  /** One of the two holds it: from the upper edge of the window, or from the lower one. */
  readonly top: number | null;
  readonly bottom: number | null;
}

const EDGE = 8;
const GAP = 6;
/** Enough for a popover on its wanted side, even when the other one has more. */
const ROOM_ABOVE = 240;
const ROOM_BELOW = 140;

export function placePopover(anchor: DOMRectReadOnly, view: Size, wish: PopoverWish): PopoverPlace {
  const width = Math.max(1, Math.min(wish.width, view.width - 2 * EDGE));
  const wanted = {
    start: anchor.left,
    end: anchor.right - width,
    center: anchor.left + (anchor.width - width) / 2,
  }[wish.align];
  const below = view.height - anchor.bottom;
  const above = wish.preferAbove
    ? anchor.top >= ROOM_ABOVE || anchor.top >= below
    : below < ROOM_BELOW && anchor.top > below;
  return {
    left: Math.max(EDGE, Math.min(wanted, view.width - width - EDGE)),
    width,
    maxHeight: Math.max(36, (above ? anchor.top : below) - EDGE - GAP),
    top: above ? null : anchor.bottom + GAP,
    bottom: above ? view.height - anchor.top + GAP : null,
  };
}

/** The popup has a fixed position. */
export function positionPopover(anchor: Element, popup: HTMLElement, wish: PopoverWish): void {
  const view = { width: innerWidth, height: innerHeight };
  const { left, width, maxHeight, top, bottom } = placePopover(anchor.getBoundingClientRect(), view, wish);
  Object.assign(popup.style, {
    inset: 'auto',
    left: `${left}px`,
    width: `${width}px`,
    maxHeight: `${maxHeight}px`,
    ...(top === null ? { bottom: `${bottom}px` } : { top: `${top}px` }),
  });
}

/** Also when something scrolls or the window changes, until the function that it gives is called. */
export function keepPopoverPlaced(anchor: Element, popup: HTMLElement, wish: PopoverWish): () => void {
  const place = () => positionPopover(anchor, popup, wish);
  place();
  addEventListener('resize', place);
  addEventListener('scroll', place, true);
  return () => {
    removeEventListener('resize', place);
    removeEventListener('scroll', place, true);
  };
}
