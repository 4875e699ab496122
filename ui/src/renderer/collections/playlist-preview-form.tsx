/*
 * Shows what a chosen playlist file holds and lets the host import its matched songs into a new
 * singer playlist or KJ Picks. The destination, singer and name live here as form state, while the
 * file, the import and its outcome belong to the `transfer` that is passed in. Songs are listed a
 * page at a time, but the counts and the submit check cover the whole file.
 */
import { type SubmitEvent, useState } from 'react';
import type { PreviewedSong } from '../../../../src/bridges/exports.ts';
import { SelectField } from '../../components/field.tsx';
import { Pager } from '../../components/pager.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { Entry } from './entry-list.tsx';
import { PlaylistNameField, PlaylistSingerField, usePresentSinger } from './playlist-fields.tsx';
import styles from './playlist-transfer.module.css';
import { PLAYLIST_MATCH_LABELS } from './transfer-texts.ts';
import type { PlaylistTransferActions, PlaylistTransferState, ReadyPreview } from './use-playlist-transfer.ts';

const SONGS_A_PAGE = 30;

export interface PlaylistPreviewFormProps {
  readonly preview: ReadyPreview;
  readonly transfer: Pick<PlaylistTransferState, 'working'> & Pick<PlaylistTransferActions, 'apply' | 'cancelPreview'>;
}

/** What of a playlist file can be imported, and where to. */
export function PlaylistPreviewForm({ preview, transfer }: PlaylistPreviewFormProps) {
  const { name: fileName, songs } = preview;
  const busy = useHostState(isBusy);
  const [kind, setKind] = useState<'singer' | 'kj'>('singer');
  const [wantedSingerId, setSingerId] = useState('');
  // The file's name is only the first suggestion. State ignores later props, so another preview
  // needs a new key on this form to start with its own name.
  const [name, setName] = useState(fileName);
  // The raw choice stays in state, but the field, the check and the import all use this filtered
  // id. When the singer leaves, it turns empty and the import button goes off.
  const singerId = usePresentSinger(wantedSingerId);

  const matches = songs.filter(({ status }) => status === 'matched').length;
  // A file without songs can still become an empty singer playlist, but would add nothing to KJ
  // Picks. A file with 5 songs and no match can go to neither.
  const isPossible = matches > 0 || (songs.length === 0 && kind === 'singer');
  // KJ Picks needs neither singer nor name. For a singer playlist, a name of spaces counts as
  // missing.
  const isComplete = kind === 'kj' || (singerId !== '' && name.trim() !== '');
  const isOff = busy || transfer.working || !isPossible || !isComplete;
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // Checked here again, so that a submit which doesn't come from the button is held to the same
    // conditions. The singer and name go along only for a singer playlist.
    if (!isOff) void transfer.apply(kind === 'kj' ? { kind } : { kind, singerId, name });
  };
  return (
    <form noValidate className={styles.preview} onSubmit={submit}>
      <header>
        <h3 dir="auto">{`Preview ${fileName}`}</h3>
        <p role="status">
          {`${matches} exact ${matches === 1 ? 'match' : 'matches'}. ${songs.length - matches} will be skipped. `}
          Only recordings saved in this library can match.
        </p>
      </header>
      <PreviewedSongs songs={songs} />
      <div className={styles.destination}>
        <SelectField
          label="Import destination"
          value={kind}
          onChange={(event) => setKind(event.target.value === 'kj' ? 'kj' : 'singer')}
        >
          <option value="singer">New singer playlist</option>
          <option value="kj">Add to KJ Picks</option>
        </SelectField>
        {kind === 'singer' && (
          <>
            <PlaylistSingerField required aria-label="Destination singer" value={singerId} onChange={setSingerId} />
            <PlaylistNameField
              required
              label="Playlist name"
              value={name}
              readOnly={transfer.working}
              onChange={setName}
            />
          </>
        )}
        <footer>
          <SteadyButton disabled={transfer.working} onClick={transfer.cancelPreview}>
            Cancel Preview
          </SteadyButton>
          <SteadyButton type="submit" tone="primary" disabled={isOff}>
            Import matched songs
          </SteadyButton>
        </footer>
      </div>
    </form>
  );
}

function PreviewedSongs({ songs }: { readonly songs: readonly PreviewedSong[] }) {
  // Counted from zero; the text for the host adds one.
  const [page, setPage] = useState(0);
  const start = page * SONGS_A_PAGE;
  // Rounded up, so that a partly filled last page counts: 61 songs make 3 pages, and the third,
  // `slice(60, 90)`, holds the one song left.
  const pageCount = Math.ceil(songs.length / SONGS_A_PAGE);
  return (
    <div className={styles.songs}>
      {/* Another page begins at its top. */}
      <ul key={page}>
        {songs.slice(start, start + SONGS_A_PAGE).map(({ title, artist, status }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a file stays as it is, and may hold a song twice.
          <li key={index}>
            <Entry className={status !== 'matched' && styles.skipped} title={title} names={[artist]} facts={[]}>
              <span className={styles.match}>{PLAYLIST_MATCH_LABELS[status]}</span>
            </Entry>
          </li>
        ))}
      </ul>
      <Pager label="Page" page={page} pageCount={pageCount} onChange={setPage}>
        {`Page ${page + 1} of ${pageCount}`}
      </Pager>
    </div>
  );
}
