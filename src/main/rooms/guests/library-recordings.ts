import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { type RecordingKey, recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { remembered } from '../../../shared/remembered.ts';

/** The recordings that the library streams, and which version each of them is. */
export const libraryRecordings = remembered((versions: readonly LibraryVersion[]) => {
  const recordings = new Map<RecordingKey, LibraryVersion | 'several'>();
  for (const version of versions) {
    const key = recordingKeyFor(version.source, null);
    if (key !== null) recordings.set(key, recordings.has(key) ? 'several' : version);
  }
  return recordings;
});
