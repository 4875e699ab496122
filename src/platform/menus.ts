import type { AppWindow } from './platform.ts';

export interface MenuCommand {
  readonly type: 'command' | 'checkbox' | 'radio';
  /** With "&" before the letter that Alt underlines, where it has one. */
  readonly label: string;
  readonly enabled: boolean;
  readonly checked: boolean;
  /** Shown at the right, and obeyed in every window that has this menu; null: none. Written "Control+Shift+KeyQ". */
  readonly shortcut: string | null;
  choose(window: AppWindow): void;
}

/** Items that every desktop program has; the platform knows their labels, keys and work. */
export type StandardRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'select-all'
  | 'minimise'
  | 'close'
  | 'services'
  | 'hide'
  | 'hide-others'
  | 'show-all'
  | 'quit';

export type MenuItem =
  | MenuCommand
  | { readonly type: 'standard'; readonly role: StandardRole }
  | { readonly type: 'separator' }
  | {
      readonly type: 'submenu';
      readonly label: string;
      readonly enabled: boolean;
      readonly items: readonly MenuItem[];
    };
