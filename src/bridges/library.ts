import type { LibraryMediaDetails } from '../domain/library/media-details.ts';
import { listener, request } from './members.ts';

export type { LibraryMediaDetails };

/** "choose" asks the host first whether it is files or a folder. */
export type ImportChoice = 'choose' | 'files' | 'folder';

export type ImportPhase = 'scanning' | 'hashing' | 'cancelling' | 'completed' | 'cancelled' | 'failed';

export interface ImportJobProgress {
  readonly jobId: string;
  readonly phase: ImportPhase;
  /** Every file or folder that was found to import, those that failed included. */
  readonly discovered: number;
  /** How many results there are. */
  readonly processed: number;
  readonly imported: number;
  readonly duplicates: number;
  readonly failed: number;
  readonly cancelled: number;
  readonly needsReview: number;
  readonly directoriesScanned: number;
  readonly skippedUnsupported: number;
  /** The file or folder in work. */
  readonly current: {
    readonly name: string;
    /** Both 0 until the file is being read. */
    readonly bytesRead: number;
    readonly bytesTotal: number;
    /** Which retry this is, after the file changed while it was read. */
    readonly retry?: number;
    /** A pair of lyrics and audio is being made into a video. */
    readonly converting?: true;
  } | null;
}

export interface ImportResultRow {
  readonly name: string;
  readonly kind: 'file' | 'directory';
  readonly outcome: 'imported' | 'duplicate' | 'failed' | 'cancelled';
  /** The file's name can be read in more than one way. */
  readonly needsReview: boolean;
  /** Why it failed or was cancelled. */
  readonly message?: string;
}

export interface ImportResultPage {
  readonly items: readonly ImportResultRow[];
  readonly offset: number;
  /** Null on the last page. */
  readonly nextOffset: number | null;
  readonly total: number;
}

/** By version id. */
export type LibraryMediaDetailsById = Readonly<Record<string, LibraryMediaDetails>>;

/** The most ids in one question for details. */
export const MAX_LIBRARY_METADATA_BATCH = 32;

export interface LibraryMediaEntry {
  /** The id of the version. */
  readonly id: string;
  /** Empty when the song has no file. */
  readonly filename: string;
  readonly folder: string;
}

/** One song, every song in the folder of a song, or every song below a folder that the host then chooses. */
export type LocalMediaRemoval = { readonly kind: 'file' | 'parent'; readonly id: string } | { readonly kind: 'folder' };

export type LibraryFileResult =
  | { readonly ok: true; readonly notice: string }
  | { readonly ok: true; readonly cancelled: true }
  | { readonly ok: false; readonly error: string };

/** "invalid": what lies there can't be a song. "unavailable": the drive didn't answer. */
export type MediaLocationReason = 'missing' | 'unavailable' | 'invalid';

export interface MediaReviewIssue {
  readonly versionId: string;
  readonly filename: string;
  readonly reason: MediaLocationReason;
}

export type MediaReviewResult =
  | { readonly status: 'busy' | 'cancelled' }
  | { readonly status: 'completed'; readonly checked: number; readonly issues: readonly MediaReviewIssue[] };

/** What a video's own tags say. Each may be missing. "changed": the file is no longer the one that was imported. */
export type EmbeddedMetadataResult =
  | { readonly status: 'ready'; readonly title: string | null; readonly artist: string | null }
  | { readonly status: 'unsupported' | 'busy' | 'cancelled' | 'changed' | 'tool-missing' | 'unavailable' };

export const library = {
  /** Null: the host gave up choosing. */
  importFiles: request<readonly [kind?: ImportChoice], ImportJobProgress | null>('host:import'),
  imports: {
    /** Null before the first import. */
    status: request<readonly [], ImportJobProgress | null>('host:import-status'),
    subscribe: listener<readonly [progress: ImportJobProgress]>('host:import-progress'),
    /** False: that import has ended. */
    cancel: request<readonly [jobId: string], boolean>('host:import-cancel'),
    results: request<readonly [jobId: string, offset: number, limit: number], ImportResultPage>('host:import-results'),
  },
  /** File names by version id. */
  getLibraryFilenames: {
    ...request<readonly [], Readonly<Record<string, string>>>('host:get-library-filenames'),
    record: 'host:library-filenames',
  },
  getLibraryMediaEntries: request<readonly [], readonly LibraryMediaEntry[]>('host:get-library-media-entries'),
  /** Version ids; null when the files could not be looked at now. */
  getMissingLocalMedia: {
    ...request<readonly [], readonly string[] | null>('host:get-missing-local-media'),
    record: 'host:missing-local-media',
  },
  /** Null: too many are being read; ask again later. */
  getLibraryMetadata: request<readonly [ids: readonly string[], dateOnly?: boolean], LibraryMediaDetailsById | null>(
    'host:get-library-metadata',
  ),
  /** Only `dateAdded`, which is quick. */
  getLibraryDates: {
    ...request<readonly [ids: readonly string[]], LibraryMediaDetailsById | null>('host:get-library-metadata'),
    append: [true],
  },
  /** Shows the song's file in its folder. */
  revealMedia: request<readonly [versionId: string], void>('host:reveal-media'),
  relinkMedia: request<readonly [versionId: string], LibraryFileResult>('host:relink-media'),
  removeLocalMedia: request<readonly [selection: LocalMediaRemoval], LibraryFileResult>('host:remove-local-media'),
  /** The id, a UUID, names the review for cancelling it. */
  reviewMedia: request<readonly [reviewId: string], MediaReviewResult>('host:review-media'),
  cancelMediaReview: request<readonly [reviewId: string], void>('host:cancel-media-review'),
  /** The second id, a UUID, names the reading for cancelling it. */
  readEmbeddedMetadata: request<readonly [versionId: string, requestId: string], EmbeddedMetadataResult>(
    'host:read-embedded-metadata',
  ),
  cancelEmbeddedMetadata: request<readonly [requestId: string], void>('host:cancel-embedded-metadata'),
};
