/*
 * Sets up the menus and boxes that are drawn over a page, as soon as the page has a root element.
 * Boxes and menus get a layer root each, because the menus' host moves between the document and a
 * page dialog while the boxes' host stays. Requests arriving over the connection open or update
 * them, and a chosen command is either an edit done in the page or a path sent back.
 */
import type { DrawnFileDialog } from '../../../src/shared/drawn-files.ts';
import type { DrawnCommand, DrawnMenuBar, DrawnMenuItem, MenuPath } from '../../../src/shared/drawn-menu.ts';
import type { DrawnMessageBox } from '../../../src/shared/drawn-message-box.ts';
import { connection } from './connection.ts';
import { edit } from './editing.ts';
import { create } from './elements.ts';
import fileDialogStyles from './file-dialog.css?inline';
import { showFileDialog } from './file-dialog.ts';
import { watchKeyboard } from './keyboard.ts';
import { createLayerRoot } from './layer-root.ts';
import menuStyles from './menu.css?inline';
import { createMenuBar } from './menu-bar.ts';
import { createMenuKeys } from './menu-keys.ts';
import messageBoxStyles from './message-box.css?inline';
import { measureMessageBox, showMessageBox } from './message-box.ts';
import { closeBoxes, raiseBoxes } from './modal.ts';
import { followPageDialogs } from './page-dialogs.ts';
import { popUpMenu, watchPointer } from './pop-up-menu.ts';

/** This script runs before the page has any element. */
function whenPageExists(start: () => void): void {
  const observer = new MutationObserver(() => {
    if (!document.documentElement) return;
    // Comes before `start`, so that a later change to the document's children can't set everything
    // up twice.
    observer.disconnect();
    start();
  });
  if (document.documentElement) start();
  else observer.observe(document, { childList: true });
}

function start(): void {
  const boxes = createLayerRoot(messageBoxStyles + fileDialogStyles);
  const menus = createLayerRoot(menuStyles);
  const top = create('div', { class: 'top', popover: 'manual' });
  menus.content.append(top);
  document.documentElement.append(boxes.host);

  const choose = ({ edits }: DrawnCommand, path: MenuPath) => {
    if (edits) void edit(edits);
    else connection.tell('menu:choose', path);
  };
  const bar = createMenuBar(top, choose);
  watchKeyboard(createMenuKeys(bar, choose));
  watchPointer();
  // "Select All" is meant for fields. What has no menu, such as the help, is there to be read and copied.
  addEventListener('selectstart', (event) => {
    if (event.target === document.body && bar.items().length > 0) event.preventDefault();
  });

  // The rest of the document is inert under a modal dialog, so the menus have to lie inside it to
  // be usable. Moving the host takes the popover out of the top layer, hence the new
  // `showPopover`. What is shown last lies on top there, so the boxes' turn comes after it.
  const placeMenus = (dialog: HTMLDialogElement | null) => {
    bar.leave();
    (dialog ?? document.documentElement).append(menus.host);
    top.showPopover();
    raiseBoxes();
  };
  followPageDialogs(placeMenus);
  placeMenus(null);

  connection.handle('menu:bar', (next: DrawnMenuBar) => bar.update(next));
  connection.handle('menu:pop-up', async (items: readonly DrawnMenuItem[]) => {
    const chosen = await popUpMenu(top, items);
    // Null goes back when nothing was chosen and also when the choice was an edit, which is done
    // below; a path means that the command is still to be carried out.
    if (!chosen?.command.edits) return chosen?.path ?? null;
    void edit(chosen.command.edits);
    return null;
  });
  connection.handle('message-box', (message: DrawnMessageBox) => showMessageBox(boxes, message));
  connection.handle('message-box:height', (message: DrawnMessageBox) => measureMessageBox(boxes, message));
  connection.handle('boxes:close', closeBoxes);
  connection.handle('files', (dialog: DrawnFileDialog) => showFileDialog(boxes, dialog));
  // Told last, so that whatever is sent in reply finds its handler in place.
  connection.tell('menu:ready', null);
}

whenPageExists(start);
