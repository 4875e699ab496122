import { chance, fadeOut, inRoom, place, SAMPLES_PER_SECOND, type Stereo, silence } from './room.ts';

export interface Audience {
  readonly people: number;
  readonly seconds: number;
  readonly seed: number;
}

/** How many of them stand so near that each of their claps is heard by itself. */
const NEAR = 6;

/** Lets a tone pass and what lies around it: the less, the narrower it is. */
function around(tone: number, narrow: number, sound: Float32Array): Float32Array {
  const angle = (2 * Math.PI * tone) / SAMPLES_PER_SECOND;
  const width = Math.sin(angle) / (2 * narrow);
  const passed = new Float32Array(sound.length);
  for (let index = 0; index < sound.length; index += 1) {
    const struck = (sound[index] ?? 0) - (sound[index - 2] ?? 0);
    const ringing = 2 * Math.cos(angle) * (passed[index - 1] ?? 0) - (1 - width) * (passed[index - 2] ?? 0);
    passed[index] = (width * struck + ringing) / (1 + width);
  }
  return passed;
}

/** One pair of hands: a short burst of noise, dull as skin is, that the hollow between them gives its tone. */
function clap(random: () => number, tone: number, hollow: number): Float32Array {
  const burst = new Float32Array(Math.round(0.06 * SAMPLES_PER_SECOND));
  const attack = 0.001 + 0.0015 * random();
  const fading = 0.005 + 0.005 * random();
  for (let index = 0; index < burst.length; index += 1) {
    const time = index / SAMPLES_PER_SECOND;
    burst[index] = (2 * random() - 1) * Math.min(1, time / attack) * Math.exp(-time / fading);
  }
  const skin = around(1_500, 0.6, burst);
  const ringing = around(tone, hollow, skin);
  const sound = skin.map((sample, index) => 0.3 * sample + (ringing[index] ?? 0));
  // All hands are equally strong, whatever their tone: else one person would be heard above everybody.
  const strength = Math.sqrt(sound.reduce((sum, sample) => sum + sample ** 2, 0));
  return sound.map((sample) => sample / strength);
}

/** Everybody claps at a pace of their own, tires a little, and stops when it suits them. */
export function applause({ people, seconds, seed }: Audience): Stereo {
  const random = chance(seed);
  const room = silence(seconds);
  for (let person = 0; person < people; person += 1) {
    const distance = person < NEAR ? 1.2 + 0.8 * random() : 3 + 5 * random();
    const side = 0.1 + 0.8 * random();
    const tone = 600 * 3.5 ** random();
    const hollow = 0.8 + 1.4 * random();
    const claps = Array.from({ length: 4 }, () => clap(random, tone * (0.93 + 0.14 * random()), hollow));
    const pace = 0.2 + 0.12 * random();
    const stops = seconds - 0.7 - 2.4 * random() ** 1.5;
    for (let time = 0.02 + 0.55 * random() ** 2; time < stops; time += pace * (0.92 + 0.16 * random())) {
      const tired = 1 - 0.55 * Math.max(0, (time - stops + 1.2) / 1.2);
      const sound = claps[Math.floor(random() * claps.length)];
      if (sound) place(sound, time, ((0.7 + 0.3 * random()) * tired) / distance, side, room);
    }
  }
  const heard = inRoom(room, { echoSeconds: 0.9, softness: 0.45, share: 0.2 });
  fadeOut(heard, 0.8);
  return heard;
}
