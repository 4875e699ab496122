import type { DrawnMessageBox } from '../shared/drawn-message-box.ts';
import type { AppWindow } from './platform.ts';

export interface MessageBox extends Omit<DrawnMessageBox, 'alone'> {
  /** A PNG or SVG file shown in place of the sign of the kind; null: none. */
  readonly picture: string | null;
}

export interface FileFilter {
  readonly name: string;
  /** Without the dot; "*" for all files. */
  readonly extensions: readonly string[];
}

export interface FileQuestion {
  readonly title: string;
  /** Text of the main button. */
  readonly button: string;
  /** A folder, or a file to begin with; null: where the user was last. */
  readonly startAt: string | null;
  readonly filters: readonly FileFilter[];
}

/** Every path is absolute. Null: the user gave up. No dialog creates or touches the chosen file. */
export interface FileDialogs {
  openFile(parent: AppWindow, question: FileQuestion): Promise<string | null>;
  /** In the order in which they were chosen. */
  openFiles(parent: AppWindow, question: FileQuestion): Promise<readonly string[] | null>;
  chooseFolder(parent: AppWindow, question: Omit<FileQuestion, 'filters'>): Promise<string | null>;
  saveAs(parent: AppWindow, question: FileQuestion & { readonly askBeforeOverwrite: boolean }): Promise<string | null>;
}
