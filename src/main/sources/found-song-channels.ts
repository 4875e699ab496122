import { foundSongs as channel } from '../../bridges/community-catalog.ts';
import { isYouTubeId } from '../../domain/songs/streaming-source.ts';
import { isRecord } from '../../shared/record.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveFoundSongs(
  channels: WindowChannels,
  { foundSongs, songSources }: Uses<'foundSongs' | 'songSources'>,
): void {
  channels.answer('host', channel, {
    async requestCatalogTrack(input) {
      const track = isRecord(input) && isRecord(input.track) ? input.track : {};
      if (isYouTubeId(track.youtubeId)) await songSources.ownFilesChecked(track.youtubeId);
      return foundSongs.requestCatalogTrack(input);
    },
    saveDiscoveredKjPick: foundSongs.saveKjPick,
  });
}
