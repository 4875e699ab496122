import { chance, fadeOut, inRoom, place, SAMPLES_PER_SECOND, type Stereo, silence } from './room.ts';

const CHORD_SECONDS = 12;
/** The first chord has begun before the music does, so that it is heard at once. */
const OVERLAP_SECONDS = 3;
/** It begins again when it ends: nobody should take the time between for silence. */
const LAST_BREATH_SECONDS = 1;
/** Half steps above the lowest D: each chord shares most of its tones with the next. */
const CHORDS = [
  [0, 19, 24, 28, 33],
  [9, 16, 24, 28, 31],
  [5, 17, 24, 28, 33],
  [7, 19, 24, 26, 33],
  [0, 16, 21, 26, 31],
  [2, 17, 21, 28, 33],
  [5, 17, 21, 26, 33],
  [7, 14, 23, 26, 31],
];
const ROUNDS = 3;
/** Any two of these sound well together. */
const SCALE = [36, 38, 40, 43, 45, 48, 50, 52, 55];

const hertz = (halfSteps: number) => 73.42 * 2 ** (halfSteps / 12);

/** A tone that comes and goes like breath. */
function breath(pitch: number, seconds: number, random: () => number): Float32Array {
  const sound = new Float32Array(Math.round(seconds * SAMPLES_PER_SECOND));
  const overtones = [1, 0.32, 0.12, 0.05];
  for (const [number, strength] of overtones.entries()) {
    const step = (2 * Math.PI * pitch * (number + 1) * (0.9985 + 0.003 * random())) / SAMPLES_PER_SECOND;
    const swaying = (2 * Math.PI * (0.07 + 0.1 * random())) / SAMPLES_PER_SECOND;
    const start = 2 * Math.PI * random();
    for (let index = 0; index < sound.length; index += 1) {
      const sway = 0.8 + 0.2 * Math.sin(index * swaying + start);
      sound[index] = (sound[index] ?? 0) + strength * sway * Math.sin(index * step + start);
    }
  }
  for (let index = 0; index < sound.length; index += 1) {
    sound[index] = (sound[index] ?? 0) * Math.sin((Math.PI * index) / sound.length) ** 1.4;
  }
  return sound;
}

/** A small bar of metal, plucked with the thumb. */
function pluck(pitch: number): Float32Array {
  const sound = new Float32Array(Math.round(4 * SAMPLES_PER_SECOND));
  const partials = [
    [1, 1, 1.3],
    [2, 0.22, 0.7],
    [5.4, 0.07, 0.12],
  ] as const;
  for (const [ratio, strength, fading] of partials) {
    const step = (2 * Math.PI * pitch * ratio) / SAMPLES_PER_SECOND;
    for (let index = 0; index < sound.length; index += 1) {
      const time = index / SAMPLES_PER_SECOND;
      const shape = Math.min(1, time / 0.006) * Math.exp(-time / fading);
      sound[index] = (sound[index] ?? 0) + strength * shape * Math.sin(index * step);
    }
  }
  return sound;
}

/** Quiet music without beginning or end: slow chords, and now and then a short phrase that comes back changed. */
export function zen(): Stereo {
  const random = chance(7);
  const chords = Array.from({ length: ROUNDS }, () => CHORDS).flat();
  const music = silence(chords.length * CHORD_SECONDS + LAST_BREATH_SECONDS);
  for (const [number, chord] of chords.entries()) {
    for (const [voice, halfSteps] of chord.entries()) {
      const tone = breath(hertz(halfSteps), CHORD_SECONDS + 2 * OVERLAP_SECONDS, random);
      place(
        tone,
        number * CHORD_SECONDS - OVERLAP_SECONDS,
        voice === 0 ? 0.5 : 0.24,
        0.5 + (voice % 2 ? 0.11 : -0.11) * voice,
        music,
      );
    }
  }

  const plucks = new Map(SCALE.map((halfSteps) => [halfSteps, pluck(hertz(halfSteps))]));
  let phrase: readonly number[] = [4, 3, 1, 2];
  for (let time = 2; time < music.left.length / SAMPLES_PER_SECOND - 9; ) {
    if (random() < 0.35) phrase = phrase.map(() => Math.floor(random() * SCALE.length));
    const shift = Math.floor(random() * 3) - 1;
    for (const note of phrase) {
      const halfSteps = SCALE[Math.min(SCALE.length - 1, Math.max(0, note + shift))];
      const sound = halfSteps === undefined ? undefined : plucks.get(halfSteps);
      if (sound) place(sound, time + 0.03 * random(), 0.22 + 0.12 * random(), 0.3 + 0.4 * random(), music);
      time += [0.75, 1.5, 1.5, 2.25][Math.floor(random() * 4)] ?? 1.5;
    }
    time += 3 + 4.5 * random();
  }
  const heard = inRoom(music, { echoSeconds: 4, softness: 0.45, share: 0.22 });
  fadeOut(heard, 4);
  return heard;
}
