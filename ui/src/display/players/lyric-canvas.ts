import type { Lyrics } from '../../../../src/domain/songs/lyrics.ts';
import { changedLines, drawLyrics } from './draw-lyrics.ts';

const SHARPEST = 2;

/** The words of the song that plays. Each frame draws only the lines that differ: the browser pays for every dot. */
export class LyricCanvas {
  readonly #canvas = document.createElement('canvas');
  readonly #lyrics: Lyrics;
  readonly #position: () => number;
  #frame: number;
  /** What the words are drawn on. Empty: nothing is drawn that still counts. */
  #sheet = '';
  /** Of the words that are drawn. */
  #time = 0;

  constructor(area: HTMLElement, lyrics: Lyrics, position: () => number) {
    this.#lyrics = lyrics;
    this.#position = position;
    Object.assign(this.#canvas, { role: 'img', ariaLabel: 'Karaoke lyrics' });
    area.append(this.#canvas);
    // The browser brings an empty canvas back when its graphics have failed.
    this.#canvas.addEventListener('contextrestored', this.#drawAnew);
    document.fonts.addEventListener('loadingdone', this.#drawAnew);
    this.#frame = requestAnimationFrame(this.#draw);
  }

  release(): void {
    cancelAnimationFrame(this.#frame);
    document.fonts.removeEventListener('loadingdone', this.#drawAnew);
    this.#canvas.remove();
  }

  readonly #drawAnew = () => {
    this.#sheet = '';
  };

  readonly #draw = () => {
    this.#frame = requestAnimationFrame(this.#draw);
    const canvas = this.#canvas;
    const ratio = Math.min(SHARPEST, Math.max(1, devicePixelRatio));
    const width = Math.round(canvas.clientWidth * ratio);
    const height = Math.round(canvas.clientHeight * ratio);
    const { fontFamily } = getComputedStyle(canvas);
    const time = this.#position();
    const sheet = [width, height, fontFamily].join();
    const changed = sheet === this.#sheet ? changedLines(this.#lyrics, this.#time, time) : null;
    const context = canvas.getContext('2d');
    if (changed?.length === 0 || !context) return;
    this.#sheet = sheet;
    this.#time = time;
    // Setting a size clears the canvas and costs a frame, even when it is the same.
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    drawLyrics(context, this.#lyrics, time, { width, height, fontFamily }, changed);
  };
}
