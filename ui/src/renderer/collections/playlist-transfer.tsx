/*
 * Puts the import and export buttons, their messages and the file preview together in one section.
 * `usePlaylistTransfer` holds the state and does the work; what is drawn here follows from it. Its
 * state and actions are also handed to the preview form, so both share one `working` flag and one
 * place for messages.
 */
import { keepFocus } from '../../components/keep-focus.ts';
import { Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { PlaylistPreviewForm } from './playlist-preview-form.tsx';
import styles from './playlist-transfer.module.css';
import { usePlaylistTransfer } from './use-playlist-transfer.ts';

export interface PlaylistTransferProps {
  /** What is exported; null: no playlist is chosen. */
  readonly playlistId: string | null;
  /** The playlist that the songs of a file went into. */
  readonly onImported: (playlistId: string) => void;
}

export function PlaylistTransfer({ playlistId, onImported }: PlaylistTransferProps) {
  const busy = useHostState(isBusy);
  const transfer = usePlaylistTransfer(onImported);
  // A needed cleanup blocks another export but not an import, and brings up the retry button. The
  // preview's token serves as the form's key, so a newly opened file gets a fresh form instead of
  // the former one's singer and name.
  const { working, cleanupNeeded, status, problem, preview } = transfer;
  return (
    <section ref={keepFocus} aria-label="Playlist transfer" className={styles.transfer}>
      <div className={styles.buttons}>
        <SteadyButton disabled={busy || working} onClick={transfer.openPreview}>
          Import Playlist…
        </SteadyButton>
        <SteadyButton
          disabled={busy || working || playlistId === null || cleanupNeeded}
          onClick={() => playlistId !== null && transfer.export(playlistId)}
        >
          Export Playlist…
        </SteadyButton>
        {cleanupNeeded && (
          <SteadyButton disabled={working} onClick={transfer.retryCleanup}>
            Retry export cleanup
          </SteadyButton>
        )}
      </div>
      <div className={styles.message}>
        <p role="status">{status}</p>
        <Problem>{problem}</Problem>
      </div>
      {preview && <PlaylistPreviewForm key={preview.token} preview={preview} transfer={transfer} />}
    </section>
  );
}
