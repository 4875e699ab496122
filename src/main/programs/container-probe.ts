import { readProgramOutput } from '../../machine/run-program.ts';
import { findFfmpegTool } from './find-executable.ts';

const PROBE_MS = 3500;
const MAX_OUTPUT_BYTES = 16_384;
const TAGS = 'bpm,TBPM,initialkey,TKEY,key,tempo,CATALOGNUMBER,catalognumber,release_date,releasedate,TDRL,date';

export type ProbeContainer = (path: string, extension: '.mp4' | '.mp3', signal: AbortSignal | null) => Promise<unknown>;

/**
 * What ffprobe tells of a file, as parsed JSON; null without ffprobe. The file may come from anywhere: it is read as the
 * one format that it should be, and can't lead to other files or addresses.
 */
export const probeContainerFile: ProbeContainer = async (path, extension, signal) => {
  const ffprobe = await findFfmpegTool('ffprobe');
  if (ffprobe === null || signal?.aborted) return null;
  const format = extension === '.mp4' ? ['-f', 'mov', '-enable_drefs', '0'] : ['-f', 'mp3'];
  const output = await readProgramOutput(
    {
      program: ffprobe,
      arguments: [
        ...['-v', 'error', '-protocol_whitelist', 'file,pipe', ...format, '-i', path],
        ...['-show_entries', `format=duration:format_tags=${TAGS}`, '-of', 'json=string_validation=fail'],
      ],
      environment: null,
      folder: null,
      priority: 'normal',
      longestMs: PROBE_MS,
      signal,
    },
    MAX_OUTPUT_BYTES,
  );
  return JSON.parse(output);
};
