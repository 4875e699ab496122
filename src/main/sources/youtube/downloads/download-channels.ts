/*
 * Connects the pages' requests about YouTube downloads to the download service, to adding a video
 * and to the folder dialog. Arguments are checked here before they are passed on, and a shutdown
 * keeps new batches and dialogs from beginning.
 */
import type { Answers } from '../../../../bridges/members.ts';
import type { youtubeDownloads } from '../../../../bridges/youtube-downloads.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import type { Running } from '../../../running.ts';
import type { Uses } from '../../../services.ts';
import { addVideo } from './add-video.ts';

export function youtubeDownloadsAnswers(
  running: Running,
  { videoDownloads }: Uses<'videoDownloads'>,
): Answers<typeof youtubeDownloads> {
  return {
    youtubeDownloads: {
      status: () => videoDownloads.status,
      start(versionId) {
        if (typeof versionId !== 'string') throw new Refusal('Choose a YouTube song.');
        return videoDownloads.start(versionId);
      },
      // An id that isn't text cancels nothing and gives false, where `start` refuses with a
      // sentence.
      cancel: (id) => typeof id === 'string' && videoDownloads.cancel(id),
      viewCleanupDirectory: videoDownloads.viewLeftFolder,
      cacheUsage: videoDownloads.usage,
      startBulk: () => !running.shuttingDown && videoDownloads.batches.start(),
      stopBulk: () => videoDownloads.batches.stop(),
    },
    addYouTube: (input) => addVideo(running, input),
    async chooseVideoCacheDirectory() {
      const { hostWindow, desktop } = running;
      // The dialog needs a window to belong to.
      if (hostWindow === null || running.shuttingDown) return null;
      const folder = await desktop.files.chooseFolder(hostWindow, {
        title: 'Choose remote media cache folder',
        button: 'Choose',
        startAt: null,
      });
      // The shutdown may have begun while the dialog was open; the choice is dropped then.
      return running.shuttingDown ? null : folder;
    },
    revealVideoCacheDirectory: videoDownloads.openFolder,
  };
}
