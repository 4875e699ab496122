/*
 * Passes the window's requests about song ratings on to `songRatings` and lets the host choose a
 * profile file. Ids and votes go through unchecked, because `SongRatings` checks them itself.
 */
import type { Answers } from '../../bridges/members.ts';
import type { songRatings as channel } from '../../bridges/song-ratings.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { chooseFile } from '../windows/choose-file.ts';

const LONGEST_PATH = 4096;

export function songRatingsAnswers(running: Running, { songRatings }: Uses<'songRatings'>): Answers<typeof channel> {
  return {
    getSongRating: (versionId) => songRatings.rating(versionId),
    rateSong: (versionId, vote) => songRatings.rate(versionId, vote),
    chooseRatingProfile: () =>
      chooseFile(running, 'Choose Private Rating Profile', [{ name: 'Rating Profile JSON', extensions: ['json'] }]),
    ratingProfileStatus(path) {
      // Anything but text of at most 4096 characters is answered here, before a file is looked
      // for.
      const isPath = typeof path === 'string' && path.length <= LONGEST_PATH;
      return isPath ? songRatings.profileStatus(path) : { status: 'configuration-error' };
    },
  };
}
