/*
 * Measures the bundled backdrop video by its decoded pixels and tries the readability check on
 * real files. The first test has ffmpeg turn the video into small raw frames in one buffer, which
 * is then read twice: pixel by pixel for contrast and frame by frame for movement.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../domain/settings/default-settings.ts';
import { checkLyricBackdrop, lyricBackdropPath } from './lyric-backdrop.ts';

const ASSETS = join(import.meta.dirname, '../../../../assets');
const WIDTH = 32;
/**
 * Three bytes a pixel. The 18 rows follow from scale=32:-1 on a 16:9 picture; any other shape
 * would cut the frames at wrong places.
 */
const FRAME_BYTES = WIDTH * 18 * 3;

/** How light a pixel is, from 0 to 1. */
function lightOf([red = 0, green = 0, blue = 0]: Uint8Array): number {
  const linear = (value: number) => ((value / 255 + 0.055) / 1.055) ** 2.4;
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

function differenceOf(one: Buffer, other: Buffer): number {
  return one.reduce((sum, value, index) => sum + Math.abs(value - (other[index] ?? 0)), 0) / one.length;
}

test('white, yellow and black words can be read everywhere on the default backdrop, and its end leads to its beginning', async () => {
  const path = lyricBackdropPath(DEFAULT_SETTINGS, ASSETS) ?? '';
  await checkLyricBackdrop(path);
  expect(statSync(path).size).toBeLessThan(5_000_000);
  const pictures = execFileSync(
    'ffmpeg',
    ['-v', 'error', '-i', path, '-vf', `fps=5,scale=${WIDTH}:-1`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
    { maxBuffer: 2 ** 24 },
  );
  const frames = Array.from({ length: pictures.length / FRAME_BYTES }, (_, index) =>
    pictures.subarray(index * FRAME_BYTES, (index + 1) * FRAME_BYTES),
  );
  const lights: number[] = [];
  for (let at = 0; at < pictures.length; at += 3) lights.push(lightOf(pictures.subarray(at, at + 3)));
  // Starts from the opposite ends, so the first pixel replaces both.
  const [darkest, lightest] = lights.reduce(
    ([least, most], light) => [Math.min(least, light), Math.max(most, light)],
    [1, 0],
  );
  const yellow = lightOf(new Uint8Array([255, 255, 0]));
  // The WCAG contrast ratio. Yellow is about 0.93 light, so the lightest pixel must stay below
  // about 0.167; white, being lighter than yellow, then passes too.
  expect((yellow + 0.05) / (lightest + 0.05)).toBeGreaterThan(4.5);
  // Black words have light 0, so the darkest pixel must be above 0.1.
  expect((darkest + 0.05) / 0.05).toBeGreaterThan(3);

  // The slice shifts the index by one: frames[index] is the frame before.
  const steps = frames.slice(1).map((frame, index) => differenceOf(frame, frames[index] ?? frame));
  const seam = differenceOf(frames.at(-1) ?? pictures, frames[0] ?? pictures);
  expect(seam).toBeLessThan(Math.max(...steps) * 1.5);
  // Calm: nothing jumps.
  expect(Math.max(...steps)).toBeLessThan(10);
});

test('a backdrop is a file that can be read, also behind a link', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'backdrop-'));
  writeFileSync(join(folder, 'video.mp4'), 'x');
  writeFileSync(join(folder, 'empty.mp4'), '');
  symlinkSync(join(folder, 'video.mp4'), join(folder, 'link.mp4'));
  await checkLyricBackdrop(join(folder, 'link.mp4'));
  // The empty name joins to the folder itself, so a directory is refused as well.
  for (const name of ['empty.mp4', 'none.mp4', '']) {
    await expect(checkLyricBackdrop(join(folder, name))).rejects.toThrow('The lyric backdrop video cannot be read.');
  }
  rmSync(folder, { recursive: true });
});
