/*
 * Plays a song by putting a recording and a generation id into a running trial, then reads the mix
 * back through `status` and changes it through `set`. The mix is not told when the song changes;
 * it finds out at the next reading, so the tests call `play` and simply look again.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Stem } from '../../domain/songs/stems.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { VocalMix } from './vocal-mix.ts';

/**
 * Two backing stems, so both get a number. The voice of stem 4 is empty once the control character
 * and the spaces are gone, so its label ends at the number; the 150 letters of stem 5 are cut to
 * 100.
 */
const STEMS: readonly Stem[] = [
  { id: 2, role: 'instrumental', voice: null },
  { id: 3, role: 'backing', voice: 'Alto' },
  { id: 4, role: 'backing', voice: ' \u0007 ' },
  { id: 5, role: 'lead', voice: 'M'.repeat(150) },
];

let trial: RunningTrial;
let mix: VocalMix;

function play(generationId: string | null, stems: readonly Stem[] | null): void {
  const playback = generationId === null ? undefined : { generationId };
  trial.running.installShowState({ ...trial.running.state, playback } as never);
  const recording = stems && { lyrics: {} as never, stems: stems.map((stem) => ({ ...stem, data: new Uint8Array() })) };
  trial.services.songOnDisplay = { ...trial.services.songOnDisplay, recording };
}

beforeEach(() => {
  trial = runningTrial();
  mix = new VocalMix(trial.running, trial.services);
  play('one', STEMS);
});
afterEach(() => trial.close());

const volumes = () => mix.status?.stems.map(({ volume }) => volume);

test('the lead is silent until the host turns it up, and again in the next song', () => {
  expect(mix.status?.stems.map(({ label, volume }) => [label, volume])).toEqual([
    ['Instrumental', 1],
    ['Backing Vocals 1 · Alto', 1],
    ['Backing Vocals 2', 1],
    [`Lead Vocals · ${'M'.repeat(100)}`, 0],
  ]);
  mix.set({ generation: 'one', stemId: 5, volume: 0.4 });
  mix.set({ generation: 'one', stemId: 2, volume: 0 });
  expect(volumes()).toEqual([0, 1, 1, 0.4]);
  mix.set({ generation: 'one', reset: true });
  expect(volumes()).toEqual([1, 1, 1, 0]);
  mix.set({ generation: 'one', stemId: 5, volume: 1 });
  // The stems are the same and just the generation id differs, which is enough to drop the volume
  // of 1 set for the lead.
  play('two', STEMS);
  expect(volumes()).toEqual([1, 1, 1, 0]);
  play('three', null);
  expect(mix.status).toBeNull();
});

const CHANNEL = 'Choose an available audio channel and a volume from 0 to 100%.';
// The rows follow the order of the checks in `set`: a record, the current generation, the
// permitted keys, then stem and volume. NaN fails because it is neither at least 0 nor at most 1.
test.each([
  [null, 'Choose a current KaraFun audio channel.'],
  [{ generation: 'zero', reset: true }, 'The KaraFun song changed. Reopen Vocal Mix.'],
  [{ generation: 'one', reset: false, stemId: 5 }, 'Invalid KaraFun mix command.'],
  [{ generation: 'one' }, CHANNEL],
  [{ generation: 'one', stemId: 9, volume: 1 }, CHANNEL],
  [{ generation: 'one', stemId: 5, volume: 1.01 }, CHANNEL],
  [{ generation: 'one', stemId: 5, volume: Number.NaN }, CHANNEL],
])('%j changes nothing', (command, sentence) => {
  expect(() => mix.set(command)).toThrow(sentence);
  expect(volumes()).toEqual([1, 1, 1, 0]);
});
