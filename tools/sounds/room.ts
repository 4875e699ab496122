export const SAMPLES_PER_SECOND = 48_000;

/** Sound between -1 and 1, as it was made: nothing keeps it from being louder. */
export interface Stereo {
  readonly left: Float32Array;
  readonly right: Float32Array;
}

export function silence(seconds: number): Stereo {
  const length = Math.round(seconds * SAMPLES_PER_SECOND);
  return { left: new Float32Array(length), right: new Float32Array(length) };
}

/** Chance that falls the same way each time, so that the sounds can be made again. */
export function chance(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Adds a sound at its place between left (0) and right (1). What lies before the beginning isn't heard. */
export function place(sound: Float32Array, at: number, loudness: number, side: number, into: Stereo): void {
  const start = Math.round(at * SAMPLES_PER_SECOND);
  const left = loudness * Math.cos((side * Math.PI) / 2);
  const right = loudness * Math.sin((side * Math.PI) / 2);
  const length = Math.min(sound.length, into.left.length - start);
  for (let index = 0; index < length; index += 1) {
    const sample = sound[index] ?? 0;
    into.left[start + index] = (into.left[start + index] ?? 0) + sample * left;
    into.right[start + index] = (into.right[start + index] ?? 0) + sample * right;
  }
}

/** In samples, without a common divisor, so that no tone stands out. */
const WAYS = [1_433, 1_601, 1_867, 2_053, 2_251, 2_399, 2_617, 2_797];

export interface Room {
  /** How long a clap takes to become a thousandth as loud. */
  readonly echoSeconds: number;
  /** What each wall takes from the high tones, from 0 to 1. */
  readonly softness: number;
  /** How much of the room is heard beside the sound itself. */
  readonly share: number;
}

/** The same sound in a room: it runs between walls, each of which sends a little to all the others. */
export function inRoom({ left, right }: Stereo, { echoSeconds, softness, share }: Room): Stereo {
  const lines = WAYS.map((length) => ({
    samples: new Float32Array(length),
    at: 0,
    last: 0,
    keeps: 10 ** ((-3 * length) / (echoSeconds * SAMPLES_PER_SECOND)),
  }));
  const heard = { left: new Float32Array(left.length), right: new Float32Array(right.length) };
  for (let index = 0; index < left.length; index += 1) {
    const sides = [left[index] ?? 0, right[index] ?? 0] as const;
    const echoes = [0, 0] as [number, number];
    let all = 0;
    for (const [number, line] of lines.entries()) {
      const arriving = line.samples[line.at] ?? 0;
      line.last = arriving * (1 - softness) + line.last * softness;
      all += line.last * line.keeps;
      echoes[number % 2 === 0 ? 0 : 1] += line.last;
    }
    for (const [number, line] of lines.entries()) {
      const back = line.last * line.keeps - (all * 2) / lines.length;
      line.samples[line.at] = (number % 2 === 0 ? sides[0] : sides[1]) + back;
      line.at = (line.at + 1) % line.samples.length;
    }
    heard.left[index] = sides[0] + echoes[0] * share;
    heard.right[index] = sides[1] + echoes[1] * share;
  }
  return heard;
}

/** The last seconds go to nothing. */
export function fadeOut({ left, right }: Stereo, seconds: number): void {
  const length = Math.round(seconds * SAMPLES_PER_SECOND);
  for (const side of [left, right]) {
    for (let rest = 0; rest < length; rest += 1) {
      const index = side.length - 1 - rest;
      side[index] = (side[index] ?? 0) * Math.sin((rest / length) * (Math.PI / 2)) ** 2;
    }
  }
}
