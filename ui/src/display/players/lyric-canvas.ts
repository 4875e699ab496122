import type { Lyrics } from '../../../../src/domain/songs/lyrics.ts';
import { drawLyrics } from './draw-lyrics.ts';

const SHARPEST = 2;

/** The words of the song that plays, drawn anew with each frame in which they differ. */
export class LyricCanvas {
  readonly #canvas = document.createElement('canvas');
  readonly #lyrics: Lyrics;
  readonly #position: () => number;
  #frame: number;
  #drawn = '';

  constructor(area: HTMLElement, lyrics: Lyrics, position: () => number) {
    this.#lyrics = lyrics;
    this.#position = position;
    Object.assign(this.#canvas, { role: 'img', ariaLabel: 'Karaoke lyrics' });
    area.append(this.#canvas);
    document.fonts.addEventListener('loadingdone', this.#drawAnew);
    this.#frame = requestAnimationFrame(this.#draw);
  }

  release(): void {
    cancelAnimationFrame(this.#frame);
    document.fonts.removeEventListener('loadingdone', this.#drawAnew);
    this.#canvas.remove();
  }

  readonly #drawAnew = () => {
    this.#drawn = '';
  };

  readonly #draw = () => {
    this.#frame = requestAnimationFrame(this.#draw);
    const canvas = this.#canvas;
    const ratio = Math.min(SHARPEST, Math.max(1, devicePixelRatio));
    const width = Math.round(canvas.clientWidth * ratio);
    const height = Math.round(canvas.clientHeight * ratio);
    const { fontFamily } = getComputedStyle(canvas);
    const time = this.#position();
    const drawing = [time, width, height, fontFamily].join();
    const context = canvas.getContext('2d');
    if (drawing === this.#drawn || !context) return;
    this.#drawn = drawing;
    // Setting a size clears the canvas and costs a frame, even when it is the same.
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    drawLyrics(context, this.#lyrics, time, { width, height, fontFamily });
  };
}
