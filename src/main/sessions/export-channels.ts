import { exports as members } from '../../bridges/exports.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveExports(
  channels: WindowChannels,
  running: Running,
  { exports, underWay }: Uses<'exports' | 'underWay'>,
): void {
  const { history, playlists } = exports;
  channels.answer('host', members, {
    exportHistory: (filter) => history.start(filter),
    historyExportStatus: () => history.status(),
    retryHistoryExportCleanup: () => history.retryCleanup(),
    exportPlaylist: (playlistId) => playlists.export(playlistId),
    retryPlaylistExportCleanup: () => playlists.retryCleanup(),
    previewPlaylist: () => playlists.preview(),
    discardPlaylistPreview: (token) => playlists.discard(token),
    applyPlaylist: (token, destination) => {
      if (running.shuttingDown || underWay.has('restart', 'sessionChoice')) return { status: 'busy' };
      return playlists.apply(token, destination);
    },
  });
}
