import { PlayerFailure } from './player.ts';

/** A stretch of an Ogg file that is decoded by itself. Frames count from the beginning of the song. */
export interface OggPiece {
  readonly file: Uint8Array<ArrayBuffer>;
  readonly startFrame: number;
  readonly endFrame: number;
}

interface OggPage {
  readonly start: number;
  readonly end: number;
  /** Up to here the song has come with this page; null: nothing ends on it. */
  readonly endFrame: number | null;
  /** Of the packets that end on it. */
  readonly packets: number;
}

const HEAD_BYTES = 27;
/** A decoder needs what comes before to give the same samples as one that has begun at the beginning. */
const LEAD_SECONDS = 0.25;

/** Vorbis or Opus, in pieces that sound as if the whole had been decoded. */
export class OggSong {
  readonly rate: number;
  readonly channels: number;
  readonly frames: number;
  readonly #data: Uint8Array<ArrayBuffer>;
  /** Where its settings end and the sound begins. */
  readonly #soundStart: number;
  /** Only those on which something ends. */
  readonly #pages: readonly (OggPage & { readonly endFrame: number })[];

  constructor(data: Uint8Array<ArrayBuffer>) {
    const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
    const pages = [...pagesOf(data, view)];
    const body = HEAD_BYTES + (data[HEAD_BYTES - 1] ?? 0);
    const isOpus = data[body] === 'O'.charCodeAt(0);
    const skipped = isOpus ? view.getUint16(body + 10, true) : 0;
    this.channels = view.getUint8(body + (isOpus ? 9 : 11));
    this.rate = isOpus ? 48_000 : view.getUint32(body + 12, true);
    let settings = isOpus ? 2 : 3;
    const firstSound = pages.findIndex(({ packets }) => {
      const isSound = settings <= 0;
      settings -= packets;
      return isSound;
    });
    this.#data = data;
    this.#soundStart = pages[firstSound]?.start ?? 0;
    this.#pages = pages.slice(firstSound).flatMap((page) => {
      return page.endFrame === null ? [] : [{ ...page, endFrame: page.endFrame - skipped }];
    });
    this.frames = this.#pages.at(-1)?.endFrame ?? 0;
    if (firstSound < 0 || this.channels === 0 || this.rate === 0 || this.frames <= 0) throw new PlayerFailure('decode');
  }

  get seconds(): number {
    return this.frames / this.rate;
  }

  /** From the page with this frame on, and about so many frames long. Null: the song is over there. */
  pieceAt(frame: number, length: number): OggPiece | null {
    const first = this.#pages.findIndex(({ endFrame }) => endFrame > frame);
    if (first < 0) return null;
    const startFrame = this.#pages[first - 1]?.endFrame ?? 0;
    const found = this.#pages.findIndex(({ endFrame }) => endFrame >= startFrame + length);
    const last = this.#pages.at(found);
    const lead = this.#pages.findLast(({ endFrame }) => endFrame <= startFrame - LEAD_SECONDS * this.rate);
    if (!last) return null;
    const head = this.#data.subarray(0, this.#soundStart);
    const sound = this.#data.subarray(lead?.end ?? this.#soundStart, last.end);
    const file = new Uint8Array(head.length + sound.length);
    file.set(head);
    file.set(sound, head.length);
    return { file, startFrame, endFrame: last.endFrame };
  }
}

function* pagesOf(data: Uint8Array, view: DataView): Generator<OggPage> {
  for (let start = 0; start + HEAD_BYTES <= data.length; ) {
    if (view.getUint32(start) !== 0x4f676753) throw new PlayerFailure('decode');
    const segments = data.subarray(start + HEAD_BYTES, start + HEAD_BYTES + view.getUint8(start + HEAD_BYTES - 1));
    const end = start + HEAD_BYTES + segments.reduce((sum, length) => sum + length, segments.length);
    // A page that was cut short ends the song.
    if (end > data.length) return;
    const position = view.getBigInt64(start + 6, true);
    yield {
      start,
      end,
      endFrame: position < 0 ? null : Number(position),
      packets: segments.filter((length) => length < 255).length,
    };
    start = end;
  }
}
