/*
 * Turns one audio file and its LRC text into an MP4 with the lyrics burnt into the picture. The
 * text is parsed first, then the audio's duration bounds the cues, and the resulting WebVTT is
 * written beside the output for a single ffmpeg run. That run is given the same folder, because
 * the filter names the subtitle file without a path.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Refusal } from '../../../shared/refusal.ts';
import { probeAudioDuration } from '../../programs/audio-duration.ts';
import { runFfmpegConversion } from '../../programs/ffmpeg-conversion.ts';
import { type ConvertPair, LOCAL_FILES_ONLY, PLAYABLE_VIDEO } from './convert-pair.ts';
import { exportLrcWebVtt } from './export-web-vtt.ts';
import { AUDIO_CONTAINERS, extensionOf } from './find-pair.ts';
import { parseLrc } from './parse-lrc.ts';

/** The filter reads this name in its own way, in which a path could mean something else. */
const SUBTITLES = 'lyrics.vtt';
/**
 * Commas also separate the filters of a chain, so this list has to stay inside the quotes of
 * force_style.
 */
const STYLE = 'FontName=Arial,Fontsize=22,Bold=1,Outline=2,Shadow=0,MarginV=28,MarginL=25,MarginR=25';
/**
 * Scaling covers the frame before the crop cuts the excess: a backdrop of 640x480 becomes
 * 1280x960, then loses 120 rows at the top and at the bottom.
 */
const PICTURE = [
  'fps=25:start_time=0,scale=1280:720:force_original_aspect_ratio=increase,crop=1280:720,setsar=1',
  `subtitles=${SUBTITLES}:force_style='${STYLE}'`,
  'format=yuv420p',
].join(',');

/** The lyrics appear line by line, over the backdrop or on black. */
export const convertLrc: ConvertPair = async ({ audio, lyrics, output, backdrop }, signal, progress) => {
  const parsed = parseLrc(await readLyrics(lyrics, signal));
  const container = AUDIO_CONTAINERS.get(extensionOf(audio));
  if (container === undefined) throw new Refusal('This LRC audio format is unsupported.');
  const subtitles = exportLrcWebVtt(parsed, await probeAudioDuration(audio, container, signal));
  if (subtitles === null) {
    throw new Refusal(
      'No timed lyric lines fall within the audio. Check the LRC timestamps and its matching audio file.',
    );
  }
  const folder = dirname(output);
  // With `wx` the write fails if the name is taken, so each conversion needs a folder without an
  // earlier subtitle file.
  await writeFile(join(folder, SUBTITLES), subtitles, { flag: 'wx', mode: 0o600 });
  // Both branches give exactly one input, which must stay number 1 for `-map 1:v:0`. Neither ends
  // by itself, so `-shortest` stops the video with the audio, or `-t` after 7200 seconds.
  const behind =
    backdrop === null
      ? ['-f', 'lavfi', '-i', 'color=c=black:s=1280x720:r=25']
      : [...LOCAL_FILES_ONLY, '-stream_loop', '-1', '-f', 'mov', '-i', backdrop];
  // Only sound is mapped from input 0, so a cover picture in the audio file can't become the video
  // stream.
  await runFfmpegConversion(
    {
      arguments: [
        ...['-hide_banner', '-nostdin', '-v', 'error', '-n'],
        ...[...LOCAL_FILES_ONLY, '-f', container, '-i', audio],
        ...behind,
        ...['-map', '1:v:0', '-map', '0:a:0', '-map_metadata', '-1', '-vf', PICTURE],
        ...PLAYABLE_VIDEO,
        ...['-t', '7200', '-movflags', '+faststart'],
      ],
      output,
      folder,
      installMessage: 'FFmpeg was not found. Add FFmpeg with libass, H.264 and AAC support to PATH, then retry.',
      decodeMessage:
        backdrop === null
          ? 'FFmpeg could not render this LRC pair. Check the paired audio and use an FFmpeg build with libass, H.264 and AAC support.'
          : 'FFmpeg could not render this LRC pair with the selected backdrop. Check libass support and the source files, or choose Solid Background and retry.',
    },
    signal,
    progress,
  );
};

async function readLyrics(path: string, signal: AbortSignal): Promise<string> {
  try {
    // `fatal` makes malformed bytes throw, where the default would silently put replacement
    // characters into the lyrics.
    return new TextDecoder('utf-8', { fatal: true }).decode(await readFile(path, { signal }));
  } catch (cause) {
    throw new Refusal('The staged lyrics could not be read as UTF-8. Save the LRC as UTF-8 and retry.', { cause });
  }
}
