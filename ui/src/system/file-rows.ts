import { compareTexts } from '../../../src/domain/library/text-order.ts';
import type { DrawnFileDialog, FileTask, FolderView } from '../../../src/shared/drawn-files.ts';

export interface FileRow {
  readonly name: string;
  readonly isFolder: boolean;
}

type Filter = DrawnFileDialog['filters'][number];

/** In the order in which the dialog shows them. Sorting 50,000 names takes a moment: once for each folder. */
export function sortFolder(view: FolderView): FolderView {
  return { ...view, folders: view.folders.toSorted(compareTexts), files: view.files.toSorted(compareTexts) };
}

export function rowsOf(view: FolderView, task: FileTask, filter: Filter | null): readonly FileRow[] {
  const folders = view.folders.map((name) => ({ name, isFolder: true }));
  if (task === 'choose-folder') return folders;
  const endings = filter?.extensions.map((extension) => `.${extension.toLowerCase()}`) ?? ['.*'];
  const isShown = (name: string) =>
    endings.includes('.*') || endings.some((ending) => name.toLowerCase().endsWith(ending));
  return [...folders, ...view.files.filter(isShown).map((name) => ({ name, isFolder: false }))];
}

/** Says what is not there, and why it may be missing. */
export function emptySentence(view: FolderView, task: FileTask, filter: Filter | null): string {
  if (task === 'choose-folder') return 'There are no folders in here.';
  return filter && view.files.length > 0
    ? `There are no files of the kind “${filter.name}” in here.`
    : 'This folder is empty.';
}
