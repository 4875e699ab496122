/** The topmost menu or box: while one is open, the page sees no key and no typed text. */
export interface KeyReader {
  keyDown(event: KeyboardEvent): void;
  /** The text of its focused field has changed. */
  typed(): void;
}

/** Asked while no menu and no box is open. */
export interface IdleKeys {
  keyDown(event: KeyboardEvent): void;
  keyUp(event: KeyboardEvent): void;
}

const readers: KeyReader[] = [];

/** The window claims some keys for the application, but not while a menu or a box is open. */
function tellWindow(): void {
  Reflect.set(globalThis, 'systemLayerHasKeyboard', readers.length > 0);
}

/** Returns the function that gives the keyboard back. */
export function takeKeyboard(reader: KeyReader): () => void {
  readers.push(reader);
  tellWindow();
  return () => {
    const at = readers.indexOf(reader);
    if (at !== -1) readers.splice(at, 1);
    tellWindow();
  };
}

/** This script runs before the page's own, so its listeners on the window come first. What the browser itself would do with a key is prevented elsewhere. */
export function watchKeyboard(idle: IdleKeys): void {
  const held = new Set<string>();

  addEventListener(
    'keydown',
    (event) => {
      const reader = readers.at(-1);
      if (!reader && !(event.repeat && held.has(event.code))) {
        held.delete(event.code);
        if (event.isTrusted) idle.keyDown(event);
        return;
      }
      event.stopImmediatePropagation();
      held.add(event.code);
      const open = readers.length;
      if (reader && event.isTrusted && !event.isComposing) reader.keyDown(event);
      // The key that closes a box must not also press a button of the page, or close a dialog of the page.
      if (event.key === 'Escape' || readers.length !== open || !reader) event.preventDefault();
    },
    true,
  );
  addEventListener(
    'keyup',
    (event) => {
      // The page never saw this key go down.
      if (held.delete(event.code) || readers.length > 0) event.stopImmediatePropagation();
      else if (event.isTrusted) idle.keyUp(event);
    },
    true,
  );

  const text = ['keypress', 'beforeinput', 'input', 'compositionstart', 'compositionupdate', 'compositionend'];
  for (const type of [...text, 'cut', 'copy', 'paste']) {
    addEventListener(
      type,
      (event) => {
        const reader = readers.at(-1);
        if (!reader) return;
        event.stopImmediatePropagation();
        if (type === 'input' && event.isTrusted) reader.typed();
      },
      true,
    );
  }
}
