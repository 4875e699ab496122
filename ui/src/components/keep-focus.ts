/**
 * As the `ref` of what lies in a dialog: when the control with the focus goes away, the one that takes its place gets it.
 * Otherwise nothing in the dialog would hear the keyboard, not even Escape.
 */
export function keepFocus(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return;
  const controls = () => [...element.querySelectorAll<HTMLElement>('button, input, textarea, summary')];
  let focused: HTMLElement | null = null;
  let place = 0;
  const look = () => {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && element.contains(activeElement)) focused = activeElement;
    if (!focused) return;
    if (focused.isConnected) {
      place = controls().indexOf(focused);
      return;
    }
    focused = null;
    if (activeElement !== document.body) return;
    const left = controls();
    left[Math.min(place, left.length - 1)]?.focus();
  };
  element.addEventListener('focusin', look);
  const observer = new MutationObserver(look);
  observer.observe(element, { childList: true, subtree: true });
  return () => {
    element.removeEventListener('focusin', look);
    observer.disconnect();
  };
}
