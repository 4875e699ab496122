/*
 * Builds what looks after the host's own songs and connects each request of the window with the
 * part that answers it. The two kinds of import and the media review are also put into `services`,
 * so other code reaches the very instances that the window uses. Values that come with import
 * requests are checked here at run time, before they reach the jobs.
 */
import { library } from '../../bridges/library.ts';
import { lyricPairs } from '../../bridges/lyric-pairs.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Services } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { libraryMediaEntries, revealMedia } from './files/library-entries.ts';
import { relinkMedia } from './files/relink-song.ts';
import { removeLocalMedia } from './files/remove-songs.ts';
import { createMediaReview } from './files/review-media.ts';
import { createSongImports, type SongImports } from './import/import-songs.ts';
import { libraryDetails } from './library-details.ts';
import { LibraryMediaMetadata } from './library-media-metadata.ts';
import { LibraryOperations } from './library-operations.ts';
import type { LibraryRunning } from './library-running.ts';
import { LyricPairImports } from './lyric-pairs/import-lyric-pairs.ts';

/** The host's own songs: takes its places among the services and answers the host window. */
export function startLibrary(channels: WindowChannels, running: LibraryRunning, services: Services): void {
  const { mediaChecks, underWay } = services;
  const lyricPairImports = new LyricPairImports(running, underWay);
  // Takes the conversion of the lyric pair imports, so those have to be made first.
  const imports = createSongImports(running, underWay, lyricPairImports.conversion);
  // Removing and relinking get the same instance, so both go through one set of operations.
  const operations = new LibraryOperations(running, underWay);
  const review = createMediaReview(running);
  services.libraryImports = imports;
  services.lyricPairImport = lyricPairImports;
  services.mediaReview = review;

  serveImports(channels, imports);
  serveLyricPairs(channels, lyricPairImports);
  // Made once, outside the handler, so that all requests for metadata share it.
  const metadata = new LibraryMediaMetadata();
  channels.serve(library.getLibraryMetadata, (ids, dateOnly) => libraryDetails(running, metadata, ids, dateOnly));
  channels.serve(library.getLibraryFilenames, () => Object.fromEntries(running.store.mediaFilenames()));
  channels.serve(library.getLibraryMediaEntries, () => libraryMediaEntries(running));
  channels.serve(library.revealMedia, (versionId) => revealMedia(running, versionId));
  channels.serve(library.removeLocalMedia, (selection) => removeLocalMedia(running, operations, selection));
  channels.serve(library.relinkMedia, (versionId) =>
    relinkMedia({ running, operations, mediaChecks, underWay }, versionId),
  );
  // These functions are handed over without their object, so they must not depend on `this`.
  channels.serve(library.getMissingLocalMedia, review.missing);
  channels.serve(library.reviewMedia, review.review);
  channels.serve(library.cancelMediaReview, review.cancelReview);
}

function serveImports(channels: WindowChannels, { importFiles, job }: SongImports): void {
  channels.serve(library.importFiles, (kind = 'files') => {
    // A missing kind has become "files" by now; null is not replaced by the default and is
    // refused.
    if (kind !== 'files' && kind !== 'folder' && kind !== 'choose') throw new Refusal('Invalid import type.');
    return importFiles(kind);
  });
  channels.serve(library.imports.status, () => job.snapshot());
  channels.serve(library.imports.cancel, (jobId) => {
    if (!isJobId(jobId)) throw new Refusal('Invalid import.');
    return job.cancel(jobId);
  });
  channels.serve(library.imports.results, (jobId, offset, limit) => {
    if (!isJobId(jobId) || typeof offset !== 'number' || typeof limit !== 'number') {
      throw new Refusal('Invalid import results request.');
    }
    return job.page(jobId, offset, limit);
  });
}

function serveLyricPairs(channels: WindowChannels, imports: LyricPairImports): void {
  channels.serve(lyricPairs.cdg.status, () => imports.status());
  channels.serve(lyricPairs.cdg.start, () => imports.choose());
  // An id that is no string gives false here, while cancelling a file import refuses it.
  channels.serve(lyricPairs.cdg.cancel, (id) => typeof id === 'string' && imports.cancel(id));
  channels.serve(lyricPairs.chooseLyricBackdrop, () => imports.chooseBackdrop());
}

function isJobId(id: unknown): id is string {
  // Tells only the form: an id of no existing job passes too, and is left to the job.
  return typeof id === 'string' && id.length <= 128;
}
