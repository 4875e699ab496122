/*
 * Answers what the host asks about the outside programs: how they stand, and to fetch or install
 * them. A request that can't be taken up is thrown as a `Refusal`, while work that fails once
 * begun comes back through `resultOf` as a result with a sentence.
 */
import type { MediaToolResult, mediaTools } from '../../bridges/media-tools.ts';
import type { Answers } from '../../bridges/members.ts';
import { Refusal } from '../../shared/refusal.ts';
import { isYtDlpChannel } from '../../shared/yt-dlp-channel.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { resolveYtDlpExecutable, YT_DLP_INSTALLATION } from './yt-dlp-program.ts';

export function mediaToolsAnswers(
  running: Running,
  { mediaTools: { ytDlp, ffmpeg } }: Uses<'mediaTools'>,
): Answers<typeof mediaTools> {
  // Done before the answers are handed out, so no download asked for through them can have begun.
  ytDlp.removeUnfinished();
  return {
    mediaToolStatus: async (channel) => {
      if (!isYtDlpChannel(channel)) throw new Refusal('Invalid yt-dlp release channel.');
      const [{ version, ready }, tools] = await Promise.all([ytDlp.status(channel), ffmpeg.status()]);
      // A build that could be fetched counts even when it isn't ready. Only without one are the
      // installed copies searched, and the command is offered if that finds none.
      const isThere = version !== null || (await resolveYtDlpExecutable('')) !== null;
      const installYtDlpWith = isThere ? null : YT_DLP_INSTALLATION;
      return { ytDlpVersion: version, ytDlpReady: ready, installYtDlpWith, ...tools };
    },
    prepareMediaDownloader: (channel) => {
      if (running.shuttingDown || !isYtDlpChannel(channel)) throw new Refusal('Cannot prepare this yt-dlp build.');
      return resultOf(ytDlp.prepare(channel), 'Could not prepare the verified yt-dlp build.', () =>
        running.diagnostics.record('media-tool-prepare-failed'),
      );
    },
    installFfmpeg: () => {
      if (running.shuttingDown) throw new Refusal('Application is shutting down.');
      return resultOf(ffmpeg.installMissing(), 'FFmpeg installation failed.', () => {});
    },
  };
}

async function resultOf(work: Promise<unknown>, otherwise: string, failed: () => void): Promise<MediaToolResult> {
  try {
    await work;
    return { ok: true };
  } catch (error) {
    failed();
    // The sentence of a `Refusal` is meant for the host; any other error is replaced by
    // `otherwise`.
    return { ok: false, error: error instanceof Refusal ? error.message : otherwise };
  }
}
