import { randomUUID } from 'node:crypto';
import { type AddedMissingSong, collections } from '../../bridges/collections.ts';
import type { Answers } from '../../bridges/members.ts';
import { visibleVersions } from '../../domain/show/allowed-versions.ts';
import { type MissingSongInput, normalizeMissingRequest } from '../../domain/songs/missing-song.ts';
import type { Running } from '../running.ts';
import { requestsOf } from './missing-songs.ts';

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
      if (!song) return { ok: false, error: 'Enter a singer and song title within the length limits.' };
      addMissingSong(running, song);
      return { ok: true };
    },
    setMissingSongStatus: (id, expected, next) => {
      const isChanged = running.store.setMissingSongStatus(id, expected, next);
      if (isChanged) tellOfMissingSongs(running);
      return isChanged;
    },
  };
}

/** Somebody looked for a song that isn't in the library. */
export function addMissingSong(running: Running, song: MissingSongInput): void {
  running.store.addMissingSongRequest({ ...song, id: randomUUID(), createdAt: new Date().toISOString() });
  tellOfMissingSongs(running);
}

export function tellOfMissingSongs(running: Running): void {
  if (running.shuttingDown) return;
  const reviews = running.store.missingSongReviews();
  running.tellHost(collections.onMissingSongRequests, requestsOf(reviews));
  running.tellHost(collections.onMissingSongReviews, reviews);
}
