/*
 * Lists the imported songs, or the folders they came from, in searchable pages, and starts adding
 * and removing. useMediaEntries reads the entries over the bridge; importedSongs combines them
 * with the show's versions, sourceFolders derives the folders from that result, and matching
 * narrows both by the search text. Adding and removing go through one useAction, so they share its
 * busy flag and message. Nothing here edits the list after a removal: the rows follow from the
 * host state's versions and from entries read again when fileNames changes.
 */
import { useEffect, useMemo, useState } from 'react';
import type { LibraryMediaEntry, LocalMediaRemoval } from '../../../../../src/bridges/library.ts';
import { Button } from '../../../components/button.tsx';
import { Dialog, DialogButtons } from '../../../components/dialog.tsx';
import { TextField } from '../../../components/field.tsx';
import { EmptyNote, Problem } from '../../../components/signs.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import type { OpenDialog } from '../../host/dialogs.ts';
import { useHost, useHostState } from '../../host/host.ts';
import type { HostState } from '../../host/host-state.ts';
import { useAction } from '../../host/use-action.ts';
import { MEDIA_MANAGER_PAGE_SIZE } from '../file-texts.ts';
import { importSongs, noticeOf, removeLibraryMedia } from '../library-files.ts';
import { isImporting } from '../library-state.ts';
import styles from './file-dialogs.module.css';
import { ImportProgress } from './import-progress.tsx';
import { importedSongs, matching, sourceFolders } from './imported-items.ts';
import { ItemRow } from './item-row.tsx';
import { PagedList } from './paged-list.tsx';

/**
 * An open picker counts as well as a running import, so the buttons are already blocked while the
 * host is choosing files and there is no import to report.
 */
const isImportOpen = (state: HostState) => state.importPickerOpen || isImporting(state);

/** Every local song and the folders they came from: adds to them, and removes from the library what the disk keeps. */
export function LibraryMediaManager({ close }: OpenDialog<'libraryFiles'>) {
  const host = useHost();
  const { entries, failed } = useMediaEntries();
  const versions = useHostState(({ show }) => show?.versions);
  const importing = useHostState(isImportOpen);
  const fileOperationRunning = useHostState((state) => state.fileOperationRunning);
  const [view, setView] = useState<'songs' | 'folders'>('songs');
  const [searchText, setSearchText] = useState('');
  // Stays true for as long as the dialog is mounted, so ImportProgress remains on show after the
  // import has ended. An import begun elsewhere shows only through `importing`.
  const [importStarted, setImportStarted] = useState(false);
  const { busy: running, message, hasFailed, run } = useAction();

  // The raw values are the dependencies, because `?? []` makes a new array on each render and
  // would defeat the memo if it were listed.
  const songs = useMemo(() => importedSongs(entries ?? [], versions ?? []), [entries, versions]);
  const folders = useMemo(() => sourceFolders(songs), [songs]);
  // Covers work begun here and work that the host state reports from elsewhere. Closing looks at
  // `running` alone, so an import doesn't hold the dialog open.
  const isBlocked = importing || fileOperationRunning || running;

  const add = (kind: 'files' | 'folder') =>
    run(async () => {
      const result = await importSongs(host, kind);
      // A refusal comes back as a value, not as a rejection; throwing it makes the action end as
      // failed.
      if (!result.ok) throw new Error(result.error);
      // Leaving the picker without a choice is ok but cancelled: no import has begun, so there is
      // no progress to show.
      if (!result.cancelled) setImportStarted(true);
    }, '');
  // A single song goes as kind 'file' with its own id; a folder goes as kind 'parent' with the
  // songId of its row, not with its path.
  const remove = (removal: LocalMediaRemoval) => run(() => removeLibraryMedia(host, removal), noticeOf);

  const viewButton = (name: typeof view, text: string) => (
    <Button
      className={styles.toggle}
      aria-pressed={view === name}
      onClick={() => {
        setView(name);
        // Without this, text typed for songs would also filter the folder paths, and the new view
        // could look empty.
        setSearchText('');
      }}
    >
      {text}
    </Button>
  );
  const shownSongs = matching(songs, searchText);
  const shownFolders = matching(folders, searchText);
  const count = view === 'songs' ? shownSongs.length : shownFolders.length;
  // Spaces alone count as no search: with only blanks typed and no songs, the note says 'No
  // imported songs.'
  const nothing = searchText.trim()
    ? 'No matching items.'
    : view === 'songs'
      ? 'No imported songs.'
      : 'No source folders.';
  return (
    <Dialog title="Manage Library Files and Folders" width={760} onCancel={running ? null : close}>
      <div className={styles.content}>
        <div className={styles.controls}>
          <fieldset aria-label="View imported items">
            {viewButton('songs', `Songs (${songs.length})`)}
            {viewButton('folders', `Folders (${folders.length})`)}
          </fieldset>
          <fieldset aria-label="Add to library">
            <SteadyButton disabled={isBlocked} onClick={() => add('files')}>
              Add Files…
            </SteadyButton>
            <SteadyButton disabled={isBlocked} onClick={() => add('folder')}>
              Add Folder…
            </SteadyButton>
          </fieldset>
        </div>
        <TextField
          autoFocus
          type="search"
          label={view === 'songs' ? 'Find songs' : 'Find folders'}
          value={searchText}
          onChange={(event) => setSearchText(event.target.value)}
        />
        <div className={styles.items}>
          {(importStarted || importing) && <ImportProgress />}
          {message && !hasFailed && <p role="status">{message}</p>}
          <Problem>
            {hasFailed
              ? message
              : failed
                ? 'Could not read the imported library. Close and reopen this window to retry.'
                : ''}
          </Problem>
          {!entries && !failed && <EmptyNote tone="loading">Reading the library…</EmptyNote>}
          {entries && count === 0 && <EmptyNote>{nothing}</EmptyNote>}
          {view === 'songs' ? (
            <PagedList
              key="songs"
              label="Imported songs"
              items={shownSongs}
              pageSize={MEDIA_MANAGER_PAGE_SIZE}
              query={searchText}
              row={({ id, title, artist, filename }) => (
                <ItemRow key={id} title={title} lines={[[artist, filename]]}>
                  <SteadyButton
                    aria-label={`Remove ${title} from library`}
                    disabled={isBlocked}
                    onClick={() => remove({ kind: 'file', id })}
                  >
                    Remove…
                  </SteadyButton>
                </ItemRow>
              )}
            />
          ) : (
            <PagedList
              key="folders"
              label="Source folders"
              items={shownFolders}
              pageSize={MEDIA_MANAGER_PAGE_SIZE}
              query={searchText}
              row={({ path, songCount, songId }) => (
                <ItemRow
                  key={path}
                  title={path}
                  lines={[[`${songCount} ${songCount === 1 ? 'song' : 'songs'} in this folder`]]}
                >
                  <SteadyButton
                    aria-label={`Remove folder ${path} from library`}
                    disabled={isBlocked}
                    onClick={() => remove({ kind: 'parent', id: songId })}
                  >
                    Remove Folder…
                  </SteadyButton>
                </ItemRow>
              )}
            />
          )}
        </div>
        <DialogButtons>
          <SteadyButton disabled={running} onClick={close}>
            Close
          </SteadyButton>
        </DialogButtons>
      </div>
    </Dialog>
  );
}

/**
 * Null with failed false means the first read is under way; null with failed true, that it failed.
 * Entries with failed true are an older list, kept on show although a later read failed.
 */
interface MediaEntries {
  /** Null until they are read. */
  readonly entries: readonly LibraryMediaEntry[] | null;
  readonly failed: boolean;
}

/** Read again with the file names: whenever songs or their files have changed, but not every second of an import. */
function useMediaEntries(): MediaEntries {
  const { bridge } = useHost();
  const fileNames = useHostState((state) => state.fileNames);
  const [read, setRead] = useState<MediaEntries>({ entries: null, failed: false });
  // biome-ignore lint/correctness/useExhaustiveDependencies: they say that there is something new to read.
  useEffect(() => {
    // Belongs to one read. The cleanup clears it before the next read starts and on unmount, so a
    // slow earlier reply can't overwrite a newer list.
    let current = true;
    bridge.getLibraryMediaEntries().then(
      (entries) => current && setRead({ entries, failed: false }),
      () => current && setRead((before) => ({ ...before, failed: true })),
    );
    return () => {
      current = false;
    };
  }, [bridge, fileNames]);
  return read;
}
