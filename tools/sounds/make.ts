// Makes the sounds that come with the application: `node tools/sounds/make.ts`. The results are part of the sources.
import { spawnSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { APPLAUSE_CLIP_GAINS } from '../../ui/src/display/applause-clip-gains.ts';
import { type Audience, applause } from './applause.ts';
import { SAMPLES_PER_SECOND, type Stereo } from './room.ts';
import { zen } from './zen.ts';

const ROOT = join(import.meta.dirname, '../..');

/** In the same order as the gains. */
const AUDIENCES: readonly Audience[] = [
  { people: 54, seconds: 7, seed: 1 },
  { people: 44, seconds: 5.5, seed: 2 },
  { people: 60, seconds: 8, seed: 3 },
  { people: 48, seconds: 6, seed: 4 },
  { people: 57, seconds: 7.5, seed: 5 },
  { people: 40, seconds: 5, seed: 6 },
];

/** In LUFS, after the gain: a full room under a song of usual loudness. Compressing takes 0.3 of it. */
const APPLAUSE_LOUDNESS = -13.7;
/** Quiet enough to talk. */
const ZEN_LOUDNESS = -20;
/** Three recordings may have their loudest moment together, and each is a little louder once it was compressed. */
const LOUDEST_SAMPLE = 0.56;

function ffmpeg(sound: Stereo, volume: number, output: readonly string[]): string {
  const samples = new Float32Array(sound.left.length * 2);
  for (let index = 0; index < sound.left.length; index += 1) {
    samples[index * 2] = (sound.left[index] ?? 0) * volume;
    samples[index * 2 + 1] = (sound.right[index] ?? 0) * volume;
  }
  const input = ['-f', 'f32le', '-ar', String(SAMPLES_PER_SECOND), '-ac', '2', '-i', 'pipe:0'];
  const { status, stderr } = spawnSync('ffmpeg', ['-hide_banner', '-nostats', '-y', ...input, ...output], {
    input: Buffer.from(samples.buffer),
    encoding: 'utf8',
    maxBuffer: 64 * 1024 * 1024,
  });
  if (status !== 0) throw new Error(stderr);
  return stderr;
}

function loudnessOf(sound: Stereo): number {
  const report = ffmpeg(sound, 1, ['-af', 'ebur128=framelog=verbose', '-f', 'null', '-']);
  return Number(/I:\s+(-?[\d.]+) LUFS/.exec(report)?.[1]);
}

/** As loud as wanted, with its loudest samples bent down instead of cut off. */
function atLoudness(sound: Stereo, wanted: number): Stereo {
  let volume = 1;
  let result = sound;
  for (let round = 0; round < 6; round += 1) {
    volume *= 10 ** ((wanted - loudnessOf(result)) / 20);
    // Always the sound as it was made: bent again and again, single claps would sink into the others.
    const bend = (sample: number) => LOUDEST_SAMPLE * Math.tanh((sample * volume) / LOUDEST_SAMPLE);
    result = { left: sound.left.map(bend), right: sound.right.map(bend) };
  }
  return result;
}

function write(sound: Stereo, volume: number, path: string, codec: readonly string[]): void {
  const output = join(ROOT, path);
  mkdirSync(dirname(output), { recursive: true });
  ffmpeg(sound, volume, [...codec, '-map_metadata', '-1', '-fflags', '+bitexact', '-flags:a', '+bitexact', output]);
  console.log(path);
}

for (const [index, audience] of AUDIENCES.entries()) {
  write(
    atLoudness(applause(audience), APPLAUSE_LOUDNESS),
    1 / (APPLAUSE_CLIP_GAINS[index] ?? 1),
    `ui/src/display/applause/${index + 1}.mp3`,
    ['-c:a', 'libmp3lame', '-b:a', '96k', '-write_xing', '0', '-id3v2_version', '0'],
  );
}
write(atLoudness(zen(), ZEN_LOUDNESS), 1, 'assets/bumpers/Zen.ogg', ['-c:a', 'libopus', '-b:a', '44k']);
