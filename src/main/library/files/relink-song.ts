/*
 * Points a saved local song at another file: the same content in a new place moves the link, other
 * content replaces the recording under the same song id. Refusals that need no file come first;
 * then a dialog, hashing and perhaps a question follow, each of them a wait in which show and
 * playback can change. So the song's media row is taken once at the start and handed to the store
 * at the end, and `isCurrent` is asked anew after the waits. Expected obstacles come back as
 * refused results, while exceptions are caught in `relinkMedia`.
 */
import { basename, extname, isAbsolute } from 'node:path';
import type { LibraryFileResult } from '../../../bridges/library.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import { withReplacedRecording } from '../../../domain/show/replaced-recording.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import type { MessageBox } from '../../../platform/dialogs.ts';
import type { AppWindow } from '../../../platform/platform.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { fingerprintPlaybackMedia, type MediaFingerprint } from '../../media/fingerprint-media.ts';
import type { MediaChecks } from '../../media/media-checks.ts';
import { mediaIdentityMatches } from '../../media/verified-media-file.ts';
import type { MediaRow } from '../../store/media-rows.ts';
import type { UnderWay } from '../../under-way.ts';
import { GIVEN_UP, type LibraryOperations, refused } from '../library-operations.ts';
import type { LibraryRunning } from '../library-running.ts';
import { localSong } from '../local-song.ts';

const LINK_CHANGED = 'The original link changed. Select the file again.';

export interface RelinkPorts {
  readonly running: LibraryRunning;
  readonly operations: LibraryOperations;
  readonly mediaChecks: MediaChecks;
  readonly underWay: UnderWay;
}

/** Gives a song the file that the host chooses: the same one in another place, or one with other content. */
export async function relinkMedia(ports: RelinkPorts, versionId: string): Promise<LibraryFileResult> {
  const { running, operations, mediaChecks, underWay } = ports;
  const song = localSong(running.state, versionId);
  if (song === null) return refused('Choose a saved local song from the library.');
  const { window } = operations;
  if (window === null || isPlaybackBusy(underWay)) {
    return refused('Finish the current playback or file operation first.');
  }
  if (isActive(running, song.id)) return refused('Stop the active performance before relinking this song.');
  const media = running.store.media(song.id);
  if (media === null) {
    return refused('This song has no saved source to relink. Remove it from the library, then import its file.');
  }
  try {
    return await operations.run((isSameShow) => {
      // Reads `running.state` at each call instead of keeping a copy, so it notices a song that
      // was removed or started while a dialog was open.
      const isCurrent = () =>
        isSameShow() &&
        !isPlaybackBusy(underWay) &&
        !isActive(running, song.id) &&
        localSong(running.state, song.id) !== null;
      return relink(running, mediaChecks, { window, song, media, isCurrent });
    });
  } catch (error) {
    // A `Refusal` is an expected outcome and isn't reported as a fault, though the host reads the
    // same sentence for both.
    if (!(error instanceof Refusal)) running.reportFault(error);
    return refused('The file could not be relinked. Check that it is readable and try again.');
  }
}

interface Relink {
  readonly window: AppWindow;
  readonly song: LibraryVersion;
  /** As it was when the host began. */
  readonly media: MediaRow;
  /**
   * Its answer holds only until the next await, so ask again after each one.
   */
  readonly isCurrent: () => boolean;
}

async function relink(running: LibraryRunning, mediaChecks: MediaChecks, relink: Relink): Promise<LibraryFileResult> {
  const path = await running.desktop.files.openFile(relink.window, {
    title: 'Relink Song Video',
    button: 'Relink',
    startAt: null,
    filters: [{ name: 'MP4 video', extensions: ['mp4'] }],
  });
  if (path === null) return GIVEN_UP;
  // The dialog's filter isn't relied upon. The extension is compared in lower case, so `Song.MP4`
  // passes.
  if (!isAbsolute(path) || extname(path).toLowerCase() !== '.mp4') return refused('Choose an MP4 video file.');
  if (!relink.isCurrent()) {
    return refused('The show or playback changed. Stop this song and try relinking again.');
  }
  // The signal comes from `mediaChecks`, and `linkTo` has to look at it after its waits.
  return mediaChecks.run((signal) => linkTo(running, relink, path, signal));
}

async function linkTo(
  running: LibraryRunning,
  { window, song, media, isCurrent }: Relink,
  path: string,
  signal: AbortSignal,
): Promise<LibraryFileResult> {
  let checked: MediaFingerprint;
  // Whatever makes the hashing fail, an abort included, ends in this one refusal and never reaches
  // the fault report in `relinkMedia`.
  try {
    checked = await fingerprintPlaybackMedia(path, signal);
  } catch {
    return refused('Melvane could not read this file. Wait for cloud sync to finish or choose a readable MP4.');
  }
  if (!isCurrent() || signal.aborted) return refused('The show or playback changed. Try relinking again.');

  const { fingerprint, identity } = checked;
  // Content decides, not name or place: a row with fingerprint A and a chosen file with A is a
  // move without any question, and a file with B is a replacement.
  const isReplacement = fingerprint !== media.fingerprint;
  if (isReplacement) {
    // Looked up before the host is asked, to spare a pointless question. An import can still bring
    // in the same content while the message is open, which is why `replace` handles 'duplicate'
    // too.
    if (running.store.byFingerprint(fingerprint) !== null) {
      return refused('This file is already in the library. Choose the original, or use the existing version.');
    }
    const answer = await running.desktop.showMessage(window, confirmation(basename(path), song.title));
    if (answer !== 0) return GIVEN_UP;
  }
  // The message may stay open for long, so the file must still be the one that was hashed, or the
  // stored fingerprint would describe other content. The await stands first: `isCurrent` and the
  // signal are then read last, with no wait between them and the write.
  if (!(await mediaIdentityMatches(path, identity)) || !isCurrent() || signal.aborted) {
    return refused('The song or selected file changed while relinking. Try again after it stops or finishes syncing.');
  }
  return isReplacement ? replace(running, media, { path, fingerprint }) : move(running, media, path);
}

/**
 * The show's state stays as it is, so there is nothing to install, only a broadcast once the store
 * has accepted the new path.
 */
function move(running: LibraryRunning, media: MediaRow, path: string): LibraryFileResult {
  if (!running.store.relinkMedia(media, path)) return refused(LINK_CHANGED);
  running.broadcast();
  return { ok: true, notice: 'Song file relinked.' };
}

/**
 * The new state is installed only after the store answers 'updated'. With 'duplicate' or 'stale'
 * it is dropped, and the running show keeps the old recording.
 */
function replace(
  running: LibraryRunning,
  media: MediaRow,
  replacement: { readonly path: string; readonly fingerprint: string },
): LibraryFileResult {
  const state = withReplacedRecording(running.state, media.id);
  switch (running.store.replaceMedia(state, media, replacement)) {
    case 'duplicate':
      return refused(
        'This replacement was just imported as another song. Choose the original, or use the existing version.',
      );
    case 'stale':
      return refused(LINK_CHANGED);
    case 'updated':
      running.install(state, []);
      return {
        ok: true,
        notice: 'Replacement linked. Review its content rating before using the song in an age-restricted show.',
      };
  }
}

/**
 * Playback names a request and the request names the version. Without playback, or with a request
 * that isn't found, no song counts as active.
 */
function isActive({ state }: LibraryRunning, versionId: string): boolean {
  return state.playback !== null && byId.find(state.requests, state.playback.requestId)?.versionId === versionId;
}

function isPlaybackBusy(underWay: UnderWay): boolean {
  return underWay.has('playbackTransition', 'transportAction');
}

/**
 * `linkTo` compares the answer with 0, so the order of the buttons matters. Default and cancel are
 * both 1, which keeps the old link.
 */
function confirmation(filename: string, title: string): MessageBox {
  return {
    kind: 'warning',
    picture: null,
    title: '',
    message: 'The selected file differs from the original recording.',
    detail: `Melvane found different file contents in “${filename}”. A revised export or Dropbox conflicted copy can differ. Select Cancel to choose the original. Use This Replacement only if this is the video you want linked to “${title}”. Melvane keeps the song and queue entries, resets its content rating for review, and leaves both files on disk.`,
    buttons: ['Use This Replacement', 'Cancel'],
    default: 1,
    cancel: 1,
  };
}
