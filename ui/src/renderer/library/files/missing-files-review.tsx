/*
 * Checks the local files and lists those with an issue, to be relinked or removed. useMediaReview
 * starts a check when the dialog mounts; its issues are joined with the allowed library's versions
 * for title and artist, then searched and paged. Relinking and removing share one useAction, and
 * the row buttons are blocked while it or a check is running. A row can leave without a new check
 * in two ways: settle drops its issue after a relink, or its version is gone from the library
 * after a removal.
 */
import { useMemo, useState } from 'react';
import { foldSearchText } from '../../../../../src/domain/library/search-text.ts';
import { byId } from '../../../../../src/domain/show/keyed-lists.ts';
import { Dialog, DialogButtons } from '../../../components/dialog.tsx';
import { TextField } from '../../../components/field.tsx';
import { EmptyNote, Problem, Spinner } from '../../../components/signs.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import type { OpenDialog } from '../../host/dialogs.ts';
import { useHost, useHostState } from '../../host/host.ts';
import { useAction } from '../../host/use-action.ts';
import { allowedLibrary } from '../../show/queue.ts';
import { MEDIA_REVIEW_PAGE_SIZE, MISSING_FILE_REASONS } from '../file-texts.ts';
import { noticeOf, relinkLibraryMedia, removeLibraryMedia } from '../library-files.ts';
import styles from './file-dialogs.module.css';
import { matching } from './imported-items.ts';
import { ItemRow } from './item-row.tsx';
import { useMediaReview } from './media-review.ts';
import { PagedList } from './paged-list.tsx';

/**
 * One shared array keeps `issues` identical from render to render while there is no result, so the
 * memo below isn't recomputed each time.
 */
const NO_ISSUES: readonly never[] = [];

/** Local songs whose file can't be played: each is given its file again, or leaves the library. */
export function MissingFilesReview({ close }: OpenDialog<'missingFiles'>) {
  const host = useHost();
  const versions = useHostState(allowedLibrary);
  const { checking, result, message, error, check, cancel, settle } = useMediaReview();
  // Outlives a check: the field is hidden while there is no result, but its text filters the next
  // result too.
  const [searchText, setSearchText] = useState('');
  const { busy: running, message: outcome, hasFailed, run, forget } = useAction();

  const issues = result?.issues ?? NO_ISSUES;
  const songs = useMemo(
    () =>
      issues.flatMap(({ versionId, filename, reason }) => {
        // An issue whose version isn't in the allowed library gives no row and isn't counted: with
        // 3 issues and 1 such version, the status says 2 need attention.
        const version = byId.find(versions, versionId);
        if (!version) return [];
        const { title, artist } = version;
        const words = foldSearchText(`${title} ${artist} ${filename}`);
        return [{ id: versionId, title, artist, filename, reason: MISSING_FILE_REASONS[reason], words }];
      }),
    [issues, versions],
  );
  const shown = matching(songs, searchText);

  const relink = (versionId: string) =>
    run(async () => {
      const ended = await relinkLibraryMedia(host, versionId);
      // Only an ok result that carries a notice takes the issue out; other endings leave the row.
      // No new check runs, so 'Checked 120 local files' stays while the number needing attention
      // falls by one.
      if (ended.ok && 'notice' in ended) settle(versionId);
      return ended;
    }, noticeOf);
  const remove = (kind: 'file' | 'parent', id: string) => run(() => removeLibraryMedia(host, { kind, id }), noticeOf);

  // The check button looks at `running` alone, since it must stay usable to cancel a check.
  const isBlocked = checking || running;
  // The review's own message comes before the outcome of a relink or removal, and a failed outcome
  // goes to `problem` instead.
  const notice = message || (!hasFailed && outcome);
  const problem = error || (hasFailed ? outcome : '');
  return (
    <Dialog
      title="Review Missing Files"
      subject="Relink a moved file, or remove its library entry while keeping the file on disk."
      width={760}
      onCancel={running ? null : close}
    >
      <div className={styles.content}>
        <div className={styles.controls}>
          <p role="status">
            {checking && <Spinner />}
            {checking && 'Checking local file locations…'}
            {result && `Checked ${result.checked} local files. ${songs.length} need attention.`}
          </p>
          <SteadyButton
            disabled={running}
            onClick={() => {
              // Clears the last relink or removal outcome, which would otherwise stay beside the
              // new check's status.
              forget();
              if (checking) cancel();
              else check();
            }}
          >
            {checking ? 'Cancel Check' : 'Check Again'}
          </SteadyButton>
        </div>
        <div className={styles.items}>
          {notice && <p role="status">{notice}</p>}
          <Problem>{problem}</Problem>
          {songs.length > 0 && (
            <TextField
              type="search"
              label="Find by song, artist or filename"
              value={searchText}
              onChange={(event) => setSearchText(event.target.value)}
            />
          )}
          {songs.length > 0 && shown.length === 0 && <EmptyNote>No files match this search.</EmptyNote>}
          <PagedList
            label="Missing files"
            items={shown}
            pageSize={MEDIA_REVIEW_PAGE_SIZE}
            query={searchText}
            unit=" Page"
            row={({ id, title, artist, filename, reason }) => (
              <ItemRow key={id} title={title} lines={[[artist || 'Unknown Artist'], [reason, filename]]}>
                <SteadyButton aria-label={`Relink file for ${title}`} disabled={isBlocked} onClick={() => relink(id)}>
                  Relink File…
                </SteadyButton>
                <SteadyButton
                  aria-label={`Remove ${title} from library`}
                  disabled={isBlocked}
                  onClick={() => remove('file', id)}
                >
                  Remove…
                </SteadyButton>
                {filename && (
                  <SteadyButton
                    aria-label={`Remove folder for ${title} from library`}
                    disabled={isBlocked}
                    onClick={() => remove('parent', id)}
                  >
                    Remove Folder…
                  </SteadyButton>
                )}
              </ItemRow>
            )}
          />
        </div>
        <DialogButtons>
          <SteadyButton autoFocus disabled={running} onClick={close}>
            Close
          </SteadyButton>
        </DialogButtons>
      </div>
    </Dialog>
  );
}
