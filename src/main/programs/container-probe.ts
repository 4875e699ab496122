import { readProgramOutput } from '../../machine/run-program.ts';
import { findFfmpegTool } from './find-executable.ts';

const DETAILS = {
  entries:
    'format=duration:format_tags=bpm,TBPM,initialkey,TKEY,key,tempo,CATALOGNUMBER,catalognumber,release_date,releasedate,TDRL,date',
  longestMs: 3500,
  largest: 16_384,
};
const SONG_TAGS = { entries: 'format_tags=title,artist', longestMs: 5000, largest: 8192 };

export type ProbeContainer = (path: string, extension: '.mp4' | '.mp3', signal: AbortSignal | null) => Promise<unknown>;

/** What ffprobe tells of a file, as parsed JSON; null without ffprobe. */
export const probeContainerFile: ProbeContainer = (path, extension, signal) => probe(path, extension, DETAILS, signal);

/** The same for title and artist of a video. */
export function probeSongTags(path: string, signal: AbortSignal): Promise<unknown> {
  return probe(path, '.mp4', SONG_TAGS, signal);
}

/** The file may come from anywhere: it is read as the one format that it should be, and can't lead to other files. */
async function probe(
  path: string,
  extension: '.mp4' | '.mp3',
  { entries, longestMs, largest }: typeof DETAILS,
  signal: AbortSignal | null,
): Promise<unknown> {
  const ffprobe = await findFfmpegTool('ffprobe');
  if (ffprobe === null || signal?.aborted) return null;
  const format = extension === '.mp4' ? ['-f', 'mov', '-enable_drefs', '0'] : ['-f', 'mp3'];
  const output = await readProgramOutput(
    {
      program: ffprobe,
      arguments: [
        ...['-v', 'error', '-protocol_whitelist', 'file,pipe', ...format, '-i', path],
        ...['-show_entries', entries, '-of', 'json=string_validation=fail'],
      ],
      environment: null,
      folder: null,
      priority: 'normal',
      longestMs,
      signal,
    },
    largest,
  );
  return JSON.parse(output);
}
