/**
 * Keeps one picture in memory and tells its subscribers whenever it changes. A picture is checked
 * and then stored, or the present one is taken away; both ways go through one private step that
 * raises the sequence, sets the current frame and then calls the listeners. A reader can look at
 * the current frame, subscribe, or wait a limited time for the next one.
 */
const MAX_FRAME_BYTES = 2 * 1024 * 1024;
const MAX_SIDE = 8192;

export interface SingerScreenPicture {
  readonly jpeg: Buffer;
  readonly width: number;
  readonly height: number;
}

export interface SingerScreenFrame extends SingerScreenPicture {
  readonly sequence: number;
}

type Listener = (frame: SingerScreenFrame | null) => void;

/** The latest picture of the singer display, for all who watch it elsewhere. */
export class SingerScreenFrameHub {
  #current: SingerScreenFrame | null = null;
  #sequence = 0;
  readonly #listeners = new Set<Listener>();

  get current(): SingerScreenFrame | null {
    return this.#current;
  }

  /** Raised with every change. */
  get sequence(): number {
    return this.#sequence;
  }

  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** The next picture. Null: none came within this time. */
  next(longestMs: number): Promise<SingerScreenFrame | null> {
    // Picture or timer, whichever comes first, ends the wait and removes both the timer and the
    // subscription. A clear is passed over and the wait goes on.
    return new Promise((resolve) => {
      const end = (frame: SingerScreenFrame | null) => {
        clearTimeout(timer);
        stopListening();
        resolve(frame);
      };
      const timer = setTimeout(end, longestMs, null);
      const stopListening = this.subscribe((frame) => frame && end(frame));
    });
  }

  publish({ jpeg, width, height }: SingerScreenPicture): void {
    // Looks at the length first, because reading two bytes from a shorter buffer throws. Then it
    // wants the JPEG start marker ff d8 and the end marker ff d9, but doesn't compare width and
    // height with the image.
    const isWhole =
      jpeg.length >= 4 &&
      jpeg.length <= MAX_FRAME_BYTES &&
      jpeg.readUInt16BE(0) === 0xffd8 &&
      jpeg.readUInt16BE(jpeg.length - 2) === 0xffd9;
    if (!isWhole || !isSide(width) || !isSide(height)) throw new Error('Invalid singer display frame.');
    this.#change({ jpeg, width, height, sequence: this.#sequence + 1 });
  }

  clear(): void {
    this.#change(null);
  }

  /**
   * A clear takes a number, too: after picture 1, a clear is 2 and the next picture 3.
   */
  #change(frame: SingerScreenFrame | null): void {
    this.#sequence += 1;
    this.#current = frame;
    // Goes through a copy, since a listener may unsubscribe while it is called, as the one in next
    // does.
    for (const listener of [...this.#listeners]) {
      try {
        listener(frame);
      } catch {
        // One that fails costs the others nothing.
      }
    }
  }
}

const isSide = (length: number) => Number.isInteger(length) && length >= 1 && length <= MAX_SIDE;
