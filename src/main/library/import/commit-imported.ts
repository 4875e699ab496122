import { randomUUID } from 'node:crypto';
import { metadataFromPath } from '../../../domain/library/filename-metadata.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { HOST } from '../../show/apply-commands.ts';
import type { MediaRecord } from '../../store/media-rows.ts';
import { utcDay } from '../added-day.ts';
import { inspectMediaLocation } from '../files/media-location.ts';
import type { LibraryRunning } from '../library-running.ts';
import { localSong } from '../local-song.ts';
import type { DatedSong } from './gathered-songs.ts';
import type { CommittedSong, ImportLibrary, MetadataParsing } from './import-batch.ts';

export function importLibrary(running: LibraryRunning): ImportLibrary {
  return {
    isKnown: (fingerprint) => running.store.byFingerprint(fingerprint) !== null,
    async lostPath(fingerprint) {
      const known = running.store.byFingerprint(fingerprint);
      // The file of a song from elsewhere comes anew by itself.
      if (known === null || localSong(running.state, known.id) === null) return null;
      const reason = await inspectMediaLocation(known.path);
      return reason === 'missing' || reason === 'invalid' ? known.path : null;
    },
    commit: (songs, parsing) => commitImported(running, songs, parsing),
    reportFault: running.reportFault,
  };
}

/**
 * Brings songs of one folder into the library as it is now: from the search for duplicates to the saving nothing else
 * can happen. All are saved, and told of, together. Known songs that have lost their files get these: a library moves to
 * another folder or computer, with its stars, playlists and queue.
 */
function commitImported(
  running: LibraryRunning,
  songs: readonly DatedSong[],
  parsing: MetadataParsing,
): readonly CommittedSong[] {
  const { store } = running;
  const media = new Map<string, MediaRecord>();
  const moved = new Map<string, MediaRecord>();
  const before = running.state;
  // The rules see only the new songs: copying the whole library for each of them would take ever longer.
  let added: ShowState = { ...before, versions: [], receipts: [] };
  const outcomes = songs.map((song): CommittedSong => {
    const { path, fingerprint, lostPath, madeFrom } = song;
    const file = { path, fingerprint, ...(madeFrom && { sourcePath: madeFrom.sourcePath }) };
    const known = store.byFingerprint(fingerprint);
    if (known && known.path === lostPath && !moved.has(fingerprint)) {
      moved.set(fingerprint, { id: known.id, ...file });
      return { outcome: 'duplicate', needsReview: false, isPlayed: true };
    }
    if (known || media.has(fingerprint)) return { outcome: 'duplicate', needsReview: false, isPlayed: false };
    const id = randomUUID();
    const version = { id, ...versionOf(song, parsing) };
    const { state, outcome } = running.apply(added, [{ actor: HOST, command: { type: 'addVersion', version } }]);
    if (!outcome.ok) return { outcome: 'failed', needsReview: false, isPlayed: false };
    added = state;
    media.set(fingerprint, { id, ...file });
    return { outcome: 'imported', needsReview: version.metadataAmbiguous, isPlayed: true };
  });
  if (moved.size > 0) store.moveMedia([...moved.values()]);
  if (media.size > 0) {
    const state = {
      ...added,
      versions: byId.append(before.versions, added.versions),
      receipts: byId.append(before.receipts, added.receipts),
    };
    store.saveImportedMedia(state, [...media.values()], songs[0]?.importDirectory ?? null);
    running.install(state, []);
  } else if (moved.size > 0) running.broadcast();
  return outcomes;
}

function versionOf(
  { path, madeFrom, releaseDate, addedDate }: DatedSong,
  { metadataTemplates, metadataFormat }: MetadataParsing,
): Omit<LibraryVersion, 'id'> & { readonly metadataAmbiguous: boolean } {
  const { matchedTemplate, ambiguous, ...song } = metadataFromPath(
    madeFrom?.metadataPath ?? path,
    metadataTemplates,
    metadataFormat,
  );
  return {
    ...song,
    rating: 'unrated',
    localAddedDate: addedDate ?? utcDay(new Date()),
    ...(releaseDate !== null && { releaseDate }),
    ...(matchedTemplate !== null && { metadataTemplate: matchedTemplate }),
    metadataAmbiguous: ambiguous,
  };
}
