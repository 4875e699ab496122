/*
 * Answers what the host's pages ask about playlists and about songs that were missed in the
 * library. Each answer reads `running.store` when it is called, so none holds on to an earlier
 * store. Changes to playlists return the new snapshot to whoever asked, while changes to missing
 * songs are also told to the host window.
 */
import { randomUUID } from 'node:crypto';
import { type AddedMissingSong, collections } from '../../bridges/collections.ts';
import type { Answers } from '../../bridges/members.ts';
import { visibleVersions } from '../../domain/show/allowed-versions.ts';
import { type MissingSongInput, normalizeMissingRequest } from '../../domain/songs/missing-song.ts';
import type { Running } from '../running.ts';

export function collectionsAnswers(running: Running): Answers<typeof collections> {
  return {
    getCollections: () => running.store.collections.snapshot(),
    mutateCollections: (action) => {
      const { store, state } = running;
      // A blacklisted song may stay in a playlist: the policy of the show alone decides.
      store.collections.mutate(action, state.singers, visibleVersions(state));
      return store.collections.snapshot();
    },
    getMissingSongRequests: () => running.store.missingSongRequests(),
    getMissingSongReviews: () => running.store.missingSongReviews(),
    addMissingSongRequest: (value): AddedMissingSong => {
      const song = normalizeMissingRequest(value);
      // Input that can't be normalized comes back as a value with a sentence to show, not as an
      // exception, and nothing is stored.
      if (!song) return { ok: false, error: 'Enter a singer and song title within the length limits.' };
      addMissingSong(running, song);
      return { ok: true };
    },
    setMissingSongStatus: (id, expected, next) => {
      // False means that the store changed nothing; then no page is told, and the caller learns it
      // from the result.
      const isChanged = running.store.setMissingSongStatus(id, expected, next);
      if (isChanged) tellOfMissingSongs(running);
      return isChanged;
    },
  };
}

/** Somebody looked for a song that isn't in the library. */
export function addMissingSong(running: Running, song: MissingSongInput): void {
  // The id and the time are set here, after the spread, so they win over fields of the same name
  // in `song`.
  running.store.addMissingSongRequest({ ...song, id: randomUUID(), createdAt: new Date().toISOString() });
  tellOfMissingSongs(running);
}

/** The lists may be long: only a page that has asked for one hears what changes in it. */
export function tellOfMissingSongs(running: Running): void {
  const { hostWindow, shuttingDown, store } = running;
  if (shuttingDown || !hostWindow) return;
  const { onMissingSongRequests, onMissingSongReviews } = collections;
  if (hostWindow.holdsRecord(onMissingSongRequests.channel)) {
    running.tellHost(onMissingSongRequests, store.missingSongRequests());
  }
  if (hostWindow.holdsRecord(onMissingSongReviews.channel)) {
    running.tellHost(onMissingSongReviews, store.missingSongReviews());
  }
}
