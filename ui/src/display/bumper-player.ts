import type { BumperAck, BumperCommand, BumperEvent } from '../../../src/bridges/display-sounds.ts';
import { sentenceOf } from '../../../src/shared/failure.ts';
import { loadableMediaAddress } from '../../../src/shared/media-address.ts';
import { findOutput } from './audio-output-router.ts';
import { mayTakeMovedStream, returnToOutput, setMuted } from './return-to-output.ts';

type StartCommand = Extract<BumperCommand, { readonly action: 'start' }>;

interface Track {
  readonly audio: HTMLAudioElement;
  /** Null: what becomes of it is no longer told. */
  generation: string | null;
  volume: number;
  /** How much of its volume is heard yet, from 0 to 1. */
  fraction: number;
}

const FADE_STEP_MS = 16;
const LONGEST_FADE_MS = 1700;
const UNPLAYABLE = 'This track can’t be played. Check that its file is still there, then try again.';

/** Plays the music between songs, one track at a time. */
export interface BumperPlayer {
  /** Each command is answered once, in the order in which they came. */
  handle(command: BumperCommand): void;
  setVolume(volume: number): void;
  /** The host pressed Stop, or it was refused. */
  silence(isSilent: boolean): void;
  /** Another output has come, and may have taken the music with it. */
  returnToOutput(): void;
  /** The outputs changed: nothing is heard until the next start. */
  muteForOutputChange(): void;
}

export function createBumperPlayer(
  acknowledge: (answer: BumperAck) => void,
  report: (event: BumperEvent) => void,
): BumperPlayer {
  let track: Track | null = null;
  let fading: ReturnType<typeof setInterval> | undefined;
  /** Raised by each stop: a start that waited and finds it changed gives up. */
  let cancelEpoch = 0;
  let lastCommand: Promise<void> = Promise.resolve();

  /** Gives the generation that was heard. */
  const mute = (): string | null => {
    cancelEpoch += 1;
    clearInterval(fading);
    const generation = track?.generation ?? null;
    if (track) {
      setMuted(track.audio, true);
      track.generation = null;
      // Whoever waits for its first sound goes on at once.
      track.audio.pause();
    }
    return generation;
  };

  const tearDown = () => {
    clearInterval(fading);
    if (!track) return;
    const { audio } = track;
    track = null;
    setMuted(audio, true);
    audio.pause();
    audio.removeAttribute('src');
    // Without this the browser keeps the file, and one of its few connections, until it cleans up.
    audio.load();
  };

  const hear = (heard: Track, fraction: number) => {
    heard.fraction = fraction;
    heard.audio.volume = heard.volume * fraction;
  };

  const start = async ({ generation, src, volume, deviceId, fadeMs }: StartCommand, epoch: number) => {
    tearDown();
    const started: Track = { audio: new Audio(), generation: null, volume, fraction: 1 };
    const { audio } = started;
    track = started;
    for (const type of ['ended', 'error'] as const) {
      audio.addEventListener(type, () => {
        if (track === started && started.generation === generation) report({ type, generation });
      });
    }
    await findOutput(deviceId);
    await audio.setSinkId(deviceId);
    if (epoch !== cancelEpoch) return;

    const fade = Math.min(fadeMs, LONGEST_FADE_MS);
    hear(started, fade > 0 ? 0 : 1);
    audio.src = loadableMediaAddress(src);
    await audio.play();
    if (epoch !== cancelEpoch) return;
    if (mayTakeMovedStream()) void returnToOutput(audio);
    // A track that fails before it was heard is told of by the answer alone.
    started.generation = generation;
    if (fade <= 0) return;
    const startedAt = performance.now();
    fading = setInterval(() => {
      hear(started, Math.min(1, (performance.now() - startedAt) / fade));
      if (started.fraction === 1) clearInterval(fading);
    }, FADE_STEP_MS);
  };

  return {
    handle(command) {
      const { id, action } = command;
      if (action === 'stop') mute();
      const epoch = cancelEpoch;
      const run = async (): Promise<BumperAck> => {
        try {
          if (action === 'stop') tearDown();
          else await start(command, epoch);
          if (epoch === cancelEpoch || action === 'stop') return { id, ok: true };
        } catch (error) {
          if (epoch === cancelEpoch) {
            tearDown();
            return { id, ok: false, error: sentenceOf(error) || UNPLAYABLE };
          }
        }
        tearDown();
        return { id, ok: false, error: 'Bumper playback was cancelled.' };
      };
      lastCommand = lastCommand.then(run).then(acknowledge);
    },
    setVolume(volume) {
      if (!track) return;
      track.volume = volume;
      hear(track, track.fraction);
    },
    silence(isSilent) {
      if (track) setMuted(track.audio, isSilent);
    },
    returnToOutput() {
      if (track) void returnToOutput(track.audio);
    },
    muteForOutputChange() {
      const generation = mute();
      if (generation !== null) report({ type: 'error', generation });
    },
  };
}
