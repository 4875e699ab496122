/*
 * Gives the two kinds of export their access to the running show. Their ports read store and state
 * anew with each call, and both get a path from the host through one shared `ask`. That gives null
 * without a host window, or when a shutdown or restart has begun before the dialog or while it was
 * open. On shutdown, both are ended together.
 */
import { byId } from '../../domain/show/keyed-lists.ts';
import type { FileDialogs, FileFilter } from '../../platform/dialogs.ts';
import type { AppWindow } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import type { UnderWay } from '../under-way.ts';
import { HistoryExport } from './history-export.ts';
import { playlistForOthers, songsWithRecording } from './playlist-songs.ts';
import { PlaylistTransfer } from './playlist-transfer.ts';

const TABLES: readonly FileFilter[] = [{ name: 'CSV file', extensions: ['csv'] }];
const PLAYLISTS: readonly FileFilter[] = [{ name: 'Melvane playlist JSON', extensions: ['json'] }];

/** History and playlists written to files for others. */
export interface Exports {
  readonly history: HistoryExport;
  readonly playlists: PlaylistTransfer;
  /** False: something still has to be cleaned up. */
  shutdown(): Promise<boolean>;
}

export function createExports(running: Running, underWay: UnderWay): Exports {
  const { reportFault } = running;

  /** Null also when the answer comes too late. */
  const ask = async (question: (files: FileDialogs, window: AppWindow) => Promise<string | null>) => {
    // A function, since the dialog can stay open for long and the same question is asked again
    // after it.
    const isOver = () => running.shuttingDown || underWay.has('restart');
    const { hostWindow } = running;
    if (hostWindow === null || isOver()) return null;
    const path = await question(running.desktop.files, hostWindow);
    // `running.hostWindow` is read again here: the constant above still holds the window from
    // before the dialog.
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
      // An archived singer isn't passed on, so a playlist meant for him finds no singer.
      const singers = state.singers.filter(({ archived }) => !archived);
      // An id without a version drops out, as an empty array adds nothing in `flatMap`.
      const versions = versionIds.flatMap((id) => byId.find(state.versions, id) ?? []);
      return store.importPlaylist(destination, versionIds, singers, versions);
    },
    now: () => Date.now(),
    reportFault,
  });

  return {
    history,
    playlists,
    async shutdown() {
      // Both shutdowns start at once, and the second is waited for even if the first ends with
      // false.
      const ends = await Promise.all([history.shutdown(), playlists.shutdown()]);
      return ends.every((isClean) => isClean);
    },
  };
}
