import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { pinnedYtDlp } from './pinned-yt-dlp.ts';
import { resolveYtDlpExecutable } from './yt-dlp-program.ts';

export interface YtDlpLaunch {
  /** An absolute path. */
  readonly program: string;
  /** The script runtime for a build of ours; null for the host's own program, which finds one itself. */
  readonly runtime: string | null;
}

/** The one that the host named, else our build where there is one, else that of the search path. Refuses with its sentence. */
export async function findYtDlp(running: Running, { mediaTools }: Uses<'mediaTools'>): Promise<YtDlpLaunch> {
  const { ytDlpExecutable, ytDlpChannel } = running.settings;
  if (ytDlpExecutable !== '' || pinnedYtDlp(ytDlpChannel, running.deployment.ytDlp) === null) {
    return { program: await resolveYtDlpExecutable(ytDlpExecutable), runtime: null };
  }
  return { program: await mediaTools.ytDlp.prepare(ytDlpChannel), runtime: process.execPath };
}
