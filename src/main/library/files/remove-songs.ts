/*
 * Removes library entries for one song, for the folder that a song came from, or for a folder that
 * the host picks. The selection becomes a list of songs, and the command is tried on the current
 * state before the host is asked to confirm. After the answer it is applied afresh, saved and
 * installed without a further wait. Both dialogs are followed by a check that the show is still
 * the same.
 */
import { basename, dirname, isAbsolute } from 'node:path';
import type { LibraryFileResult, LocalMediaRemoval } from '../../../bridges/library.ts';
import type { MessageBox } from '../../../platform/dialogs.ts';
import type { AppWindow } from '../../../platform/platform.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { HOST } from '../../show/apply-commands.ts';
import { GIVEN_UP, type LibraryOperations, refused } from '../library-operations.ts';
import type { LibraryRunning } from '../library-running.ts';
import { localSong } from '../local-song.ts';
import { isInside } from './is-inside.ts';

interface SelectedSong {
  readonly id: string;
  /** As it was when the host saw it. */
  readonly path: string | null;
}

/** Takes songs out of the library. Their files stay where they are, and the show remembers who sang them. */
export async function removeLocalMedia(
  running: LibraryRunning,
  operations: LibraryOperations,
  selection: LocalMediaRemoval,
): Promise<LibraryFileResult> {
  const { window } = operations;
  if (window === null) return refused('Finish the current library operation first.');
  try {
    return await operations.run((isCurrent) => remove(running, window, selection, isCurrent));
  } catch (error) {
    // Whatever is thrown inside, by the store for example, becomes one refusal. Only what isn't a
    // `Refusal` is reported as a fault.
    if (!(error instanceof Refusal)) running.reportFault(error);
    return refused(
      'Could not remove the selected library entries. If a source location changed, select the files again.',
    );
  }
}

async function remove(
  running: LibraryRunning,
  window: AppWindow,
  selection: LocalMediaRemoval,
  isCurrent: () => boolean,
): Promise<LibraryFileResult> {
  const { desktop, store } = running;
  // Stays null for a single file, and `confirmation` takes null as the sign to name the song
  // instead of a folder.
  let folder: string | null = null;
  if (selection.kind === 'folder') {
    folder = await desktop.files.chooseFolder(window, {
      title: 'Choose Folder to Remove from Library',
      button: 'Choose',
      startAt: null,
    });
    if (folder === null) return GIVEN_UP;
  } else if (selection.kind === 'parent') {
    folder = folderOf(running, selection.id);
    if (folder === null) return refused('This song has no saved source folder.');
  }
  const changed = refused('The show changed. Choose the files again.');
  if (!isCurrent()) return changed;

  // Gathered once and not again after the message, so what is removed is what the host saw
  // counted.
  const songs = localMediaSelection(running, selection, folder);
  if (songs.length === 0) return refused('There are no indexed local files in this selection.');
  const command = { type: 'removeLocalVersions', ids: songs.map(({ id }) => id) } as const;
  // A function, because `running.state` must be read at each call. The first call only finds out
  // whether the command is allowed; saving its state after the message would undo whatever changed
  // meanwhile.
  const plan = () => running.apply(running.state, [{ actor: HOST, command }]);
  const { outcome } = plan();
  if (!outcome.ok) return refused(outcome.message);

  const title = localSong(running.state, songs[0]?.id ?? '')?.title ?? '';
  const answer = await desktop.showMessage(window, confirmation(songs.length, folder, title));
  if (answer !== 0) return GIVEN_UP;
  if (!isCurrent()) return changed;

  // No await from here to `install`, so nothing comes between plan and saving. The store goes
  // first: if it throws, the running state is still the old one.
  const planned = plan();
  if (!planned.outcome.ok) return refused(planned.outcome.message);
  store.removeLocalMedia(planned.state, songs);
  running.install(planned.state, [command]);
  return { ok: true, notice: `${countOf(songs.length)} removed from the library. Files were kept.` };
}

/**
 * The source path wins over the path of the linked file: `/a/b/song.mov` gives `/a/b`. With
 * neither, the empty string isn't absolute and the result is null.
 */
function folderOf({ state, store }: LibraryRunning, id: string): string | null {
  if (!localSong(state, id)) return null;
  const path = store.mediaSourcePath(id) ?? store.media(id)?.path ?? '';
  return isAbsolute(path) ? dirname(path) : null;
}

function localMediaSelection(
  { state, store }: LibraryRunning,
  selection: LocalMediaRemoval,
  folder: string | null,
): readonly SelectedSong[] {
  // A local song without a media row is still selected here, with a null path, so that it can be
  // removed.
  if (selection.kind === 'file') {
    const { id } = selection;
    return localSong(state, id) ? [{ id, path: store.media(id)?.path ?? null }] : [];
  }
  if (folder === null || !isAbsolute(folder)) return [];
  return store
    .libraryMediaLocations()
    .filter(({ id, path, sourcePath }) => {
      // Either place is enough: a song whose source lies in the folder is selected even if its
      // linked file is elsewhere.
      return localSong(state, id) && (isInside(folder, path) || (sourcePath !== null && isInside(folder, sourcePath)));
    })
    .map(({ id, path }) => ({ id, path }));
}

/**
 * The root of a drive has an empty `basename`, hence 'this drive'. As default and cancel are both
 * 1, only button 0 removes.
 */
function confirmation(count: number, folder: string | null, title: string): MessageBox {
  return {
    kind: 'question',
    picture: null,
    title: '',
    message:
      folder === null
        ? `Remove “${title}” from the library?`
        : `Remove ${countOf(count)} from ${basename(folder) || 'this drive'}?`,
    detail:
      'Melvane will remove the selected library entries and keep the files on disk. Performance history is kept. Removed songs disappear from playlists.',
    buttons: ['Remove from Library', 'Cancel'],
    default: 1,
    cancel: 1,
  };
}

function countOf(songs: number): string {
  return songs === 1 ? '1 song' : `${songs} songs`;
}
