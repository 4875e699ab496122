/*
 * Makes a playable video from a CDG file and its MP3 in one ffmpeg run, with or without another
 * video behind the lyrics. The disc file is lengthened first, the mask is then written from it if
 * there is a backdrop, and ffmpeg starts last. Filters and maps name the inputs by position: 0 is
 * the disc, 1 the audio, 2 the mask and 3 the backdrop, so the order of the arguments matters.
 */
import { appendFile, lstat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Refusal } from '../../../shared/refusal.ts';
import { runFfmpegConversion } from '../../programs/ffmpeg-conversion.ts';
import { PACKET_BYTES, writeCdgAlphaMask } from './cdg-alpha-mask.ts';
import { type ConvertPair, LOCAL_FILES_ONLY, PLAYABLE_VIDEO } from './convert-pair.ts';

/** Two pictures of the video. */
const LAST_PACKETS = 24;

/**
 * Holds the last picture for another 7200 seconds, so lyrics that end early stay on the screen
 * while the music goes on.
 */
const LAST_PICTURE_STAYS = 'tpad=stop_mode=clone:stop_duration=7200';

/**
 * Twice the 300 by 216 pixels of a CDG picture; neighbor keeps the edges of the letters sharp.
 */
const SOLID = `fps=25,scale=600:432:flags=neighbor,format=yuv420p,${LAST_PICTURE_STAYS}`;

/**
 * The same shape as 300 by 216, enlarged to the full height of the 720 lines.
 */
const LYRICS_SIZE = 'scale=1000:720:flags=neighbor,setsar=1';
/**
 * Black in the mask is transparent, so the backdrop shows through the disc's border. The measures
 * are in the disc's own pixels, so this has to come before the scaling.
 */
const BORDER = [
  'drawbox=x=0:y=0:w=iw:h=12:color=black:t=fill',
  'drawbox=x=0:y=ih-12:w=iw:h=12:color=black:t=fill',
  'drawbox=x=0:y=0:w=6:h=ih:color=black:t=fill',
  'drawbox=x=iw-6:y=0:w=6:h=ih:color=black:t=fill',
].join(',');
/** Every third picture of the mask counts, at the time of the disc's packet. */
const MASK_TIMES = "select='eq(mod(n,3),2)',setpts=PTS/3-2/(900*TB)";

/**
 * alphamerge takes the grey of the mask as the opacity of the colours, and needs both in the same
 * size. The backdrop is enlarged until it covers 1280 by 720, and the rest is cut off. The lyrics
 * sit in the middle, (1280 - 1000) / 2 = 140 pixels from either side.
 */
const OVER_BACKDROP = [
  `[0:v]fps=25:start_time=0,format=rgb24,${LYRICS_SIZE},${LAST_PICTURE_STAYS}[colors]`,
  `[2:v]${MASK_TIMES},fps=25:start_time=0,format=gray,${BORDER},${LYRICS_SIZE},${LAST_PICTURE_STAYS}[mask]`,
  '[colors][mask]alphamerge[lyrics]',
  '[3:v]setpts=PTS-STARTPTS,fps=25,scale=1280:720:force_original_aspect_ratio=increase,crop=1280:720,setsar=1[backdrop]',
  '[backdrop][lyrics]overlay=x=(W-w)/2:y=(H-h)/2:format=auto,format=yuv420p[video]',
].join(';');

/** Without a backdrop the disc keeps its own picture. Over one, its background is transparent. */
export const convertCdg: ConvertPair = async ({ audio, lyrics, output, backdrop }, signal, progress) => {
  // Changes the given file itself, and has to come before the mask is made from it: otherwise the
  // mask would lack the pictures of these packets.
  await appendFile(lyrics, lastPackets());
  // The options are repeated because ffmpeg applies them only to the input that follows.
  const disc = [...LOCAL_FILES_ONLY, '-f', 'cdg', '-i', lyrics, ...LOCAL_FILES_ONLY, '-f', 'mp3', '-i', audio];
  const picture =
    backdrop === null
      ? ['-map', '0:v:0', '-map', '1:a:0', '-vf', SOLID]
      : await overBackdrop(backdrop, lyrics, `${output}.alpha.cdg`, signal);
  // picture comes straight after disc, because it may begin with two more inputs. With -n an
  // existing output is not overwritten.
  await runFfmpegConversion(
    {
      arguments: [
        ...['-hide_banner', '-nostdin', '-v', 'error', '-n'],
        ...disc,
        ...picture,
        ...PLAYABLE_VIDEO,
        ...['-movflags', '+faststart'],
      ],
      output,
      folder: dirname(output),
      installMessage:
        'FFmpeg was not found. Install an FFmpeg build with CD Graphics, H.264 and AAC support and add it to PATH.',
      decodeMessage:
        backdrop === null
          ? 'FFmpeg could not decode this pair. Check that the audio and CDG are valid and matching.'
          : 'FFmpeg could not render this CDG pair with the selected backdrop. Check the pair and backdrop video, or disable the backdrop in Preferences and retry.',
    },
    signal,
    progress,
  );
};

/** They draw nothing. Without them ffmpeg would drop the disc's last picture, for which no other follows. */
function lastPackets(): Buffer {
  // A disc plays 300 packets a second, so 24 of them last 0.08 seconds, which is two pictures at
  // 25 a second.
  const packets = Buffer.alloc(LAST_PACKETS * PACKET_BYTES);
  for (let at = 0; at < packets.length; at += PACKET_BYTES) packets.writeUInt8(9, at);
  return packets;
}

async function overBackdrop(
  backdrop: string,
  disc: string,
  mask: string,
  signal: AbortSignal,
): Promise<readonly string[]> {
  // Looked at before the mask is written, so an unusable backdrop costs no work. A symbolic link
  // doesn't count as a file here.
  const status = await lstat(backdrop).catch(() => null);
  if (!status?.isFile() || status.size === 0) {
    throw new Refusal(
      'The selected lyric backdrop is unavailable. Choose another backdrop or disable it in Preferences, then retry the import.',
    );
  }
  // The mask file must not exist yet, since it is opened for exclusive creation.
  await writeCdgAlphaMask(disc, mask, signal);
  // The backdrop repeats without end, so it can be shorter than the song. Sound is mapped from
  // input 1 only, which leaves out the backdrop's own.
  return [
    ...[...LOCAL_FILES_ONLY, '-f', 'cdg', '-i', mask],
    ...[...LOCAL_FILES_ONLY, '-stream_loop', '-1', '-f', 'mov', '-i', backdrop],
    ...['-filter_complex', OVER_BACKDROP, '-map', '[video]', '-map', '1:a:0'],
  ];
}
