/*
 * Connects the history export and the playlist transfer to the show, the file dialogs and the
 * channels of the host window. Both get their paths from one helper, which answers with the same
 * null for a dismissed dialog, a missing window and a shutdown or restart under way. The service
 * entry and the channel answers share the two objects made here, so an export, its status and its
 * cleanup meet the same state.
 */
import { exports } from '../../bridges/exports.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { FileDialogs, FileFilter } from '../../platform/dialogs.ts';
import type { AppWindow } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { HistoryExport } from './history-export.ts';
import { playlistForOthers, songsWithRecording } from './playlist-songs.ts';
import { PlaylistTransfer } from './playlist-transfer.ts';

const TABLES: readonly FileFilter[] = [{ name: 'CSV file', extensions: ['csv'] }];
const PLAYLISTS: readonly FileFilter[] = [{ name: 'Melvane playlist JSON', extensions: ['json'] }];

/** Takes its place among the services and answers the host window. */
export function startExports(channels: WindowChannels, running: Running, services: Services): void {
  const { reportFault } = running;

  /** Null also when the answer comes too late. */
  const ask = async (question: (files: FileDialogs, window: AppWindow) => Promise<string | null>) => {
    // A function, because it is asked twice: a dialog can stay open for minutes, and a shutdown or
    // restart may begin before it closes.
    const isOver = () => running.shuttingDown || services.underWay.has('restart');
    const { hostWindow } = running;
    if (hostWindow === null || isOver()) return null;
    const path = await question(running.desktop.files, hostWindow);
    // Reads `running.hostWindow` again, since the constant taken before the question would still
    // hold a window that has closed meanwhile.
    return running.hostWindow === null || isOver() ? null : path;
  };
  const askForName = (title: string, startAt: string, filters: readonly FileFilter[]) =>
    ask((files, window) =>
      files.saveAs(window, { title, button: 'Export', startAt, filters, askBeforeOverwrite: true }),
    );

  const history = new HistoryExport({
    history: () => running.store.collections.snapshot().history,
    choose: () => askForName('Export shown history to a new CSV file', 'karaoke-history.csv', TABLES),
    reportFault,
  });
  const playlists = new PlaylistTransfer({
    pickExport: () => askForName('Export playlist to a new file', 'karaoke-playlist.qmr.json', PLAYLISTS),
    pickImport: () =>
      ask((files, window) =>
        files.openFile(window, {
          title: 'Preview a Melvane playlist',
          button: 'Preview',
          startAt: null,
          filters: PLAYLISTS,
        }),
      ),
    snapshot: (playlistId) => playlistForOthers(running, playlistId),
    candidates: (recordings) => songsWithRecording(running, recordings),
    apply(destination, versionIds) {
      const { store, state } = running;
      // Singers and versions are read when the playlist is applied, not when it is previewed, so
      // changes made in between count.
      const singers = state.singers.filter(({ archived }) => !archived);
      // Ids the show doesn't know are dropped here, while the full list still goes to the store:
      // of three ids with one unknown, `versions` holds two and `versionIds` three.
      const versions = versionIds.flatMap((id) => byId.find(state.versions, id) ?? []);
      return store.importPlaylist(destination, versionIds, singers, versions);
    },
    now: () => Date.now(),
    reportFault,
  });

  services.exports = {
    async shutdown() {
      // Both shutdowns start at once, so neither is skipped when the other answers false.
      const ends = await Promise.all([history.shutdown(), playlists.shutdown()]);
      return ends.every((isClean) => isClean);
    },
  };

  channels.serve(exports.exportHistory, (filter) => history.start(filter));
  channels.serve(exports.historyExportStatus, () => history.status());
  channels.serve(exports.retryHistoryExportCleanup, () => history.retryCleanup());
  channels.serve(exports.exportPlaylist, (playlistId) => playlists.export(playlistId));
  channels.serve(exports.retryPlaylistExportCleanup, () => playlists.retryCleanup());
  channels.serve(exports.previewPlaylist, () => playlists.preview());
  channels.serve(exports.discardPlaylistPreview, (token) => playlists.discard(token));
  channels.serve(exports.applyPlaylist, (token, destination) => {
    // Applying changes the show, so a session choice under way holds it back too, which the
    // dialogs allow. The answer is a status and not an error, and the transfer isn't called.
    if (running.shuttingDown || services.underWay.has('restart', 'sessionChoice')) return { status: 'busy' };
    return playlists.apply(token, destination);
  });
}
