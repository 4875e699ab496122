/*
 * Asks yt-dlp for the facts of one video, without downloading it, and turns its upload day into a
 * date with hyphens. A run that fails, output that isn't JSON or an answer about another video
 * rejects; only a missing or impossible day gives null.
 */
import { validTrackDate } from '../../../../domain/library/track-facts.ts';
import { readProgramOutput } from '../../../../machine/run-program.ts';
import { isRecord } from '../../../../shared/record.ts';
import type { YtDlpLaunch } from '../../../programs/yt-dlp-launch.ts';
import { managedYtDlpOptions, ytDlpEnvironment } from '../../../programs/yt-dlp-program.ts';

const LONGEST_MS = 12_000;
const LARGEST_OUTPUT = 8 * 1024 ** 2;

/** As the video's page says; null: it names no day. */
export async function uploadDay(
  { program, runtime }: YtDlpLaunch,
  videoId: string,
  signal: AbortSignal,
): Promise<string | null> {
  const run = {
    program,
    arguments: [
      ...['--ignore-config', '--no-plugin-dirs', '--no-cache-dir', '--no-playlist', '--no-progress'],
      ...managedYtDlpOptions(runtime),
      ...['--retries', '0', '--skip-download', '--dump-single-json'],
      ...['--', `https://www.youtube.com/watch?v=${videoId}`],
    ],
    environment: ytDlpEnvironment(runtime !== null) ?? null,
    folder: null,
    priority: 'lowest',
    longestMs: LONGEST_MS,
    signal,
  } as const;
  const video: unknown = JSON.parse(await readProgramOutput(run, LARGEST_OUTPUT));
  if (!isRecord(video) || video.id !== videoId) throw new Error('yt-dlp tells of another video.');
  // "20240131" becomes "2024-01-31". Without a match the three parts are undefined, and the text
  // made of them is left to `validTrackDate` to turn down.
  const [, year, month, day] = /^(\d{4})(\d{2})(\d{2})$/.exec(String(video.upload_date)) ?? [];
  const date = `${year}-${month}-${day}`;
  return validTrackDate(date) ? date : null;
}
