/*
 * Fetches the compressed parts of a song whole, then decodes them a few seconds at a time into
 * sources on one shared audio clock. Loading builds the graph, and `play`, `seek` and the timer
 * all wait for it or do without. The position isn't counted but follows from the clock and
 * `#beginning`, which is what keeps sound, words and reports together. A seek raises `#run`, so
 * that pieces still being decoded for the old place are dropped. Pausing suspends the clock and
 * leaves the scheduled pieces where they are.
 */
import type { DisplayPlayback, DisplayStem, DisplayStems } from '../../../../src/bridges/display-state.ts';
import { loadableMediaAddress } from '../../../../src/shared/media-address.ts';
import { returnToOutput } from '../return-to-output.ts';
import { createBackdrop } from './backdrop.ts';
import { fade } from './fade.ts';
import { LyricCanvas } from './lyric-canvas.ts';
import { OggSong } from './ogg-song.ts';
import { latestStart, type Player, PlayerFailure, type PlayerListener } from './player.ts';
import { releaseVideo } from './video-player.ts';

const MOST_STEMS = 12;
/**
 * The first limit holds for each part, the second for all parts of a song together. Both are
 * checked while the bytes arrive.
 */
const LARGEST_STEM_BYTES = 32 * 1024 * 1024;
const LARGEST_SONG_BYTES = 64 * 1024 * 1024;
const MOST_DECODED_BYTES = 512 * 1024 * 1024;
const LONGEST_SECONDS = 60 * 60;
const PIECE_SECONDS = 4;
/** So much is decoded before it is heard. */
const AHEAD_SECONDS = 8;
/**
 * A short lead, so that the start still lies ahead when the last part is scheduled.
 */
const BEGIN_AFTER_SECONDS = 0.025;
/** A volume that jumps is heard as a click. */
const FADE_SECONDS = 0.015;
/**
 * The end of the song is noticed by this timer, so it can be told up to a quarter of a second
 * late.
 */
const LOOK_EVERY_MS = 250;

interface Voice {
  readonly song: OggSong;
  /** Decodes at the rate of the song: the pieces of another rate wouldn't join. */
  readonly decoder: OfflineAudioContext;
  readonly gain: GainNode;
  /**
   * Kept so that a seek can silence what was scheduled already.
   */
  readonly sources: Set<AudioBufferSourceNode>;
  /** Up to here its sound is on its way. */
  nextFrame: number;
  /**
   * Two decodings at once would both begin at the same `nextFrame`, and the piece would be heard
   * twice.
   */
  isDecoding: boolean;
}

interface Graph {
  readonly context: AudioContext;
  readonly master: GainNode;
  readonly voices: readonly Voice[];
  readonly duration: number;
}

/**
 * Plays the parts of a recording together, and shows its words. They are decoded as the song goes on: whole they would
 * keep the room waiting for seconds, and take gigabytes in a night.
 */
export class StemPlayer implements Player {
  readonly #listener: PlayerListener;
  readonly #released = new AbortController();
  readonly #loading: Promise<Graph>;
  readonly #area: HTMLElement;
  readonly #words: LyricCanvas;
  #backdrop: HTMLVideoElement | null = null;
  #graph: Graph | null = null;
  #wanted: DisplayStems;
  /**
   * Remembered here because the output may be chosen before there is a graph to tell.
   */
  #outputId = '';
  #isMuted = true;
  #isPlaying = false;
  /** Where the song stands while it has no `beginning`. */
  #from: number;
  /** The time of the graph at which the song began, or would have. Null: nothing of it is on its way. */
  #beginning: number | null = null;
  /** Raised whenever the song goes on from elsewhere: what is still being decoded no longer counts. */
  #run = 0;
  #looking: ReturnType<typeof setInterval> | undefined;

  constructor(area: HTMLElement, playback: DisplayStems, listener: PlayerListener) {
    this.#listener = listener;
    this.#area = area;
    this.#wanted = playback;
    this.#from = playback.position;
    this.#showBackdrop(playback.backdrop);
    // The words ask for the position through this callback, so `#from` has to be set before.
    this.#words = new LyricCanvas(area, playback.lyrics, () => this.position);
    this.#loading = this.#load(playback.stems);
    // Tells of a failed load even if nobody has called `play` yet. A `play` that waits for the
    // same promise fails on its own.
    this.#loading.catch((error: unknown) => this.#fail(error));
  }

  get position(): number {
    if (!this.#graph || this.#beginning === null) return this.#from;
    const { context, duration } = this.#graph;
    // Begun from 30 s at clock time 2, `#beginning` is 2 + 0.025 − 30 = −27.975. At clock time 2
    // this gives 29.975, which is held at 30 until the sound starts. At clock time 5 it gives
    // 32.975.
    return Math.min(duration, Math.max(this.#from, context.currentTime - this.#beginning));
  }

  get duration(): number | null {
    return this.#graph?.duration ?? null;
  }

  get isSeekable(): boolean {
    return this.#graph !== null;
  }

  get muted(): boolean {
    return this.#isMuted;
  }

  set muted(isMuted: boolean) {
    this.#isMuted = isMuted;
    this.#applyVolumes(0);
  }

  adjust(playback: DisplayPlayback): void {
    // The same object again means that nothing has changed.
    if (playback.kind !== 'stems' || playback === this.#wanted) return;
    if (playback.backdrop !== this.#wanted.backdrop) this.#showBackdrop(playback.backdrop);
    this.#wanted = playback;
    this.#applyVolumes(FADE_SECONDS);
  }

  async setSinkId(outputId: string): Promise<void> {
    this.#outputId = outputId;
    await this.#graph?.context.setSinkId?.(outputId);
  }

  async play(): Promise<void> {
    // Set before the first wait: a pause during loading or decoding clears it, and the checks
    // below then stop the start.
    this.#isPlaying = true;
    try {
      const graph = await this.#loading;
      if (!this.#isPlaying) return;
      if (this.position > latestStart(graph.duration)) this.#goTo(latestStart(graph.duration));
      // After a pause `#beginning` is still set, and resuming the clock is enough. Only after a
      // seek or at first must pieces be decoded.
      if (this.#beginning === null) await this.#begin(graph);
      if (!this.#isPlaying) return;
      await graph.context.resume();
      // A second `play` keeps the timer that runs.
      if (this.#isPlaying) this.#looking ??= setInterval(() => this.#look(graph), LOOK_EVERY_MS);
    } catch (error) {
      throw failureOf(error);
    }
  }

  pause(): void {
    if (!this.#isPlaying) return;
    this.#isPlaying = false;
    void this.#standStill().then(() => {
      // Told only when the clock has stopped, and not if the song was played again or released
      // meanwhile.
      if (!this.#isPlaying && !this.#released.signal.aborted) this.#listener.paused();
    });
  }

  async seek(position: number): Promise<boolean> {
    const graph = this.#graph;
    // Put this way, the condition refuses NaN too.
    if (!graph || !(position >= 0 && position <= graph.duration)) return false;
    this.#goTo(position);
    try {
      // A paused song only notes the new place, and `play` begins there later.
      if (this.#isPlaying) await this.#begin(graph);
    } catch (error) {
      this.#fail(error);
      return false;
    }
    return true;
  }

  changeTempo(rate: number): boolean {
    // A buffer played faster would also sound higher, so only the normal tempo is possible.
    return rate === 1;
  }

  async returnToOutput(): Promise<void> {
    const context = this.#graph?.context;
    if (!context || !this.#isPlaying) return;
    await returnToOutput(context);
    // Another output suspends it.
    if (this.#isPlaying) await context.resume();
  }

  release(): void {
    this.#isPlaying = false;
    // Stops the downloads, removes the listener for output errors and silences later failures.
    this.#released.abort();
    this.#words.release();
    this.#showBackdrop(null);
    clearInterval(this.#looking);
    this.#goTo(this.position);
    void this.#graph?.context.close();
  }

  async #load(stems: readonly DisplayStem[]): Promise<Graph> {
    if (stems.length > MOST_STEMS) throw new PlayerFailure('requires-premix');
    let bytes = 0;
    const count = (more: number) => {
      bytes += more;
      if (bytes > LARGEST_SONG_BYTES) throw new PlayerFailure('requires-premix');
    };
    const { signal } = this.#released;
    const songs = await Promise.all(stems.map(async ({ src }) => new OggSong(await fetchStem(src, count, signal))));
    // From here to `#graph` nothing waits, so a release either stops the loading here or finds a
    // context that it can close.
    signal.throwIfAborted();
    const duration = Math.max(...songs.map(({ seconds }) => seconds));
    // Four bytes for each sample, for twice the time decoded ahead. Twelve stereo parts at 48000
    // Hz come to about 74 MB.
    const decoded = songs.reduce((sum, { rate, channels }) => sum + 4 * rate * channels, 0) * 2 * AHEAD_SECONDS;
    if (duration > LONGEST_SECONDS || decoded > MOST_DECODED_BYTES) throw new PlayerFailure('requires-premix');
    const context = new AudioContext({ sampleRate: songs[0]?.rate, sinkId: this.#outputId });
    // An output can fail without coming or going, and the song would stand still.
    context.addEventListener('error', this.#listener.outputFailed, this.#released);
    const master = new GainNode(context, { gain: 0 });
    master.connect(context.destination);
    const voices = songs.map((song): Voice => {
      const gain = new GainNode(context, { gain: 0 });
      gain.connect(master);
      // It never renders, so one frame is enough. `decodeAudioData` keeps the channels of the
      // file.
      const decoder = new OfflineAudioContext(1, 1, song.rate);
      return { song, decoder, gain, sources: new Set(), nextFrame: 0, isDecoding: false };
    });
    this.#graph = { context, master, voices, duration };
    this.#from = Math.min(this.#from, duration);
    // The host may have changed the volumes while the song was loading.
    this.#applyVolumes(0);
    void context.suspend();
    this.#listener.changed();
    return this.#graph;
  }

  #fail(error: unknown): void {
    if (!this.#released.signal.aborted) this.#listener.failed(failureOf(error).code);
  }

  #showBackdrop(src: string | null): void {
    if (this.#backdrop) releaseVideo(this.#backdrop);
    this.#backdrop = src === null ? null : createBackdrop(src);
    // The words stand on it.
    if (this.#backdrop) this.#area.prepend(this.#backdrop);
  }

  #applyVolumes(fadeSeconds: number): void {
    if (!this.#graph) return;
    const { context, master, voices } = this.#graph;
    const now = context.currentTime;
    // The master carries the mute and the volume of the song, the gains below only the share of
    // each part. Parts are matched by their place in the list, and one that is missing there falls
    // silent.
    fade(master.gain, this.#isMuted ? 0 : this.#wanted.volume, now, fadeSeconds);
    for (const [index, { gain }] of voices.entries()) {
      fade(gain.gain, this.#wanted.stems[index]?.volume ?? 0, now, fadeSeconds);
    }
  }

  /** Whatever is on its way is heard no more. */
  #goTo(position: number): void {
    this.#run += 1;
    this.#from = position;
    this.#beginning = null;
    for (const { sources } of this.#graph?.voices ?? []) {
      // Cutting the connection silences also the sources whose start still lies ahead.
      for (const source of sources) source.disconnect();
      sources.clear();
    }
  }

  /** All parts begin at the same sample. */
  async #begin(graph: Graph): Promise<void> {
    const { context, voices } = graph;
    this.#run += 1;
    const run = this.#run;
    // The place in frames of each part's own rate: 30 s at 44100 Hz is frame 1323000.
    for (const voice of voices) voice.nextFrame = Math.round(this.#from * voice.song.rate);
    const pieces = await Promise.all(voices.map(decodeNext));
    // Another seek came while these were decoded, and its own pieces count.
    if (run !== this.#run) return;
    // Set only when all parts have their first piece, so that no part starts behind the others.
    // Until then the position stays at `#from`.
    this.#beginning = context.currentTime + BEGIN_AFTER_SECONDS - this.#from;
    for (const [index, voice] of voices.entries()) this.#schedule(graph, voice, pieces[index] ?? null);
  }

  #look(graph: Graph): void {
    if (!this.#isPlaying || this.#beginning === null) return;
    if (this.position < graph.duration) {
      this.#listener.moved();
      for (const voice of graph.voices) void this.#decodeAhead(graph, voice);
      return;
    }
    this.#isPlaying = false;
    // Puts the position exactly at the end. `ended` comes last, when the state is complete and the
    // listener may go on from it.
    this.#goTo(graph.duration);
    void this.#standStill();
    this.#listener.ended();
  }

  async #decodeAhead(graph: Graph, voice: Voice): Promise<void> {
    // At 10 s a part decoded up to 16 s gets its next piece, and one decoded up to 20 s waits.
    if (voice.isDecoding || voice.nextFrame / voice.song.rate > this.position + AHEAD_SECONDS) return;
    voice.isDecoding = true;
    const run = this.#run;
    try {
      const piece = await decodeNext(voice);
      // After a seek, `nextFrame` belongs to another place, and this piece would land there.
      if (run === this.#run) this.#schedule(graph, voice, piece);
    } catch (error) {
      if (run === this.#run) this.#fail(error);
    } finally {
      voice.isDecoding = false;
    }
  }

  #schedule({ context }: Graph, voice: Voice, buffer: AudioBuffer | null): void {
    if (!buffer || this.#beginning === null) return;
    const source = new AudioBufferSourceNode(context, { buffer });
    source.connect(voice.gain);
    voice.sources.add(source);
    source.onended = () => {
      source.disconnect();
      voice.sources.delete(source);
    };
    // Pieces that begin on whole samples join unheard.
    const { sampleRate, currentTime } = context;
    const due = Math.round((this.#beginning + voice.nextFrame / voice.song.rate) * sampleRate) / sampleRate;
    // A piece that comes too late leaves out what it missed: due at 12.0 and ready at 12.1, it
    // begins 0.1 s into itself and stays in step with the other parts.
    source.start(due, Math.max(0, currentTime - due));
    voice.nextFrame += buffer.length;
  }

  async #standStill(): Promise<void> {
    clearInterval(this.#looking);
    // Without this, the next `play` would take the stopped timer for a running one.
    this.#looking = undefined;
    if (this.#graph?.context.state !== 'closed') await this.#graph?.context.suspend();
  }
}

/** What follows on the sound that is on its way. Null: nothing. */
async function decodeNext({ song, decoder, nextFrame }: Voice): Promise<AudioBuffer | null> {
  const piece = song.pieceAt(nextFrame, PIECE_SECONDS * song.rate);
  if (!piece) return null;
  const whole = await decoder.decodeAudioData(piece.file.buffer);
  const { numberOfChannels, sampleRate } = whole;
  // Before it lies what the decoder needed to begin.
  const skipped = Math.max(0, whole.length - (piece.endFrame - nextFrame));
  const buffer = new AudioBuffer({ numberOfChannels, sampleRate, length: whole.length - skipped });
  for (let channel = 0; channel < numberOfChannels; channel += 1) {
    buffer.copyToChannel(whole.getChannelData(channel).subarray(skipped), channel);
  }
  return buffer;
}

/** `count` is told of each part that arrives, and may refuse it. */
async function fetchStem(
  src: string,
  count: (bytes: number) => void,
  signal: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  const response = await fetch(loadableMediaAddress(src), { signal, redirect: 'error', credentials: 'same-origin' });
  if (!response.ok || !response.body) throw new PlayerFailure('decode');
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  for await (const part of response.body) {
    length += part.length;
    // Checked with each part that arrives, so a file that is too large is refused before the rest
    // of it is in memory.
    if (length > LARGEST_STEM_BYTES) throw new PlayerFailure('requires-premix');
    count(part.length);
    parts.push(part);
  }
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

/**
 * A failure that already has a code keeps it. All else, from the network to the decoder, is told
 * as `decode`, with the error as its cause.
 */
function failureOf(error: unknown): PlayerFailure {
  return error instanceof PlayerFailure ? error : new PlayerFailure('decode', error);
}
