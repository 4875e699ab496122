/*
 * Puts together the tools that can be fetched, giving the yt-dlp side its places, its pinned
 * builds and the check that proves them.
 */
import type { CheckSongFile } from '../media/check-song-file.ts';
import type { Running } from '../running.ts';
import { FfmpegInstallation } from './ffmpeg-installation.ts';
import { managedToolsPlaces } from './managed-tools-folder.ts';
import { ManagedYtDlp } from './managed-yt-dlp.ts';
import { pinnedYtDlp } from './pinned-yt-dlp.ts';

/** The outside programs that can be fetched for the host. */
export interface MediaTools {
  readonly ytDlp: ManagedYtDlp;
  readonly ffmpeg: FfmpegInstallation;
  /**
   * Aborts the yt-dlp downloads and settles when they have ended, even if they failed.
   */
  shutdown(): Promise<void>;
}

export function createMediaTools(running: Running, check: CheckSongFile): MediaTools {
  const ytDlp = new ManagedYtDlp({
    places: managedToolsPlaces(running.profileFolder),
    // Null without releases in the deployment, and then `prepare` refuses.
    build: (channel) => pinnedYtDlp(channel, running.deployment.ytDlp),
    check,
    longestSilenceMs: 90_000,
  });
  return { ytDlp, ffmpeg: new FfmpegInstallation(), shutdown: () => ytDlp.shutdown() };
}
