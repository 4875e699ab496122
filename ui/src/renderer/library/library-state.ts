import type { ImportJobProgress } from '../../../../src/bridges/library.ts';
import type { BrowseFacet } from '../../../../src/domain/library/browse-facet.ts';
import type { LibraryFilter } from '../../../../src/domain/library/library-view.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { isImportActivePhase } from './import-texts.ts';

/** Songs are looked through from one of them on, in place of a search by words. */
export interface Browse {
  /** Null: only the sources are chosen. */
  readonly facet: BrowseFacet | null;
  /** In place of the source filter of the preferences. */
  readonly sources: readonly SourceId[];
  /** What services are asked for. They know no brands: while one is looked through, what they had found stays. */
  readonly words: string;
}

/** Latest tracks that searches outside the library have found, by their identity. */
export interface RecentFinds {
  /** They no longer count with another one. */
  readonly scope: unknown;
  readonly rows: ReadonlyMap<string, SearchResultRow>;
}

export interface LibraryState {
  readonly searchText: string;
  /** Stands in the search field and is searched for in a moment; null: what is searched for stands there. */
  readonly typedText: string | null;
  readonly browse: Browse | null;
  /** The row whose brand will be browsed as soon as its file was read; empty: none. */
  readonly brandWantedOf: string;
  readonly recentFinds: RecentFinds;
  readonly libraryFilter: LibraryFilter;
  /** The key of the chosen host tag; empty: none. */
  readonly tagFilter: string;
  /** Chosen for now, in place of the one in the preferences. */
  readonly sortOverride: string | null;
  /** The highlighted result; empty: none. */
  readonly selectedResultId: string;
  /** The first result takes the focus as soon as it is there. */
  readonly resultsFocusWanted: boolean;
  /** Shown alone while nothing is searched; empty: none. */
  readonly revealedVersionId: string;
  /** The chosen columns or sources are being saved. */
  readonly columnsSaving: boolean;
  readonly sourceFiltersSaving: boolean;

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
  typedText: null,
  browse: null,
  brandWantedOf: '',
  recentFinds: { scope: null, rows: new Map() },
  libraryFilter: 'all',
  tagFilter: '',
  sortOverride: null,
  selectedResultId: '',
  resultsFocusWanted: false,
  revealedVersionId: '',
  columnsSaving: false,
  sourceFiltersSaving: false,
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
