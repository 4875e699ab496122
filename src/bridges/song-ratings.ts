import type { SongRating } from '../domain/songs/song-rating.ts';
import type { ServiceTrouble } from '../shared/service-trouble.ts';
import { request } from './members.ts';

export type RatingTrouble =
  | ServiceTrouble
  | 'forbidden'
  /** The host's private profile can't be read. */
  | 'configuration-error'
  /** Only who has a private profile may vote. */
  | 'configuration-required';

export type RatingAnswer =
  | {
      readonly status: 'ready';
      readonly rating: Pick<SongRating, 'average' | 'count' | 'ownVote'>;
      readonly canVote: boolean;
    }
  | { readonly status: RatingTrouble };

export type RatingProfileStatus =
  { readonly status: 'ready'; readonly canVote: boolean } | { readonly status: RatingTrouble };

/** From 1 to 10 stars. The host's own files are rated on this computer, all others with everybody who has them. */
export const songRatings = {
  getSongRating: request<readonly [versionId: string], RatingAnswer>('host:rating-lookup'),
  /** Null takes the host's vote back. */
  rateSong: request<readonly [versionId: string, vote: number | null], RatingAnswer>('host:rating-vote'),
  /** Null: the host chose none. Nothing is saved. */
  chooseRatingProfile: request<readonly [], string | null>('host:rating-choose-profile'),
  /** Of a profile that isn't saved yet; empty: of the usual one. */
  ratingProfileStatus: request<readonly [path: string], RatingProfileStatus>('host:rating-profile-status'),
};
