/*
 * Asks ffprobe for the length of an audio file and takes the answer only when there is an audio
 * stream and the length lies within the bounds. The JSON goes to `durationIn` inside the same
 * `try` as the run, so an error in either reaches the caller as a `Refusal`.
 */
import { ProgramError, readProgramOutput } from '../../machine/run-program.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { findFfmpegTool } from './find-executable.ts';

const PROBE_MS = 15_000;
const MAX_OUTPUT_BYTES = 8192;
const MIN_SECONDS = 0.001;
const MAX_SECONDS = 7200;

/** In whole milliseconds. `container`: ffmpeg's name of the only format in which the file is read. */
export async function probeAudioDuration(path: string, container: string, signal: AbortSignal): Promise<number> {
  const ffprobe = await findFfmpegTool('ffprobe');
  if (ffprobe === null) {
    throw new Refusal('FFprobe was not found. Check the media tools in Preferences and install FFmpeg with FFprobe.');
  }
  try {
    const output = await readProgramOutput(
      {
        program: ffprobe,
        arguments: [
          ...['-v', 'error', '-protocol_whitelist', 'file,pipe', '-f', container, '-i', path],
          ...['-select_streams', 'a:0', '-show_entries', 'stream=codec_type:format=duration', '-of', 'json'],
        ],
        environment: null,
        folder: null,
        priority: 'normal',
        longestMs: PROBE_MS,
        signal,
      },
      MAX_OUTPUT_BYTES,
    );
    return durationIn(JSON.parse(output));
  } catch (cause) {
    // Only a program that didn't start points to the installation. Output that can't be parsed and
    // a length out of bounds get the sentence about the file.
    throw cause instanceof ProgramError && cause.reason === 'not-started'
      ? new Refusal('FFprobe was not found. Install FFmpeg with FFprobe and add both to PATH, then retry.', { cause })
      : new Refusal('The paired audio could not be read or is longer than two hours. Check the file and try again.', {
          cause,
        });
  }
}

function durationIn(probe: unknown): number {
  const { streams, format } = isRecord(probe) ? probe : {};
  const stream: unknown = Array.isArray(streams) ? streams[0] : null;
  // A missing or unreadable duration becomes NaN here. The bounds below are written as a negated
  // range because NaN fails both comparisons and is thus refused.
  const seconds = isRecord(format) ? Number(format.duration) : Number.NaN;
  const isAudio = isRecord(stream) && stream.codec_type === 'audio';
  if (!isAudio || !(seconds >= MIN_SECONDS && seconds <= MAX_SECONDS)) throw new Error('No audio of such a length.');
  // Rounded down: 12.3456 seconds give 12345. The lower bound keeps the result from being 0.
  return Math.floor(seconds * 1000);
}
