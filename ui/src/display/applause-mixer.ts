/*
 * Plays applause through one shared audio context, each recording with its own gain node. A
 * request takes its place in the active set before it waits for anything, then passes through
 * routing, decoding and starting. After these waits it checks that it still has its place, because
 * stopping empties the set. When a sound starts or ends, or the volume changes, the gains of all
 * that sound are worked out together. A failure on the way becomes an answer, not a rejection.
 */
import type { ApplauseRequest, ApplauseResult } from '../../../src/bridges/display-sounds.ts';
import { sentenceOf } from '../../../src/shared/failure.ts';
import { inTurn } from '../../../src/shared/in-turn.ts';
import { Refusal } from '../../../src/shared/refusal.ts';
import { APPLAUSE_CLIP_GAINS } from './applause-clip-gains.ts';
import { findOutput, switchInTurn } from './audio-output-router.ts';
import { isLeftAway, returnToOutput } from './return-to-output.ts';

const MOST_AT_ONCE = 3;
const REFERENCE_VOLUME = 0.65;
const LEVEL = 0.45;
/** How much of its level a recording reaches when others sound with it. */
const HEADROOM_WEIGHT = 0.7;
const CEILING = 0.99;
const SHORTEST_SECONDS = 3;
const LONGEST_SECONDS = 15;
const MP3 = 'data:audio/mpeg;base64,';

interface Applause {
  volume: number;
  /** Null: it is still on its way. */
  sound: { readonly source: AudioBufferSourceNode; readonly gain: GainNode; readonly clipGain: number } | null;
}

/** Lets up to three recordings of applause sound together without becoming too loud. */
export interface ApplauseMixer {
  play(request: ApplauseRequest): Promise<ApplauseResult>;
  /** Where the last one was heard: another output is chosen with the next one. */
  readonly outputId: string;
  /** Another output has come, and may have taken the applause with it, also what comes later. */
  returnToOutput(): Promise<void>;
  /** Silences all applause at once. The next one finds its output anew. */
  stop(): void;
  setVolume(volume: number): void;
}

/** `recordings`: six, as data URLs. */
export function createApplauseMixer(recordings: readonly string[]): ApplauseMixer {
  if (recordings.length !== APPLAUSE_CLIP_GAINS.length) throw new Error('Six applause recordings are required.');
  const active = new Set<Applause>();
  // Holds promises, not buffers, so that two requests for the same recording share one decoding.
  // It outlives a stop, since a decoded buffer can be played in a later context too.
  const decoded = new Map<number, Promise<AudioBuffer>>();
  let context: AudioContext | null = null;
  let output = '';
  let next = 0;
  const routeInTurn = inTurn();

  const remix = () => {
    const sounding = [...active].flatMap(({ volume, sound }) =>
      sound ? [{ ...sound, level: (volume / REFERENCE_VOLUME) * LEVEL }] : [],
    );
    const total = sounding.reduce((sum, { level }) => sum + level * HEADROOM_WEIGHT, 0);
    // Three at volume 0.65 have level 0.45 each: the total is 3 × 0.45 × 0.7 = 0.945, below the
    // ceiling, so the scale stays 1. At volume 1 the total is about 1.45 and the scale about 0.68.
    // With nothing sounding the division gives Infinity, and the scale is 1 again.
    const scale = Math.min(1, CEILING / total);
    for (const { gain, clipGain, level } of sounding) gain.gain.value = level * clipGain * scale;
  };

  const end = (applause: Applause) => {
    applause.sound?.source.stop();
    applause.sound?.source.disconnect();
    applause.sound?.gain.disconnect();
    // A stopped source may still send its ended event; the applause has left the set by then, and
    // the gains aren't worked out twice.
    if (active.delete(applause)) remix();
  };

  const decode = (index: number, into: AudioContext): Promise<AudioBuffer> => {
    const known = decoded.get(index);
    if (known) return known;
    const recording = recordings[index] ?? '';
    const decoding = Promise.try(() => {
      if (!recording.startsWith(MP3)) throw new Refusal('The applause recording is invalid.');
      return into.decodeAudioData(bytesOf(recording.slice(MP3.length)));
    });
    decoded.set(index, decoding);
    // A failed decoding is forgotten, so that the recording is tried afresh next time. The caller
    // still gets the failure from the promise returned below.
    decoding.catch(() => decoded.delete(index));
    return decoding;
  };

  const route = async (into: AudioContext, outputId: string, check: () => void) => {
    await findOutput(outputId);
    check();
    // The context has one output for everything in it, so a change would carry along what already
    // sounds. The applause being started doesn't count here: its sound is still null.
    if (outputId !== output && [...active].some(({ sound }) => sound)) {
      throw new Refusal('Wait for applause to finish before changing the audio output.');
    }
    if (outputId !== output || isLeftAway(into)) {
      if (!into.setSinkId) throw new Refusal('This platform cannot select the chosen audio output.');
      await switchInTurn(async () => into.setSinkId?.(outputId));
      output = outputId;
    }
    if (into.state === 'suspended') await into.resume();
  };

  const start = async (applause: Applause, outputId: string): Promise<number> => {
    const check = () => {
      if (!active.has(applause)) throw new Refusal('Applause was cancelled.');
    };
    context ??= new AudioContext();
    const into = context;
    await routeInTurn(() => route(into, outputId, check));
    check();
    // Read and advanced without a wait in between, so two requests never take the same turn. After
    // index 5 comes 0.
    const index = next;
    // Also when this one fails: the next applause tries another recording.
    next = (next + 1) % recordings.length;
    const buffer = await decode(index, into);
    check();
    if (!(buffer.duration >= SHORTEST_SECONDS && buffer.duration <= LONGEST_SECONDS)) {
      throw new Refusal('The applause recording has an invalid duration.');
    }
    const source = new AudioBufferSourceNode(into, { buffer });
    const gain = new GainNode(into);
    applause.sound = { source, gain, clipGain: APPLAUSE_CLIP_GAINS[index] ?? 1 };
    // Sets the gain before the source is connected and started; a new gain node stands at 1, and
    // the first moment could be too loud.
    remix();
    source.connect(gain).connect(into.destination);
    source.addEventListener('ended', () => end(applause));
    source.start();
    return Math.round(buffer.duration * 1000);
  };

  return {
    async play({ id, volume, outputId }) {
      if (active.size >= MOST_AT_ONCE) return { id, ok: false, error: 'Three applause tracks are already playing.' };
      const applause: Applause = { volume, sound: null };
      // Counted before the first wait, so that a fourth request is refused even while the others
      // are still loading.
      active.add(applause);
      try {
        return { id, ok: true, durationMs: await start(applause, outputId) };
      } catch (error) {
        end(applause);
        return { id, ok: false, error: sentenceOf(error) || 'Applause could not play.' };
      }
    },
    get outputId() {
      return output;
    },
    async returnToOutput() {
      // Remembered because a stop during the wait closes this context, and resuming a closed one
      // would fail.
      const moved = context;
      if (!moved) return;
      await returnToOutput(moved);
      // Another output suspends it.
      if (moved === context) await moved.resume();
    },
    stop() {
      for (const applause of active) end(applause);
      // A context that has lost its output stays silent for good.
      void context?.close();
      context = null;
      output = '';
    },
    setVolume(volume) {
      // Also reaches those still on their way, which then begin at the new volume.
      for (const applause of active) applause.volume = volume;
      remix();
    },
  };
}

function bytesOf(base64: string): ArrayBuffer {
  return Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)).buffer;
}
