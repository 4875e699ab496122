import { chance, fadeOut, inRoom, place, SAMPLES_PER_SECOND, type Stereo, silence } from './room.ts';

export interface Audience {
  readonly people: number;
  readonly seconds: number;
  readonly seed: number;
}

/** One pair of hands: a burst of noise that the hollow between them gives its tone. */
function clap(random: () => number, tone: number, hollow: number): Float32Array {
  const sound = new Float32Array(Math.round(0.035 * SAMPLES_PER_SECOND));
  const angle = (2 * Math.PI * tone) / SAMPLES_PER_SECOND;
  const ring = Math.sin(angle) / (2 * hollow);
  const fading = 0.0035 + 0.004 * random();
  const [before, earlier] = [new Float32Array(2), new Float32Array(2)];
  for (let index = 0; index < sound.length; index += 1) {
    const time = index / SAMPLES_PER_SECOND;
    const noise = (2 * random() - 1) * Math.exp(-time / fading) * Math.min(1, time / 0.0004);
    // A filter that lets the tone pass and what lies around it.
    const value =
      (ring * noise -
        ring * (earlier[0] ?? 0) +
        2 * Math.cos(angle) * (before[1] ?? 0) -
        (1 - ring) * (earlier[1] ?? 0)) /
      (1 + ring);
    earlier.set(before);
    before.set([noise, value]);
    sound[index] = value + 0.12 * noise;
  }
  return sound;
}

/** Everybody claps at a pace of their own, tires a little, and stops when it suits them. */
export function applause({ people, seconds, seed }: Audience): Stereo {
  const random = chance(seed);
  const room = silence(seconds);
  for (let person = 0; person < people; person += 1) {
    const distance = 1 + 5 * Math.sqrt(random());
    const side = 0.1 + 0.8 * random();
    const tone = 650 * 4 ** random();
    const claps = Array.from({ length: 4 }, () => clap(random, tone * (0.93 + 0.14 * random()), 0.8 + 1.7 * random()));
    const pace = 0.19 + 0.1 * random();
    const stops = seconds - 0.7 - 2.4 * random() ** 1.5;
    for (let time = 0.02 + 0.55 * random() ** 2; time < stops; time += pace * (0.94 + 0.12 * random())) {
      const tired = 1 - 0.55 * Math.max(0, (time - stops + 1.2) / 1.2);
      const sound = claps[Math.floor(random() * claps.length)];
      if (sound) place(sound, time, ((0.7 + 0.3 * random()) * tired) / distance, side, room);
    }
  }
  const heard = inRoom(room, { echoSeconds: 0.9, softness: 0.35, share: 0.3 });
  fadeOut(heard, 0.8);
  return heard;
}
