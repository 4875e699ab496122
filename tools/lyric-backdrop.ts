// Makes the video that loops behind lyrics: `node tools/lyric-backdrop.ts`. The result is part of the sources.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';

const OUTPUT = join(import.meta.dirname, '../assets/backdrops/qmr-karaoke-v3.mp4');

/** Small pictures made large have no edges that could be taken for letters. */
const WIDTH = 160;
const HEIGHT = 90;
const FRAMES_PER_SECOND = 25;

/**
 * It moves, rests and moves on: each song made over it pays for all that moves, however slowly, and nothing for a rest.
 * A rest is one picture that stays, since a codec changes even equal ones a little.
 */
const MOVING = 8 * FRAMES_PER_SECOND;
const RESTING = 16 * FRAMES_PER_SECOND;
const FRAMES = 4 * MOVING;

/**
 * As light as black words need it (3:1), and as dark as white and yellow ones do (4.5:1), everywhere: discs bring words
 * in all of these colours.
 */
const DARKEST = 0.107;
const LIGHTEST = 0.15;

type Colour = readonly [red: number, green: number, blue: number];

/** In linear light. */
const BLUE: Colour = [0.05, 0.11, 0.42];
const VIOLET: Colour = [0.2, 0.08, 0.4];
const TEAL: Colour = [0.02, 0.17, 0.24];

/** From 0 to 1. Whatever moves comes back after whole turns, so that the last picture leads to the first. */
function wave(across: number, down: number, time: number, turns: number, phase: number): number {
  const turn = 2 * Math.PI * time;
  const bend = 0.9 * Math.sin(2.1 * down + turn + phase) + 0.5 * Math.cos(1.7 * across - turn * turns);
  return 0.5 + 0.5 * Math.sin(2.3 * across + 1.4 * down + bend + turn * turns + phase);
}

function colourAt(across: number, down: number, time: number): Colour {
  const violet = wave(across, down, time, 1, 0);
  const teal = wave(down * 1.3, across * 0.7, time, -1, 2) * (1 - violet);
  const mixed = BLUE.map((blue, channel) => {
    return blue * (1 - violet - teal) + (VIOLET[channel] ?? 0) * violet + (TEAL[channel] ?? 0) * teal;
  });
  const [red = 0, green = 0, blue = 0] = mixed;
  const light = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  const wanted = DARKEST + (LIGHTEST - DARKEST) * wave(across * 0.8, down * 1.2, time, 1, 4);
  return [(red * wanted) / light, (green * wanted) / light, (blue * wanted) / light];
}

/** As screens expect it, in 16 bits: 8 would show as steps once the picture is large. */
function encoded(light: number): number {
  const value = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
  return Math.round(Math.min(1, value) * 65_535);
}

/** Moves start and stop softly. The first picture lies amid one, where nobody sees that the video begins anew. */
function timeOf(frame: number): number {
  const moves = frame / MOVING + 0.5;
  const way = moves % 1;
  return ((moves - way + way * way * (3 - 2 * way)) * MOVING) / FRAMES;
}

function picture(frame: number): Buffer {
  const pixels = Buffer.alloc(WIDTH * HEIGHT * 6);
  for (let pixel = 0; pixel < WIDTH * HEIGHT; pixel += 1) {
    const across = (pixel % WIDTH) / HEIGHT;
    const down = Math.floor(pixel / WIDTH) / HEIGHT;
    for (const [channel, light] of colourAt(across, down, timeOf(frame)).entries()) {
      pixels.writeUInt16LE(encoded(light), pixel * 6 + channel * 2);
    }
  }
  return pixels;
}

mkdirSync(dirname(OUTPUT), { recursive: true });
const pictures = ['-f', 'rawvideo', '-pix_fmt', 'rgb48le', '-s', `${WIDTH}x${HEIGHT}`, '-r', `${FRAMES_PER_SECOND}`];
const large = 'scale=1280:720:flags=bicubic+accurate_rnd:out_color_matrix=bt709:out_range=tv,format=yuv420p';
/** The picture before a rest stays until it is over. */
const rests = `setpts=N+${RESTING}*ceil(N/${MOVING}-0.5)`;
/** A picture that stays is coded by itself: so it needs no mending while it is seen, neither here nor in a song. */
const keyframes = ['-force_key_frames', `expr:eq(mod(n,${MOVING}),${MOVING / 2})`];
const moving = ['-vf', `${large},${rests}`, '-fps_mode', 'vfr', ...keyframes];
const bt709 = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
const codec = ['-c:v', 'libx264', '-preset', 'slow', '-crf', '16', '-x264-params', 'aq-mode=3'];
const plain = ['-map_metadata', '-1', '-fflags', '+bitexact', '-flags:v', '+bitexact', '-movflags', '+faststart'];
const ffmpeg = spawn(
  'ffmpeg',
  ['-v', 'error', '-y', ...pictures, '-i', 'pipe:0', ...moving, ...codec, ...bt709, ...plain, OUTPUT],
  { stdio: ['pipe', 'inherit', 'inherit'] },
);
const ended = once(ffmpeg, 'exit');
for (let frame = 0; frame < FRAMES; frame += 1) {
  if (!ffmpeg.stdin.write(picture(frame))) await once(ffmpeg.stdin, 'drain');
}
ffmpeg.stdin.end();
[process.exitCode] = await ended;
