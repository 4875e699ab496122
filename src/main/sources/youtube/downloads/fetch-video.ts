import { connect } from 'node:net';
import { freeBytes } from '../../../../machine/free-space.ts';
import { heardLines } from '../../../../machine/heard-lines.ts';
import { ProgramError, runProgram } from '../../../../machine/run-program.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { NoConnection } from '../../../preparation/preparation-queue.ts';
import { findFfmpegTool } from '../../../programs/find-executable.ts';
import type { YtDlpLaunch } from '../../../programs/yt-dlp-launch.ts';
import { managedYtDlpOptions, YT_DLP_INSTALLATION, ytDlpEnvironment } from '../../../programs/yt-dlp-program.ts';

const LONGEST_MS = 30 * 60 * 1000;
/** Each progress is told to the pages. A yt-dlp that prints without end must not fill their memory. */
const PROGRESS_EVERY_MS = 200;
const SITE = 'www.youtube.com';
const LONGEST_CONNECTING_MS = 5000;
/** Less than a song takes. yt-dlp removes the piece that didn't fit, so a full drive has a little room again. */
const LEAST_FREE_BYTES = 50 * 1024 ** 2;
/** Of yt-dlp: it doesn't know one of the options. */
const UNKNOWN_OPTION = 2;

const WHOLE = 'best[ext=mp4][vcodec^=avc1][acodec^=mp4a]';
/** Only ffmpeg can bring picture and sound together. */
const IN_PARTS = `bestvideo[ext=mp4][vcodec^=avc1]+bestaudio[ext=m4a][acodec^=mp4a]/${WHOLE}`;

export interface Fetching {
  readonly launch: YtDlpLaunch;
  readonly signal: AbortSignal;
  /** In percent. Picture and sound come one after the other. */
  progress(percent: number): void;
}

/** Has yt-dlp put a video into `folder` as "video.mp4". Whatever it leaves there begins with "video.", too. */
export async function fetchVideo(
  folder: string,
  videoId: string,
  { launch, signal, progress }: Fetching,
): Promise<void> {
  const ffmpeg = await findFfmpegTool('ffmpeg');
  /** Empty: several videos. */
  let named: string | null = null;
  let lastProgress = Number.NEGATIVE_INFINITY;
  await runProgram({
    program: launch.program,
    arguments: [
      ...['--ignore-config', '--no-plugin-dirs', '--no-cache-dir'],
      ...['--no-playlist', '--no-simulate', '--no-overwrites'],
      ...['--no-write-info-json', '--no-write-thumbnail', '--no-write-subs', '--no-write-auto-subs'],
      ...managedYtDlpOptions(launch.runtime),
      ...(ffmpeg === null ? [] : ['--ffmpeg-location', ffmpeg]),
      ...['--socket-timeout', '20', '--retries', '2', '--fragment-retries', '2'],
      ...['--max-filesize', '2G'],
      ...['--newline', '--quiet', '--no-warnings', '--progress', '--progress-delta', '0.5'],
      ...['--print', 'before_dl:QMR_ID:%(id)s'],
      ...['--progress-template', 'download:QMR_PROGRESS:%(progress._percent_str)s'],
      ...['--format', ffmpeg === null ? WHOLE : IN_PARTS, '--merge-output-format', 'mp4'],
      ...['--output', 'video.%(ext)s'],
      ...['--', `https://${SITE}/watch?v=${videoId}`],
    ],
    environment: ytDlpEnvironment(launch.runtime !== null) ?? null,
    folder,
    priority: 'lowest',
    longestMs: LONGEST_MS,
    signal,
    hear: heardLines((line) => {
      if (line.startsWith('QMR_ID:')) {
        const id = line.slice('QMR_ID:'.length);
        named = named === null || named === id ? id : '';
      }
      const [, percent] = /^QMR_PROGRESS:\s*(\d+(?:\.\d+)?)%$/.exec(line) ?? [];
      if (percent === undefined || performance.now() - lastProgress < PROGRESS_EVERY_MS) return;
      lastProgress = performance.now();
      progress(Math.min(Number(percent), 100));
    }),
  }).catch((error: unknown) => {
    throw error instanceof ProgramError && error.cause === UNKNOWN_OPTION ? tooOld(launch) : error;
  });
  if (named !== videoId) {
    throw new Refusal('The download did not confirm the selected YouTube recording.');
  }
}

function tooOld({ canBePrepared }: YtDlpLaunch): Refusal {
  const remedy = canBePrepared ? 'Prepare a managed build' : `Install the newest with ${YT_DLP_INSTALLATION}`;
  return new Refusal(`This yt-dlp is too old. ${remedy} or choose a newer one in Preferences.`);
}

/** What the host reads when yt-dlp gave up. `folder` still has in it what had arrived. */
export async function fetchingFailure(cause: ProgramError, folder: string): Promise<Error> {
  if (cause.reason === 'cancelled') return cause;
  if (cause.reason === 'too-long') {
    return new Refusal('Video download exceeded 30 minutes. Retry when the connection is available.');
  }
  if ((await freeBytes(folder)) < LEAST_FREE_BYTES) return new Refusal(NOT_WRITTEN, { cause });
  if (!(await canConnect())) return new NoConnection('YouTube can’t be reached. The download goes on by itself.');
  return new Refusal(
    'yt-dlp could not download this video. Check yt-dlp/FFmpeg installation, the connection and video availability, then retry.',
    { cause },
  );
}

export const NOT_WRITTEN = 'Video download failed. Check the destination and available disk space, then retry.';

/** yt-dlp only says that it failed, and a computer in a network may still have no way out. */
function canConnect(): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const socket = connect({ host: SITE, port: 443, timeout: LONGEST_CONNECTING_MS });
  socket.on('connect', () => resolve(true));
  socket.on('error', () => resolve(false));
  socket.on('timeout', () => resolve(false));
  return promise.finally(() => socket.destroy());
}
