import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import styles from './menu.module.css';

export interface MenuProps {
  readonly label: string;
  /** Where it was asked for, in the window. */
  readonly x: number;
  readonly y: number;
  /** It moves up and to the left until this much lies inside the window. */
  readonly room: { readonly width: number; readonly height: number };
  readonly onClose: () => void;
  /** `MenuItem`, `<hr />`, or whatever else belongs there. */
  readonly children: ReactNode;
}

/** The menu of a row. Closes at Escape, at a press outside and when the focus leaves it; each item closes it itself. */
export function Menu({ label, x, y, room, onClose, children }: MenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  const left = Math.max(0, Math.min(x, innerWidth - room.width));
  const top = Math.max(0, Math.min(y, innerHeight - room.height));

  useLayoutEffect(() => {
    const before = document.activeElement;
    const element = menu.current;
    element?.showPopover();
    if (element) itemsOf(element)[0]?.focus();
    return () => {
      // A dialog that the choice opened has the focus by now, and keeps it.
      const isFree = document.activeElement === document.body || element?.contains(document.activeElement);
      if (isFree && before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, []);
  useEffect(() => {
    const press = (event: PointerEvent) => {
      if (event.target instanceof Node && !menu.current?.contains(event.target)) onClose();
    };
    addEventListener('pointerdown', press, true);
    return () => removeEventListener('pointerdown', press, true);
  }, [onClose]);

  const keyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.key === 'Escape' || event.key === 'Tab') {
      event.preventDefault();
      onClose();
      return;
    }
    const isVertical = event.key === 'ArrowDown' || event.key === 'ArrowUp';
    if (event.target instanceof HTMLInputElement && !isVertical) return;
    const items = itemsOf(event.currentTarget);
    const at = items.findIndex((item) => item.matches(':focus'));
    const places: Readonly<Record<string, number>> = {
      ArrowDown: at + 1,
      ArrowUp: Math.max(at - 1, -1),
      Home: 0,
      End: -1,
    };
    const place = places[event.key];
    if (place === undefined) return;
    event.preventDefault();
    const item = items.at(place % items.length);
    if (item instanceof HTMLInputElement) item.select();
    else item?.focus();
  };
  return createPortal(
    <div
      ref={menu}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      popover="manual"
      className={styles.menu}
      style={{ left, top, maxHeight: innerHeight - top - 8 }}
      onKeyDown={keyDown}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (relatedTarget && !currentTarget.contains(relatedTarget)) onClose();
      }}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
  );
}

export function MenuItem(props: ComponentProps<'button'>) {
  return <button type="button" role="menuitem" className={styles.item} {...props} />;
}

function itemsOf(menu: HTMLElement): readonly HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>(':is(button, input):enabled')];
}
