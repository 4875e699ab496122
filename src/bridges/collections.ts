import type { CollectionsSnapshot, PlaylistAction } from '../domain/library/collections.ts';
import type { MissingSongInput, MissingSongStatus } from '../domain/songs/missing-song.ts';
import type { MissingSongRequest, MissingSongReview } from '../domain/songs/missing-song-review.ts';
import { recordListener, request } from './members.ts';

export type AddedMissingSong = { readonly ok: true } | { readonly ok: false; readonly error: string };

/** Playlists and history are long: only what changed of them travels. */
const SNAPSHOT = { record: 'host:collections' };
const onMissingSongRequests = recordListener<readonly MissingSongRequest[]>('host:missing-song-requests');
const onMissingSongReviews = recordListener<readonly MissingSongReview[]>('host:missing-song-reviews');

/** What the show's database holds beside the show: playlists, history, and the songs that were asked for in vain. */
export const collections = {
  getCollections: { ...request<readonly [], CollectionsSnapshot>('host:get-collections'), ...SNAPSHOT },
  mutateCollections: {
    ...request<readonly [action: PlaylistAction], CollectionsSnapshot>('host:mutate-collections'),
    ...SNAPSHOT,
  },
  getMissingSongRequests: {
    ...request<readonly [], readonly MissingSongRequest[]>('host:get-missing-song-requests'),
    record: onMissingSongRequests.channel,
  },
  addMissingSongRequest: request<readonly [song: MissingSongInput], AddedMissingSong>('host:add-missing-song-request'),
  onMissingSongRequests,
  getMissingSongReviews: {
    ...request<readonly [], readonly MissingSongReview[]>('host:get-missing-song-reviews'),
    record: onMissingSongReviews.channel,
  },
  /** False: the request isn't in the expected status any more. */
  setMissingSongStatus: request<readonly [id: string, expected: MissingSongStatus, next: MissingSongStatus], boolean>(
    'host:set-missing-song-status',
  ),
  onMissingSongReviews,
};
