/*
 * Passes the requests for catalog rows and favourites on to the found songs.
 */
import type { foundSongs as channel } from '../../bridges/community-catalog.ts';
import type { Answers } from '../../bridges/members.ts';
import { isYouTubeId } from '../../domain/songs/streaming-source.ts';
import { isRecord } from '../../shared/record.ts';
import type { Uses } from '../services.ts';

export function foundSongsAnswers({
  foundSongs,
  songSources,
}: Uses<'foundSongs' | 'songSources'>): Answers<typeof channel> {
  return {
    async requestCatalogTrack(input) {
      const track = isRecord(input) && isRecord(input.track) ? input.track : {};
      // Has to come first: the request is answered in one go and can't wait for files. A bad id
      // skips the wait, and the input still goes on whole.
      if (isYouTubeId(track.youtubeId)) await songSources.ownFilesChecked(track.youtubeId);
      return foundSongs.requestCatalogTrack(input);
    },
    saveDiscoveredKjPick: foundSongs.saveKjPick,
  };
}
