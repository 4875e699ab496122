import { beforeAbort } from '../../../src/shared/before-abort.ts';
import { inTurn } from '../../../src/shared/in-turn.ts';
import { switchInTurn } from './audio-output-router.ts';

const RELEASED_WITHIN_MS = 300;
/** The next sound waits for it, and a file may hang. Who needs longer has it after the others. */
const LONGEST_START_MS = 2_000;
/** Two at once would take each other's new stream, which the next output may have moved already. */
const returnInTurn = inTurn();
/** So long the browser keeps the stream of what was heard last for what comes next, wherever the system has moved it. */
const STREAM_KEPT_MS = 10_000;
let lastMovedAt = Number.NEGATIVE_INFINITY;
/** Of each element that is away from its output: whether it is to be mute once it is back. */
const mutedAfterwards = new WeakMap<HTMLMediaElement, boolean>();

/** Whoever mutes a sound that may return to its output does it here: while that is away, it stays mute. */
export function setMuted(sound: HTMLMediaElement, isMuted: boolean): void {
  if (mutedAfterwards.has(sound)) mutedAfterwards.set(sound, isMuted);
  else sound.muted = isMuted;
}

/** The system may have moved what is heard: an output has come, or a sound hasn't come back from there yet. */
export function noteMovedStream(): void {
  lastMovedAt = performance.now();
}

/** What begins now may be heard where the system has moved the last sound. */
export function mayTakeMovedStream(): boolean {
  return performance.now() - lastMovedAt < STREAM_KEPT_MS;
}

/**
 * Linux moves what is heard on its default output along to the next default one, also where the host chose the output. To
 * leave and come back isn't enough: the browser keeps a stream that was released for some seconds, and would take the moved
 * one again. But it keeps only one, the first. So another sound opens a new stream, where the host chose, and releases it;
 * then this one leaves its own and comes back to that. The room misses less than a tenth of a second.
 */
export async function returnToOutput(
  sound: HTMLMediaElement | AudioContext,
  longestStartMs = LONGEST_START_MS,
): Promise<void> {
  try {
    await returnInTurn(() => bringBack(sound, longestStartMs));
  } catch (error) {
    // What begins next would take its stream, and be heard there, too.
    noteMovedStream();
    // On a busy computer, or from a slow disk.
    if (error instanceof DOMException && error.name === 'TimeoutError') {
      return returnToOutput(sound, 2 * longestStartMs);
    }
    // What else can't come back is over, or has told of it. Applause looks for itself.
  }
}

async function bringBack(sound: HTMLMediaElement | AudioContext, longestStartMs: number): Promise<void> {
  const { sinkId } = sound;
  // A context that is still away has an object.
  if (typeof sinkId !== 'string' || sinkId === '' || !navigator.platform.startsWith('Linux')) return;
  await (sound instanceof AudioContext ? soundLikeContext(sound, sinkId) : soundLikeElement(sound, longestStartMs));
  await new Promise((resolve) => setTimeout(resolve, RELEASED_WITHIN_MS));
  const leaveAndReturn = async () => {
    // The host may have chosen another one meanwhile, or the song is over.
    if (sound.sinkId !== sinkId || ('state' in sound && sound.state === 'closed')) return;
    try {
      if (sound instanceof HTMLMediaElement) return await leaveAndReturnMute(sound, sinkId);
      await sound.setSinkId?.({ type: 'none' });
      await sound.setSinkId?.(sinkId);
    } catch (error) {
      // Whoever plays it learns of that as of an output that fails by itself, unless he is about to send it to another one.
      void switchInTurn(() => {
        if (isLeftAway(sound)) sound.dispatchEvent(new Event('error'));
      });
      throw error;
    }
  };
  await switchInTurn(leaveAndReturn);
}

/** Nobody hears it there. An element that the host has sent to the system's own output isn't mute. */
export function isLeftAway(sound: HTMLMediaElement | AudioContext): boolean {
  return sound instanceof HTMLMediaElement ? sound.sinkId === '' && sound.muted : typeof sound.sinkId === 'object';
}

/** An element can only leave for the system's own output, where the host may not want it to be heard. */
async function leaveAndReturnMute(sound: HTMLMediaElement, sinkId: string): Promise<void> {
  mutedAfterwards.set(sound, sound.muted);
  sound.muted = true;
  try {
    await sound.setSinkId('');
    await sound.setSinkId(sinkId);
  } finally {
    const isMuted = mutedAfterwards.get(sound) ?? false;
    mutedAfterwards.delete(sound);
    // Left there, it stays mute until its output is chosen anew.
    if (sound.sinkId !== '') sound.muted = isMuted;
  }
}

/** Only streams of the same kind take each other's place. */
async function soundLikeContext({ sampleRate }: AudioContext, sinkId: string): Promise<void> {
  const other = new AudioContext({ sampleRate, sinkId });
  await other.resume();
  await other.close();
}

/** The elements of a page share one stream; those of a frame have their own, and other ids for the same outputs. */
async function soundLikeElement(sound: HTMLMediaElement, longestStartMs: number): Promise<void> {
  const { src, sinkId } = sound;
  const over = new AbortController();
  sound.addEventListener('emptied', () => over.abort(), over);
  const place = (await outputsOf(window)).indexOf(sinkId);
  const frame = Object.assign(document.createElement('iframe'), { hidden: true });
  document.body.append(frame);
  // Nobody hears it. At no volume at all it would open no stream.
  const other = Object.assign(new Audio(src), { volume: 1e-4 });
  try {
    frame.contentDocument?.body.append(other);
    await other.setSinkId((await outputsOf(frame.contentWindow)).at(place) ?? '');
    await beforeAbort(other.play(), AbortSignal.any([over.signal, AbortSignal.timeout(longestStartMs)]));
  } finally {
    over.abort();
    // Left in there, it would keep the frame for ever.
    other.remove();
    frame.remove();
  }
}

async function outputsOf(page: Window | null): Promise<readonly string[]> {
  const devices = (await page?.navigator.mediaDevices.enumerateDevices()) ?? [];
  return devices.filter(({ kind }) => kind === 'audiooutput').map(({ deviceId }) => deviceId);
}
