import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { pinnedYtDlp } from './pinned-yt-dlp.ts';
import { resolveYtDlpExecutable, YT_DLP_INSTALLATION } from './yt-dlp-program.ts';

export interface YtDlpLaunch {
  /** An absolute path. */
  readonly program: string;
  /** The script runtime for a build of ours; null for the host's own program, which finds one itself. */
  readonly runtime: string | null;
  /** There is a build of ours for this computer, whether it is this one or not. */
  readonly canBePrepared: boolean;
}

/** The one that the host named, else our build where there is one, else an installed one. Refuses with its sentence. */
export async function findYtDlp(running: Running, { mediaTools }: Uses<'mediaTools'>): Promise<YtDlpLaunch> {
  const { ytDlpExecutable, ytDlpChannel } = running.settings;
  const canBePrepared = pinnedYtDlp(ytDlpChannel, running.deployment.ytDlp) !== null;
  if (ytDlpExecutable === '' && canBePrepared) {
    return { program: await mediaTools.ytDlp.prepare(ytDlpChannel), runtime: process.execPath, canBePrepared };
  }
  const program = await resolveYtDlpExecutable(ytDlpExecutable);
  if (program !== null) return { program, runtime: null, canBePrepared };
  if (ytDlpExecutable === '') throw new Refusal(`yt-dlp was not found. Install it with ${YT_DLP_INSTALLATION}.`);
  throw new Refusal(
    canBePrepared
      ? 'yt-dlp was not found. Prepare a managed build or correct your custom executable in Preferences.'
      : 'yt-dlp was not found. Correct your custom executable in Preferences.',
  );
}
