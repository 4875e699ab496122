/**
 * Keeps the browser from acting as a browser: its own keys, zoom, menus, dropped files, and leaving the page. The page
 * still gets every event, and finds it as if nobody had touched it. Windows get this function as source text.
 */
export function guardPage(): void {
  const onMac = navigator.platform.startsWith('Mac');
  const editing = /^([acvxyz]|Arrow(Left|Right|Up|Down)|Home|End|Backspace|Delete|Insert)$/i;
  const editingWithShift = /^([vz]|Arrow(Left|Right|Up|Down)|Home|End|Backspace|Delete|Insert)$/i;

  const preventUnseen = (event: Event) => {
    event.preventDefault();
    let prevented = false;
    Object.defineProperties(event, {
      defaultPrevented: { get: () => prevented },
      preventDefault: {
        value: () => {
          prevented = true;
        },
      },
    });
  };
  const browserWouldAct = (event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
    if (/^F\d+$/.test(key)) return !(altKey && key === 'F4');
    if (key === 'Escape') return shiftKey;
    // AltGr and Option type letters; Alt with Space is the window's own menu.
    if (event.getModifierState('AltGraph') || (altKey && (key === ' ' || (onMac && !ctrlKey && !metaKey))))
      return false;
    if (altKey) return true;
    return (ctrlKey || metaKey) && !(shiftKey ? editingWithShift : editing).test(key);
  };

  addEventListener('keydown', (event) => browserWouldAct(event) && preventUnseen(event), true);
  addEventListener('wheel', (event) => event.ctrlKey && preventUnseen(event), { capture: true, passive: false });
  addEventListener('contextmenu', preventUnseen, true);
  addEventListener('drop', preventUnseen, true);
  addEventListener('dragover', preventUnseen, true);
  addEventListener('dragover', (event) => {
    if (!event.defaultPrevented && event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
  // Turned into a question to the main process, which asks those who may refuse.
  addEventListener('beforeunload', (event) => event.preventDefault());
  Object.defineProperty(window, 'open', { value: () => null });
  window.navigation.addEventListener('navigate', (event) => {
    if (!event.hashChange && event.cancelable) event.preventDefault();
  });
}
