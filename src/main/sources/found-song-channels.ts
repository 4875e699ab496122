import { foundSongs as channel } from '../../bridges/community-catalog.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveFoundSongs(
  channels: WindowChannels,
  { foundSongs, songSources }: Uses<'foundSongs' | 'songSources'>,
): void {
  channels.answer('host', channel, {
    async requestCatalogTrack(input) {
      await songSources.ownFilesChecked();
      return foundSongs.requestCatalogTrack(input);
    },
    saveDiscoveredKjPick: foundSongs.saveKjPick,
  });
}
