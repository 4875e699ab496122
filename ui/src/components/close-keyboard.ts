/** Each press closes the phone's keyboard, which some phones leave open. */
export function closeKeyboardWithPresses(document: Document): void {
  document.addEventListener(
    'click',
    ({ target }) => {
      const isPress = target instanceof Element && target.closest('button') !== null;
      if (isPress && document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    },
    true,
  );
}
