import type { CollectionsSnapshot, PlaylistAction } from '../domain/library/collections.ts';
import type { MissingSongInput, MissingSongStatus } from '../domain/songs/missing-song.ts';
import type { MissingSongRequest, MissingSongReview } from '../domain/songs/missing-song-review.ts';
import { listener, request } from './members.ts';

export type AddedMissingSong = { readonly ok: true } | { readonly ok: false; readonly error: string };

/** What the show's database holds beside the show: playlists, history, and the songs that were asked for in vain. */
export const collections = {
  getCollections: request<readonly [], CollectionsSnapshot>('host:get-collections'),
  mutateCollections: request<readonly [action: PlaylistAction], CollectionsSnapshot>('host:mutate-collections'),
  getMissingSongRequests: request<readonly [], readonly MissingSongRequest[]>('host:get-missing-song-requests'),
  addMissingSongRequest: request<readonly [song: MissingSongInput], AddedMissingSong>('host:add-missing-song-request'),
  onMissingSongRequests: listener<readonly [requests: readonly MissingSongRequest[]]>('host:missing-song-requests'),
  getMissingSongReviews: request<readonly [], readonly MissingSongReview[]>('host:get-missing-song-reviews'),
  /** False: the request isn't in the expected status any more. */
  setMissingSongStatus: request<readonly [id: string, expected: MissingSongStatus, next: MissingSongStatus], boolean>(
    'host:set-missing-song-status',
  ),
  onMissingSongReviews: listener<readonly [reviews: readonly MissingSongReview[]]>('host:missing-song-reviews'),
};
