/*
 * Measures the recordings themselves with ffmpeg and ffprobe, which must be installed, and adds
 * each one's gain to what was measured. The files are numbered from 1, in the order of the gains,
 * so a new or swapped recording needs its gain changed with it.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { APPLAUSE_CLIP_GAINS } from './applause-clip-gains.ts';

/**
 * Turns a factor into decibels, which can be added to a measured level: 2.3 gives about +7.2, 0.82
 * about −1.7.
 */
const DECIBELS = (gain: number) => 20 * Math.log10(gain);

test('all applause is equally loud, fits its time, and three at once don’t clip', () => {
  const heard = APPLAUSE_CLIP_GAINS.map((gain, index) => {
    const file = join(import.meta.dirname, 'applause', `${index + 1}.mp3`);
    const measure = ['-af', 'ebur128=framelog=verbose:peak=sample', '-f', 'null', '-'];
    const { stderr } = spawnSync('ffmpeg', ['-hide_banner', '-nostats', '-i', file, ...measure], { encoding: 'utf8' });
    // What isn't found becomes NaN, which fails the comparisons below.
    const number = (pattern: RegExp) => Number(pattern.exec(stderr)?.[1]);
    const seconds = Number(
      execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file]),
    );
    const loudness = number(/I: +(-[\d.]+) LUFS/) + DECIBELS(gain);
    return { loudness, peak: number(/Peak: +(-[\d.]+) dBFS/) + DECIBELS(gain), seconds };
  });
  const loudness = heard.map((one) => one.loudness);
  expect(Math.max(...loudness) - Math.min(...loudness)).toBeLessThan(0.5);
  // The mixer lets the levels of all together reach 0.99 / 0.7.
  expect(Math.max(...heard.map(({ peak }) => peak))).toBeLessThan(DECIBELS(0.7 / 0.99));
  for (const { seconds } of heard) expect(seconds > 3 && seconds < 15).toBe(true);
});
