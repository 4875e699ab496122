/** What travels to a window to have its menus drawn there. */
export type DrawnMenuItem =
  | { readonly type: 'separator' }
  | (MenuText & {
      readonly type: 'submenu';
      readonly enabled: boolean;
      readonly items: readonly DrawnMenuItem[];
    })
  | DrawnCommand;

export interface DrawnCommand extends MenuText {
  readonly type: 'command' | 'checkbox' | 'radio';
  readonly enabled: boolean;
  readonly checked: boolean;
  /** As it is written in menus, for example "Ctrl+Q"; empty: none. */
  readonly keys: string;
  /** What the window itself obeys, for example "Control+KeyQ"; null: nothing. */
  readonly shortcut: string | null;
  /** Done by the window itself, in the field that has the focus. */
  readonly edits: EditCommand | null;
}

interface MenuText {
  readonly label: string;
  /** Index of the letter that opens it together with Alt; null: none. */
  readonly letter: number | null;
}

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';

export interface DrawnMenuBar {
  readonly place: 'shown' | 'on-alt' | 'none';
  readonly items: readonly DrawnMenuItem[];
}

/** The labels from the outermost menu to the item: still right after the menu was rebuilt while it was open. */
export type MenuPath = readonly string[];
