import { songRatings as channel } from '../../bridges/song-ratings.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

const LONGEST_PATH = 4096;

export function serveSongRatings(
  channels: WindowChannels,
  running: Running,
  { songRatings }: Uses<'songRatings'>,
): void {
  channels.answer('host', channel, {
    getSongRating: (versionId) => songRatings.rating(versionId),
    rateSong: (versionId, vote) => songRatings.rate(versionId, vote),
    async chooseRatingProfile() {
      const { hostWindow, desktop } = running;
      if (hostWindow === null || running.shuttingDown) return null;
      const file = await desktop.files.openFile(hostWindow, {
        title: 'Choose Private Rating Profile',
        button: 'Choose',
        startAt: null,
        filters: [{ name: 'Rating Profile JSON', extensions: ['json'] }],
      });
      return running.shuttingDown ? null : file;
    },
    ratingProfileStatus(path) {
      const isPath = typeof path === 'string' && path.length <= LONGEST_PATH;
      return isPath ? songRatings.profileStatus(path) : { status: 'configuration-error' };
    },
  });
}
