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

export type MenuItem =
  | MenuCommand
  | { readonly type: 'separator' }
  | {
      readonly type: 'submenu';
      readonly label: string;
      readonly enabled: boolean;
      readonly items: readonly MenuItem[];
    };
