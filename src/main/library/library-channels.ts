/*
 * Answers requests about the library and lyric pairs by checking their arguments at run time and
 * passing them to the services that do the work. What a bad argument leads to depends on the
 * request: metadata and import requests throw a Refusal, removing and relinking return a refused
 * result, and cancelling a review or an embedded reading does nothing. One LibraryOperations and
 * one LibraryMediaMetadata serve all requests made through the same set of answers, so what they
 * keep lasts from one request to the next.
 */
import { type LocalMediaRemoval, type library, MAX_LIBRARY_METADATA_BATCH } from '../../bridges/library.ts';
import type { lyricPairs } from '../../bridges/lyric-pairs.ts';
import type { Answers } from '../../bridges/members.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { shortString } from '../../shared/short-string.ts';
import type { Uses } from '../services.ts';
import { createLibraryFilenames, libraryMediaEntries, revealMedia } from './files/library-entries.ts';
import { relinkMedia } from './files/relink-song.ts';
import { removeLocalMedia } from './files/remove-songs.ts';
import type { LibraryImports } from './import/library-imports.ts';
import { libraryDetails } from './library-details.ts';
import { LibraryMediaMetadata } from './library-media-metadata.ts';
import { LibraryOperations, refused } from './library-operations.ts';
import type { LibraryRunning } from './library-running.ts';

export type LibraryServices = Uses<'embeddedMetadata' | 'libraryImports' | 'mediaReview' | 'mediaChecks' | 'underWay'>;

/** The host's own songs. */
export function libraryAnswers(
  running: LibraryRunning,
  { embeddedMetadata, libraryImports, mediaReview, mediaChecks, underWay }: LibraryServices,
): Answers<typeof library> {
  const operations = new LibraryOperations(running, underWay);
  // Made once here and not per request: it holds the count of running loads and the details
  // already read, and a new one each time would lose both.
  const metadata = new LibraryMediaMetadata();

  return {
    ...importAnswers(libraryImports),
    getLibraryMetadata(ids, dateOnly) {
      // Null and undefined count as false, so only a value that is present and not a boolean is
      // refused.
      const onlyDates = dateOnly ?? false;
      if (!isIdList(ids) || typeof onlyDates !== 'boolean') throw new Refusal('Invalid library metadata request.');
      return libraryDetails(running, metadata, ids, onlyDates);
    },
    getLibraryFilenames: createLibraryFilenames(running),
    getLibraryMediaEntries: () => libraryMediaEntries(running),
    revealMedia(versionId) {
      if (typeof versionId !== 'string') throw new Refusal('Song unavailable.');
      return revealMedia(running, versionId);
    },
    removeLocalMedia(input) {
      const selection = parseRemoval(input);
      return selection ? removeLocalMedia(running, operations, selection) : refused('Choose a local file or folder.');
    },
    relinkMedia: (versionId) =>
      typeof versionId === 'string'
        ? relinkMedia({ running, operations, mediaChecks, underWay }, versionId)
        : refused('Choose a saved local song from the library.'),
    getMissingLocalMedia: mediaReview.missing,
    // An id of the wrong shape gets an ordinary status and never reaches mediaReview.
    reviewMedia: (id) => (isReviewId(id) ? mediaReview.review(id) : { status: 'cancelled' }),
    cancelMediaReview(id) {
      if (isReviewId(id)) mediaReview.cancelReview(id);
    },
    readEmbeddedMetadata: (versionId, requestId) =>
      shortString(versionId) && isUuid(requestId)
        ? embeddedMetadata.read(versionId, requestId)
        : { status: 'unsupported' },
    cancelEmbeddedMetadata(requestId) {
      if (isUuid(requestId)) embeddedMetadata.cancel(requestId);
    },
  };
}

export function lyricPairsAnswers({ lyricPairImport }: Uses<'lyricPairImport'>): Answers<typeof lyricPairs> {
  // Runs while the answers are being built, so before a request through them can start a new
  // import.
  lyricPairImport.removeUnfinished();
  return {
    cdg: {
      status: () => lyricPairImport.status(),
      start: () => lyricPairImport.choose(),
      // An id that is no string gives false without a call to cancel.
      cancel: (id) => typeof id === 'string' && lyricPairImport.cancel(id),
    },
    chooseLyricBackdrop: () => lyricPairImport.chooseBackdrop(),
  };
}

function importAnswers({ importFiles, job }: LibraryImports): Pick<Answers<typeof library>, 'importFiles' | 'imports'> {
  return {
    importFiles(kind = 'files') {
      if (kind !== 'files' && kind !== 'folder' && kind !== 'choose') throw new Refusal('Invalid import type.');
      return importFiles(kind);
    },
    imports: {
      status: () => job.snapshot(),
      cancel(jobId) {
        if (!isJobId(jobId)) throw new Refusal('Invalid import.');
        return job.cancel(jobId);
      },
      results(jobId, offset, limit) {
        // Only the types are tested here, so page receives any number, negative or fractional ones
        // included.
        if (!isJobId(jobId) || typeof offset !== 'number' || typeof limit !== 'number') {
          throw new Refusal('Invalid import results request.');
        }
        return job.page(jobId, offset, limit);
      },
    },
  };
}

function isJobId(id: unknown): id is string {
  return typeof id === 'string' && id.length <= 128;
}

/**
 * A UUID in text form has 36 characters. Only that length is tested, unlike in isUuid, which looks
 * at every character.
 */
function isReviewId(id: unknown): id is string {
  return typeof id === 'string' && id.length === 36;
}

function isUuid(id: unknown): id is string {
  return typeof id === 'string' && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(id);
}

/**
 * An empty list passes, and so does one of exactly the maximum length. The length is compared
 * before the entries, so an oversized list is refused without going through it.
 */
function isIdList(ids: unknown): ids is readonly string[] {
  return (
    Array.isArray(ids) &&
    ids.length <= MAX_LIBRARY_METADATA_BATCH &&
    ids.every((id) => typeof id === 'string' && id.length >= 1 && id.length <= 200)
  );
}

/**
 * Builds a new object from the known fields, so other properties of the input go no further. A
 * folder needs no id and loses one that was sent: { kind: 'folder', id: 'x' } becomes { kind:
 * 'folder' }, while { kind: 'other', id: 'x' } gives null.
 */
function parseRemoval(input: unknown): LocalMediaRemoval | null {
  if (!isRecord(input)) return null;
  const { kind, id } = input;
  if (kind === 'folder') return { kind };
  return shortString(id) && (kind === 'file' || kind === 'parent') ? { kind, id } : null;
}
