/*
 * Connects the export requests of the bridge to the history and playlist jobs, passing arguments
 * and answers through unchanged. Only applying a playlist has a condition of its own here.
 */
import type { exports as members } from '../../bridges/exports.ts';
import type { Answers } from '../../bridges/members.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

export function exportsAnswers(
  running: Running,
  { exports, underWay }: Uses<'exports' | 'underWay'>,
): Answers<typeof members> {
  const { history, playlists } = exports;
  return {
    exportHistory: (filter) => history.start(filter),
    historyExportStatus: () => history.status(),
    retryHistoryExportCleanup: () => history.retryCleanup(),
    exportPlaylist: (playlistId) => playlists.export(playlistId),
    retryPlaylistExportCleanup: () => playlists.retryCleanup(),
    previewPlaylist: () => playlists.preview(),
    discardPlaylistPreview: (token) => playlists.discard(token),
    applyPlaylist: (token, destination) => {
      // The playlist would change a show that is about to be left or exchanged, so it is refused
      // before the job begins.
      if (running.shuttingDown || underWay.has('restart', 'sessionChoice')) return { status: 'busy' };
      return playlists.apply(token, destination);
    },
  };
}
