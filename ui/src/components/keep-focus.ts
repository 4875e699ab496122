import { isPressed } from './press-focus.ts';

/**
 * As the `ref` of a region: the control that is disabled for a moment gets the focus back, and when it goes away, the one
 * that takes its place gets it. Otherwise nothing there would hear the keyboard, in a dialog not even Escape.
 */
export function keepFocus(region: HTMLElement | null): (() => void) | undefined {
  if (!region) return;
  let focused: HTMLElement | null = null;
  let place = 0;
  /** A field gives way to a field: the next button may be "Cancel". */
  const controlsLike = (control: HTMLElement) => [
    ...region.querySelectorAll<HTMLElement>(
      control.matches('input, select, textarea') ? 'input, select, textarea' : 'button, summary',
    ),
  ];
  const look = () => {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && region.contains(activeElement)) {
      focused = activeElement;
      place = controlsLike(focused).indexOf(focused);
    } else if (focused && activeElement === document.body) {
      const left = controlsLike(focused);
      const next = focused.isConnected ? focused : left[Math.min(place, left.length - 1)];
      // Until it can be used again.
      if (next?.matches(':disabled')) return;
      focused = null;
      next?.focus();
    }
  };
  // On its way to another control it isn't lost, though something may change meanwhile.
  const leave = ({ relatedTarget }: FocusEvent) => {
    if (relatedTarget instanceof Node && region.contains(relatedTarget)) focused = null;
  };
  // A press beside all controls wants none.
  const press = ({ target }: PointerEvent) => {
    if (target instanceof Node && !focused?.contains(target) && !isPressed(target)) focused = null;
  };
  region.addEventListener('focusin', look);
  region.addEventListener('focusout', leave);
  document.addEventListener('pointerdown', press, true);
  const observer = new MutationObserver(look);
  observer.observe(region, { childList: true, subtree: true, attributeFilter: ['disabled'] });
  return () => {
    region.removeEventListener('focusin', look);
    region.removeEventListener('focusout', leave);
    document.removeEventListener('pointerdown', press, true);
    observer.disconnect();
  };
}
