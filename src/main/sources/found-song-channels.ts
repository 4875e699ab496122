import { foundSongs as channel } from '../../bridges/community-catalog.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveFoundSongs(channels: WindowChannels, { foundSongs }: Uses<'foundSongs'>): void {
  channels.answer('host', channel, {
    requestCatalogTrack: foundSongs.requestCatalogTrack,
    saveDiscoveredKjPick: foundSongs.saveKjPick,
  });
}
