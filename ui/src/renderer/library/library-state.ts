import type { ImportJobProgress } from '../../../../src/bridges/library.ts';
import { isImportActivePhase } from './import-texts.ts';

export type LibraryFilter =
  'all' | 'duets' | 'review' | 'missing-artist' | 'clean' | 'explicit' | 'unrated' | 'uncertain';

export interface LibraryState {
  readonly searchText: string;
  readonly libraryFilter: LibraryFilter;
  /** The key of the chosen host tag; empty: none. */
  readonly tagFilter: string;
  /** Chosen for now, in place of the one in the preferences. */
  readonly sortOverride: string | null;
  /** The highlighted result; empty: none. */
  readonly selectedResultId: string;
  /** Shown alone while nothing is searched; empty: none. */
  readonly revealedVersionId: string;

  /** By version id. */
  readonly fileNames: Readonly<Record<string, string>>;
  /** Version ids of local songs whose file is not where it was. */
  readonly missingMedia: ReadonlySet<string>;
  /** Another number: files were relinked or removed, so whatever was read of them is read again. */
  readonly mediaRevision: number;

  readonly importPickerOpen: boolean;
  /** Of the last import; null before the first. */
  readonly importProgress: ImportJobProgress | null;
  readonly importStatusFailed: boolean;
  /** A relink or a removal is running. */
  readonly fileOperationRunning: boolean;
}

export const INITIAL_LIBRARY_STATE: LibraryState = {
  searchText: '',
  libraryFilter: 'all',
  tagFilter: '',
  sortOverride: null,
  selectedResultId: '',
  revealedVersionId: '',
  fileNames: {},
  missingMedia: new Set(),
  mediaRevision: 0,
  importPickerOpen: false,
  importProgress: null,
  importStatusFailed: false,
  fileOperationRunning: false,
};

export const isImporting = ({ importProgress }: Pick<LibraryState, 'importProgress'>): boolean =>
  importProgress !== null && isImportActivePhase(importProgress.phase);
