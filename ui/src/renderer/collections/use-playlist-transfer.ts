/*
 * Runs playlist exports, imports and their previews over the bridge, and keeps what the view shows
 * of them. Each operation that the host starts goes through `work`, which lets one run at a time,
 * clears the old message and merges the outcome into the state. An import takes two steps:
 * `openPreview` obtains a preview with a token, and `apply` sends that token with a destination.
 * The token is given back when the preview is cancelled, replaced, used or left behind.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { PlaylistExportResult, PlaylistPreview } from '../../../../src/bridges/exports.ts';
import type { PlaylistDestination } from '../../../../src/domain/library/playlist-match.ts';
import { useHost } from '../host/host.ts';
import { exportMessage, IMPORT_PROBLEMS, NO_MESSAGE, previewProblem } from './transfer-texts.ts';

export type ReadyPreview = Extract<PlaylistPreview, { readonly status: 'ready' }>;

export interface PlaylistTransferState {
  readonly working: boolean;
  /** Until the host retries, nothing more is exported. */
  readonly cleanupNeeded: boolean;
  readonly status: string;
  readonly problem: string;
  /** A playlist file that is being reviewed. */
  readonly preview: ReadyPreview | null;
}

const INITIAL: PlaylistTransferState = { working: false, cleanupNeeded: false, preview: null, ...NO_MESSAGE };

export interface PlaylistTransferActions {
  export(playlistId: string): Promise<void>;
  retryCleanup(): Promise<void>;
  openPreview(): Promise<void>;
  cancelPreview(): void;
  apply(destination: PlaylistDestination): Promise<void>;
}

/** Playlists to files and from files. However the host leaves, a file under review is forgotten. */
export function usePlaylistTransfer(
  onImported: (playlistId: string) => void,
): PlaylistTransferState & PlaylistTransferActions {
  const { bridge, state: shared } = useHost();
  const [state, setState] = useState(INITIAL);
  const change = (patch: Partial<PlaylistTransferState>) => setState((before) => ({ ...before, ...patch }));
  // The same preview as in the state, but readable at once by callbacks and by the cleanup on
  // leaving, which would otherwise see the value of an older render.
  const held = useRef<ReadyPreview | null>(null);
  const isOpen = useRef(true);
  // Two presses may come before the page is drawn again.
  const working = useRef(false);

  // A failed discard is swallowed: the view has already let go of the preview, and the host could
  // do nothing about it.
  const forget = useCallback(
    ({ token }: ReadyPreview) => void bridge.discardPlaylistPreview(token).catch(() => {}),
    [bridge],
  );
  const discard = () => {
    if (held.current) forget(held.current);
    held.current = null;
    change({ preview: null });
  };
  useEffect(() => {
    // Set again on each run, because React may clean up and rerun an effect while the refs keep
    // their values.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
      if (held.current) forget(held.current);
      held.current = null;
    };
  }, [forget]);

  /** One at a time. `failure` is said when the question itself fails. */
  const work = async (operation: () => Promise<Partial<PlaylistTransferState>>, failure: string) => {
    // A second call is dropped, not queued. The ref changes at once, whereas the state of the same
    // name only shows after the next render.
    if (working.current) return;
    working.current = true;
    change({ working: true, ...NO_MESSAGE });
    const outcome = await operation().catch(() => ({ problem: failure }));
    working.current = false;
    // The outcome names just the fields it changes. After an export that throws, `cleanupNeeded`
    // therefore stays as it was.
    change({ working: false, ...outcome });
  };
  const save = (ask: () => Promise<PlaylistExportResult>) =>
    work(async () => {
      const result = await ask();
      // Each answer sets the flag anew, so a retry that ends in another status frees the export
      // again.
      return { cleanupNeeded: result.status === 'cleanup-needed', ...exportMessage(result) };
    }, 'Could not export this playlist. Try again.');

  return {
    ...state,
    export: (playlistId) => save(() => bridge.exportPlaylist(playlistId)),
    retryCleanup: () => save(() => bridge.retryPlaylistExportCleanup()),
    openPreview: () =>
      work(async () => {
        // The former preview goes before the dialog opens, so cancelling the dialog doesn't bring
        // it back.
        discard();
        const preview = await bridge.previewPlaylist();
        if (preview.status !== 'ready') return { problem: previewProblem(preview) };
        // The host left during the wait. The cleanup ran before this preview was held, so its
        // token must be given back here.
        if (!isOpen.current) {
          forget(preview);
          return {};
        }
        held.current = preview;
        return { preview };
      }, 'Could not read this playlist. Try again.'),
    cancelPreview() {
      // While an import runs, its preview stays, as the token is in use.
      if (working.current) return;
      discard();
      change({ problem: '' });
    },
    apply: (destination) =>
      work(async () => {
        if (!held.current) return {};
        const result = await bridge.applyPlaylist(held.current.token, destination);
        if (result.status !== 'imported') {
          // These two need the file to be opened again. After the other refusals the preview
          // stays, so the host can correct the singer or name and retry.
          if (result.status === 'stale' || result.status === 'failed') discard();
          return { problem: IMPORT_PROBLEMS[result.status] };
        }
        discard();
        const { playlistId, added, skipped } = result;
        const status = `Added ${added} ${added === 1 ? 'song' : 'songs'}. ${skipped} skipped.`;
        try {
          // The songs are already imported here. A failed refresh is caught apart, because the
          // failure text of `work` would deny the import; `onImported` is then skipped, as the
          // shown collections may not hold the playlist yet.
          shared.change({ collections: await bridge.getCollections() });
        } catch {
          return { status, problem: 'The playlist was saved. Reopen Collections to refresh the list.' };
        }
        if (isOpen.current) onImported(playlistId);
        return { status };
      }, 'Could not import this playlist. Reopen Collections and check the list before trying again.'),
  };
}
