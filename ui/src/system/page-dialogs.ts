/**
 * Follows the page's modal dialogs in the order in which they opened: everything outside the last one is dead to the
 * user. Tells it whenever one opens or closes; null: none is open.
 */
export function followPageDialogs(changed: (top: HTMLDialogElement | null) => void): void {
  let open: readonly HTMLDialogElement[] = [];

  const update = () => {
    const now = [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')];
    const before = open;
    open = [...open.filter((dialog) => now.includes(dialog)), ...now.filter((dialog) => !open.includes(dialog))];
    const top = open.at(-1) ?? null;
    // A dialog that is taken out of the page while it is open says nothing; the rest of the time the page's many
    // small changes need no look.
    removals.disconnect();
    if (top) removals.observe(document, { subtree: true, childList: true });
    if (open.length !== before.length || open.some((dialog, at) => dialog !== before[at])) changed(top);
  };
  const removals = new MutationObserver(() => {
    if (open.some((dialog) => !dialog.isConnected)) update();
  });
  new MutationObserver(update).observe(document, { subtree: true, attributeFilter: ['open'] });
}
