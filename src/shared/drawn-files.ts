export type FileTask = 'open-file' | 'open-files' | 'choose-folder' | 'save-as';

export interface FilePlace {
  readonly label: string;
  readonly path: string;
  readonly kind: 'home' | 'folder' | 'drive';
}

/** A folder as the dialog shows it. Names only: the main process alone makes paths of them. */
export interface FolderView {
  readonly path: string;
  /** From the root to the folder itself. */
  readonly trail: readonly { readonly name: string; readonly path: string }[];
  readonly folders: readonly string[];
  readonly files: readonly string[];
}

export interface DrawnFileDialog {
  readonly dialog: number;
  readonly task: FileTask;
  readonly title: string;
  readonly button: string;
  readonly filters: readonly { readonly name: string; readonly extensions: readonly string[] }[];
  readonly places: readonly FilePlace[];
  readonly view: FolderView;
  /** The name that is selected, or proposed for saving, at first. */
  readonly name: string;
}

export interface FolderRequest {
  readonly dialog: number;
  readonly folder: string;
  /** A folder in it; null: the folder itself. */
  readonly name: string | null;
  /** In place of the name: a path from there, or any other, as the user typed it. */
  readonly typed: string | null;
}

export interface NewFolderRequest {
  readonly dialog: number;
  readonly parent: string;
  readonly name: string;
}

/** What the user wants to end the dialog with. */
export interface FileChoice {
  readonly dialog: number;
  readonly folder: string;
  /** Names in that folder, in the order in which they were chosen. */
  readonly names: readonly string[];
  /** What was typed in place of choosing: a name or any path. */
  readonly typed: string | null;
  /** Index of the filter in force. */
  readonly filter: number;
  /** The user has agreed to replace the file. */
  readonly replace: boolean;
}

export type FileAnswer =
  | { readonly kind: 'folder'; readonly view: FolderView }
  | { readonly kind: 'refused'; readonly sentence: string }
  /** The file exists: may it be replaced? */
  | { readonly kind: 'exists'; readonly name: string }
  /** The dialog has what it wanted and closes. */
  | { readonly kind: 'done' };
