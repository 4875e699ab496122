import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { keepPopoverPlaced } from './place-popover.ts';

const LEAVING_MS = 150;

export interface PopoverLayer {
  /** Of the popup, an element with `popover="manual"`. */
  readonly id: string;
  /** The control that it belongs to. */
  readonly anchor: HTMLElement;
  readonly kind: 'info' | 'menu';
  /** An info tip that stays when the pointer leaves. */
  readonly pinned?: boolean;
  /** The last item of the menu gets the focus in place of the first. */
  readonly last?: boolean;
}

export interface PopoverLayers {
  /** At most one is open. */
  readonly active: PopoverLayer | null;
  show(layer: PopoverLayer): void;
  hide(restoreFocus?: boolean): void;
  cancelHide(): void;
  /** Soon, unless the pointer or the focus comes back. */
  scheduleHide(id: string): void;
}

/** Opens and places the popups of one panel: menus and info tips. */
export function usePopoverLayers(enabled: boolean): PopoverLayers {
  const [active, setActive] = useState<PopoverLayer | null>(null);
  const current = useRef(active);
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined);

  const activate = useCallback((layer: PopoverLayer | null) => {
    clearTimeout(hiding.current);
    current.current = layer;
    setActive(layer);
  }, []);

  useLayoutEffect(() => {
    const popup = enabled && active && document.getElementById(active.id);
    if (!popup) return;
    const { anchor, kind, last } = active;
    const stopPlacing = keepPopoverPlaced(anchor, popup, {
      width: kind === 'menu' ? 228 : 255,
      align: kind === 'menu' ? 'end' : 'center',
      preferAbove: false,
    });
    popup.showPopover();
    if (kind === 'menu') [...popup.querySelectorAll<HTMLElement>('button:enabled')].at(last ? -1 : 0)?.focus();
    return () => {
      stopPlacing();
      if (popup.isConnected) popup.hidePopover();
    };
  }, [enabled, active]);

  useEffect(() => {
    if (!enabled) return;
    const press = ({ target }: PointerEvent) => {
      const layer = current.current;
      if (!layer || !(target instanceof Node)) return;
      if (!layer.anchor.contains(target) && !document.getElementById(layer.id)?.contains(target)) activate(null);
    };
    addEventListener('pointerdown', press, true);
    return () => {
      removeEventListener('pointerdown', press, true);
      clearTimeout(hiding.current);
    };
  }, [enabled, activate]);

  return useMemo(
    () => ({
      active,
      show(layer) {
        const isHoverOverMenu = current.current?.kind === 'menu' && layer.kind === 'info' && !layer.pinned;
        if (!isHoverOverMenu) activate(layer);
      },
      hide(restoreFocus = false) {
        const anchor = current.current?.anchor;
        activate(null);
        if (restoreFocus && anchor?.isConnected) anchor.focus();
      },
      cancelHide: () => clearTimeout(hiding.current),
      scheduleHide(id) {
        clearTimeout(hiding.current);
        hiding.current = setTimeout(() => {
          const layer = current.current;
          if (layer?.id === id && !layer.pinned && !layer.anchor.matches(':focus-visible')) activate(null);
        }, LEAVING_MS);
      },
    }),
    [active, activate],
  );
}
