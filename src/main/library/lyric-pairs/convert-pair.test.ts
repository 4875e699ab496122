/*
 * Renders short CDG and LRC pairs with the real ffmpeg, then decodes the videos and checks the
 * colour of single tiles at given times. The sound and the backdrop are made once while the module
 * loads, and the tests share them in one temporary folder. Each test writes its lyrics and its
 * video under names of its own there, and the folder goes when all are done.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { convertCdg } from './convert-cdg.ts';
import { convertLrc } from './convert-lrc.ts';
import { cdgDisc, writeTone } from './pairs.fixture.ts';

// A busy computer would hold up the tests for minutes.
vi.mock(import('../../../machine/process-groups.ts'), async (original) => ({
  ...(await original()),
  lowerPriority() {},
}));

const { signal } = new AbortController();
const folder = mkdtempSync(join(tmpdir(), 'convert-'));
const inFolder = (name: string) => join(folder, name);
afterAll(() => rmSync(folder, { recursive: true }));

// As long as the disc and the backdrop, so that neither the sound nor the loop of the backdrop
// changes what the disc tests see.
writeTone(inFolder('sound.mp3'), 1.6);
// Green, then blue.
const colours = (colour: string) => ['-f', 'lavfi', '-i', `color=${colour}:s=64x36:r=25:d=0.8`];
execFileSync('ffmpeg', [
  ...['-v', 'error', ...colours('0x00ff00'), ...colours('0x0000ff'), '-filter_complex', 'concat=n=2'],
  inFolder('backdrop.mp4'),
]);

type Pixel = 'black' | 'white' | 'red' | 'green' | 'blue' | 'grey';

/** What can be seen in tiles of the disc's screen, at a time in seconds. */
function pixelsOf(video: string, width: number, height: number) {
  // Area scaling averages all the pixels of a tile, so one value stands for the whole tile.
  const size = `scale=${width}:${height}:flags=area`;
  const frames = execFileSync(
    'ffmpeg',
    ['-v', 'error', '-i', video, '-vf', `fps=25,${size}`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
    { maxBuffer: 2 ** 28 },
  );
  return (seconds: number, column: number, row: number): Pixel => {
    // Frames follow each other without headers, three bytes a pixel. At 0.6 seconds, column 14,
    // row 9 of 64x18 tiles, this is frame 15: (15 * 1152 + 9 * 64 + 14) * 3 = 53,610.
    const start = (Math.round(seconds * 25) * width * height + row * width + column) * 3;
    // Beyond the last frame the slice is empty and the zeros read as black, so tests must ask for
    // times within the video.
    const [red = 0, green = 0, blue = 0] = frames.subarray(start, start + 3);
    const named = { red: [255, 0, 0], green: [0, 255, 0], blue: [0, 0, 255], black: [0, 0, 0], white: [255, 255, 255] };
    // Lossy encoding shifts colours a little, so a distance below 60 counts as a match. What is
    // near none of the five is grey.
    const near = Object.entries(named).find(
      ([, [r = 0, g = 0, b = 0]]) => Math.hypot(red - r, green - g, blue - b) < 60,
    );
    return (near?.[0] ?? 'grey') as Pixel;
  };
}

const box = { row: 8, columns: 4, rows: 2 };
const BLACK = [0, 0, 0] as const;
const WHITE = [15, 15, 15] as const;
const RED = [15, 0, 0] as const;

/** The background is red, then black, which has the colour of a word. */
const DISC = cdgDisc(1.6, [
  { at: 0, transparency: [0, 0, 0, 0, 63] },
  { at: 0, colours: [RED, BLACK, WHITE, BLACK, WHITE] },
  { at: 0, fill: 0 },
  { at: 0.4, colour: 1, column: 5, ...box },
  { at: 0.4, colour: 4, column: 15, ...box },
  { at: 0.8, fill: 3 },
  { at: 0.8, colour: 2, column: 25, ...box },
  // Nothing follows that could bring it into the picture.
  { at: 1.2, colour: 3, column: 25, ...box },
]);

test('a disc keeps its words over the backdrop, and its background and transparent colours let it through', async () => {
  writeFileSync(inFolder('over.cdg'), DISC);
  const [audio, lyrics, backdrop] = [inFolder('sound.mp3'), inFolder('over.cdg'), inFolder('backdrop.mp4')];
  await convertCdg({ audio, lyrics, output: inFolder('over.mp4'), backdrop }, signal, () => {});
  // The disc's 50 columns lie in the middle of 64.
  const pixel = pixelsOf(inFolder('over.mp4'), 64, 18);
  // With 7 columns of margin, tile 14 is the disc's column 7, inside the box at 5 to 8; tiles 24
  // and 34 are columns 17 and 27. Colour 4 is white in the table, so green at tile 24 proves that
  // its transparency counts.
  expect(pixel(0.2, 14, 9)).toBe('green');
  expect(pixel(0.6, 14, 9)).toBe('black');
  expect(pixel(0.6, 24, 9)).toBe('green');
  expect(pixel(0.6, 34, 9)).toBe('green');
  expect(pixel(1, 14, 9)).toBe('blue');
  expect(pixel(1, 35, 9)).toBe('white');
  // The box in the background's colour has wiped out the white one, so the backdrop shows again.
  expect(pixel(1.5, 35, 9)).toBe('blue');
});

test('without a backdrop a disc keeps its own picture, and its song ends with the sound', async () => {
  writeFileSync(inFolder('solid.cdg'), DISC);
  const output = inFolder('solid.mp4');
  const progress = vi.fn();
  await convertCdg(
    { audio: inFolder('sound.mp3'), lyrics: inFolder('solid.cdg'), output, backdrop: null },
    signal,
    progress,
  );
  // Here 50 tiles span the whole width, so tile numbers equal the disc's columns: 6 lies in the
  // first box, 28 in the last.
  const pixel = pixelsOf(output, 50, 18);
  expect([0.2, 0.6, 1, 1.5].map((seconds) => pixel(seconds, 6, 9))).toEqual(['red', 'black', 'black', 'black']);
  expect([0.2, 0.6, 1, 1.5].map((seconds) => pixel(seconds, 28, 9))).toEqual(['red', 'red', 'white', 'black']);
  const probe = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', output];
  const seconds = Number(execFileSync('ffprobe', probe, { encoding: 'utf8' }));
  // The sound of 1.6 seconds must not be cut, and the video may outlast it by less than 1.5
  // seconds.
  expect(seconds).toBeGreaterThanOrEqual(1.6);
  expect(seconds).toBeLessThan(3.1);
  expect(progress.mock.lastCall?.[0]).toBeGreaterThan(1);
});

// The texts cover characters that WebVTT would take for markup, Japanese, and a script written
// from right to left.
test.each([
  ['mp3', 'A < B & C'],
  ['flac', '夜のバス'],
  ['opus', 'مرحبا بالعالم'],
])('beside %s, the line "%s" is in the picture at its time and not before', async (extension, line) => {
  mkdirSync(inFolder(extension));
  const [audio = '', lyrics = '', output = ''] = [extension, 'lrc', 'mp4'].map((end) =>
    join(inFolder(extension), `song.${end}`),
  );
  writeTone(audio, 0.8);
  writeFileSync(lyrics, `[00:00.40]${line}`);
  await convertLrc({ audio, lyrics, output, backdrop: null }, signal, () => {});
  const pixel = pixelsOf(output, 320, 180);
  // Searches the lowest 40 of 180 rows, where the lyrics stand; a single white tile is enough.
  const isLit = (seconds: number) =>
    Array.from({ length: 320 * 40 }, (_, at) => pixel(seconds, at % 320, 140 + Math.floor(at / 320))).includes('white');
  // The cue begins at frame 10 of 25 a second; 0.32 and 0.48 are frames 8 and 12, two on either
  // side of it.
  expect([0.2, 0.32, 0.48, 0.7].map(isLit)).toEqual([false, false, true, true]);
});
