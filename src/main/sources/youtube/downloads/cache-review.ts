/*
 * Asks the host whether the videos downloaded ahead should stay, and moves them to the system's
 * trash if he says so. The returned function shows the question, feeds `trashVideos` with
 * candidates from the library, and ends with a summary. `trashVideos` calls back into `mayGo` and
 * `trashVideo`, which know the show, the queue and the store. Because the show goes on meanwhile,
 * state is read afresh after waiting, not remembered from before the question.
 */
import { setImmediate } from 'node:timers/promises';
import type { Settings } from '../../../../domain/settings/settings.ts';
import { isActive } from '../../../../domain/show/request-status.ts';
import type { AppWindow } from '../../../../platform/platform.ts';
import type { CheckSongFile } from '../../../media/check-song-file.ts';
import type { Running } from '../../../running.ts';
import type { Uses } from '../../../services.ts';
import { isFolder, openCacheFolder } from './cache-folder.ts';
import { type TrashCandidate, type TrashResult, trashVideos } from './cache-trash.ts';
import type { VideoSupplier } from './video-supplier.ts';

const LOOKED_AT_ONCE = 100;
const TRASH = 'Trash Cached Items';
const VIEW = 'View Cache Directory';
const KEEP = 'Acknowledge';

/** Videos are downloaded ahead. */
export function downloadsAhead({ karaokeNerdsAutoCache, retainRemoteMedia }: Settings): boolean {
  return karaokeNerdsAutoCache && retainRemoteMedia;
}

/** Asks the host what becomes of the videos that were downloaded ahead, when he no longer wants that. */
export function createCacheReview(
  running: Running,
  services: Uses<'preparation' | 'underWay'>,
  supplier: VideoSupplier,
  check: CheckSongFile,
): (folder: string) => Promise<void> {
  let isOpen = false;

  const ask = async (window: AppWindow, folder: string): Promise<boolean> => {
    // Viewing the folder isn't an answer, so the question comes back afterwards, with the folder
    // checked anew: a drive may have been unplugged in between.
    for (;;) {
      const isThere = await isFolder(folder);
      // The check of the folder took time; a question must not appear on a window that has been
      // replaced.
      if (running.hostWindow !== window || running.shuttingDown) return false;
      // Keeping stands last in both lists, so `buttons.length - 1` makes it the default and the
      // cancel answer: index 2 of three buttons, index 0 when it is alone.
      const buttons = isThere ? [TRASH, VIEW, KEEP] : [KEEP];
      const answer = await running.desktop.showMessage(window, {
        kind: 'question',
        picture: null,
        title: 'Karaoke Nerds precache turned off',
        message: 'Keep the Karaoke Nerds videos already downloaded?',
        detail: isThere
          ? 'Trash Cached Items moves verified Karaoke Nerds videos to the system Trash. Imported files, songs in your queue or playlists, and other sources are kept. A download already in progress may finish.'
          : 'The saved cache folder is currently unavailable.',
        buttons,
        default: buttons.length - 1,
        cancel: buttons.length - 1,
      });
      if (buttons[answer] !== VIEW) return buttons[answer] === TRASH;
      await openCacheFolder(running, folder).catch(() =>
        running.application.showErrorBox(
          'Could not open the cache directory',
          'Check whether the drive is connected, then open the cache folder from Preferences.',
        ),
      );
    }
  };

  // Called before a video is examined and again right before it goes, so it has to answer from the
  // present state and must not wait for anything.
  const mayGo = ({ media }: TrashCandidate): boolean => {
    const { shuttingDown, settings, state, store } = running;
    const { underWay, preparation } = services;
    const isBusy = underWay.has('restart', 'sessionChoice', 'playbackTransition', 'transportAction');
    if (shuttingDown || isBusy || downloadsAhead(settings) || !preparation.isHere(media.id)) return false;
    const { queue } = supplier;
    // The row is read again: if the recording has got another file or content since it was listed,
    // the proof no longer applies to it.
    const now = store.media(media.id);
    return (
      now?.path === media.path &&
      now.fingerprint === media.fingerprint &&
      // Whoever shares the file has the same content.
      store.mediaWithContent([media.fingerprint]).size === 1 &&
      store.mediaSourcePath(media.id) === null &&
      !state.requests.some(({ versionId, status }) => versionId === media.id && isActive(status)) &&
      queue.active !== media.id &&
      !queue.waiting.includes(media.id) &&
      !store.collections.containsRecording(media.id)
    );
  };

  const trashVideo = async ({ media }: TrashCandidate) => {
    // Announces that the file is leaving; `comeBack` must run however the move ends, hence the
    // `finally`.
    const comeBack = services.preparation.leaves(media.path);
    try {
      await supplier.whileLeaving(media.id, async () => {
        await running.desktop.programs.moveToTrash(media.path);
        // Only after the move has worked: if it throws, the store still knows the file that is
        // still there.
        running.store.detachCachedMedia(media);
      });
    } finally {
      comeBack();
    }
  };

  /** A library may have tens of thousands of them, and the show goes on meanwhile. */
  async function* candidates(): AsyncIterable<TrashCandidate> {
    let looked = 0;
    for (const { id, source, discoveryOrigin } of running.state.versions) {
      if (source?.provider !== 'youtube') continue;
      // Videos that the host added by a plain link have neither this origin nor a brand slug, and
      // are no part of the cache in question.
      if (discoveryOrigin !== 'karaokenerds' && source.brandSlug === undefined) continue;
      looked += 1;
      // Every hundredth video gives other work a turn.
      if (looked % LOOKED_AT_ONCE === 0) await setImmediate();
      const media = running.store.media(id);
      if (media) yield { media, videoId: source.videoId };
    }
  }

  return async (folder) => {
    const window = running.hostWindow;
    // One question at a time. Without a window there is nobody to ask.
    if (isOpen || window === null || running.shuttingDown) return;
    isOpen = true;
    try {
      // The host may have turned downloading ahead on again while the question was open; then the
      // videos stay.
      if (!(await ask(window, folder)) || downloadsAhead(running.settings)) return;
      const result = await trashVideos(folder, candidates(), {
        check,
        mayGo,
        trashVideo,
        trashMarker: (path) => running.desktop.programs.moveToTrash(path),
      });
      if (running.shuttingDown) return;
      services.preparation.followQueue();
      // The trash may take long. The summary goes only to the window that asked.
      if (running.hostWindow === window) await running.desktop.showMessage(window, summary(result));
    } finally {
      isOpen = false;
    }
  };
}

function summary({ moved, kept, failed }: TrashResult) {
  const count = moved === 0 ? 'No' : String(moved);
  // A video that went while its marker couldn't be moved counts as moved and as failed, hence
  // "fully". With 1 moved, 2 kept and 0 failed, the message speaks of "1 cached video" and the
  // detail holds only the sentence about the 2.
  const details = [
    kept > 0 && `${kept} kept because they are in use or could not be verified.`,
    failed > 0 && `${failed} could not be fully moved. Check the drive or open the cache directory in Preferences.`,
  ];
  return {
    kind: failed > 0 ? 'warning' : 'information',
    picture: null,
    title: 'Karaoke Nerds cache',
    message: `${count} cached ${moved === 1 ? 'video' : 'videos'} moved to Trash.`,
    detail: details.filter(Boolean).join(' '),
    buttons: ['OK'],
    default: 0,
    cancel: 0,
  } as const;
}
