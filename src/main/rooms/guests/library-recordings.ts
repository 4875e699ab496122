/*
 * Indexes the versions of a library by the key of their recording, leaving out those without a
 * source or a key.
 */
import type { LibraryVersion, StreamingSource } from '../../../domain/songs/library-version.ts';
import { type RecordingKey, recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { remembered } from '../../../shared/remembered.ts';

const recordingAt = remembered((source: StreamingSource) => recordingKeyFor(source, null));

/** The recordings that the library streams, and which version each of them is. */
export const libraryRecordings = remembered((versions: readonly LibraryVersion[]) => {
  const recordings = new Map<RecordingKey, LibraryVersion | 'several'>();
  for (const version of versions) {
    const key = version.source ? recordingAt(version.source) : null;
    // A second version with the same key turns the entry into 'several', and a third leaves it so.
    if (key !== null) recordings.set(key, recordings.has(key) ? 'several' : version);
  }
  return recordings;
});
