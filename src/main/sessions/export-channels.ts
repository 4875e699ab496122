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
  channels.serve(members.exportHistory, (filter) => history.start(filter));
  channels.serve(members.historyExportStatus, () => history.status());
  channels.serve(members.retryHistoryExportCleanup, () => history.retryCleanup());
  channels.serve(members.exportPlaylist, (playlistId) => playlists.export(playlistId));
  channels.serve(members.retryPlaylistExportCleanup, () => playlists.retryCleanup());
  channels.serve(members.previewPlaylist, () => playlists.preview());
  channels.serve(members.discardPlaylistPreview, (token) => playlists.discard(token));
  channels.serve(members.applyPlaylist, (token, destination) => {
    if (running.shuttingDown || underWay.has('restart', 'sessionChoice')) return { status: 'busy' };
    return playlists.apply(token, destination);
  });
}
