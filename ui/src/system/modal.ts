import { focusAnew } from '../components/focus-anew.ts';
import { create } from './elements.ts';
import { type KeyReader, takeKeyboard } from './keyboard.ts';
import type { LayerRoot } from './layer-root.ts';

/** What the user did last is not lost: these are the boxes that are open, the topmost last. */
const open: { raise(): void; close(): void }[] = [];
let lastBox = 0;

/** The page has opened a dialog of its own above ours. */
export function raiseBoxes(): void {
  for (const box of open) box.raise();
}

/** Quitting has begun: the main process waits for no answer any more. */
export function closeBoxes(): void {
  for (const box of open.toReversed()) box.close();
}

export interface BoxWords {
  readonly title: HTMLElement;
  /** Read out together with the title; null: only the title is. */
  readonly text: HTMLElement | null;
}

export interface Box {
  readonly element: HTMLDialogElement;
  close(): void;
}

/** Opens a box above everything in the window and gives the focus back to where it was when it closes. */
export function openBox(
  root: LayerRoot,
  kind: { readonly role: 'dialog' | 'alertdialog'; readonly class: string },
  words: BoxWords,
  content: readonly HTMLElement[],
  keys: KeyReader,
): Box {
  const before = document.activeElement;
  const beforeInside = focusedIn(root);
  const number = ++lastBox;
  words.title.id = `box-${number}-title`;
  if (words.text) words.text.id = `box-${number}-text`;
  const attributes = {
    role: kind.role,
    class: `box ${kind.class}`,
    'aria-labelledby': words.title.id,
    'aria-describedby': words.text?.id ?? null,
    closedby: 'none',
    tabindex: -1,
  };
  const element = create('dialog', attributes, ...content);
  root.content.append(element);
  let lastFocus: HTMLElement | null = null;
  /**
   * The browser moves the focus of a box, too, when the page opens or closes a dialog. So this looks only after the page
   * has done its work and `raise` has put that right.
   */
  const followFocus = ({ relatedTarget }: FocusEvent) =>
    queueMicrotask(() => {
      const focused = focusedIn(root);
      if (element.contains(focused)) lastFocus = focused;
      // The page has taken it away.
      else if (relatedTarget === null && open.at(-1) === box) lastFocus?.focus();
    });
  element.addEventListener('focusin', followFocus);
  element.addEventListener('focusout', followFocus);
  element.showModal();
  const giveKeysBack = takeKeyboard({
    typed: () => keys.typed(),
    keyDown(event) {
      if (event.key === 'Tab') keepFocusInside(element, event);
      else keys.keyDown(event);
    },
  });
  const box = {
    raise() {
      const focused = lastFocus;
      element.close();
      element.showModal();
      focusAnew(focused);
    },
    close() {
      open.splice(open.indexOf(box), 1);
      giveKeysBack();
      element.close();
      element.remove();
      focusAnew(beforeInside ?? before);
    },
  };
  open.push(box);
  return { element, close: box.close };
}

export function focusedIn(root: LayerRoot): HTMLElement | null {
  const shadow = root.content.getRootNode();
  const focused = shadow instanceof ShadowRoot ? shadow.activeElement : null;
  return focused instanceof HTMLElement ? focused : null;
}

/** Past its last element Tab would leave the page for the browser. */
function keepFocusInside(element: HTMLElement, event: KeyboardEvent): void {
  const stops = [...element.querySelectorAll<HTMLElement>('button, input, select, [tabindex="0"]')].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.checkVisibility(),
  );
  const [first, last] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
  if (!last?.matches(':focus') && element.querySelector(':focus')) return;
  event.preventDefault();
  first?.focus();
}
