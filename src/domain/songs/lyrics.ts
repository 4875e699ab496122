/** The words of a song and when they are sung. Times are in seconds, places in units of `bounds`. */
export interface Lyrics {
  readonly durationSeconds: number;
  /** Everything lies in it. Its corner is at 0, 0. */
  readonly bounds: LyricBox;
  readonly pages: readonly LyricPage[];
  readonly countIns: readonly CountIn[];
}

export interface LyricBox {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Lines that are seen together, up to but not including `endSeconds`. */
export interface LyricPage {
  readonly startSeconds: number;
  readonly endSeconds: number;
  /** Without a duration it is there at once. */
  readonly fadeIn: LyricFade;
  readonly fadeOut: LyricFade;
  /** Of a song for several, whose pages differ in colour. */
  readonly isFirstSingers: boolean;
  /** "#RRGGBB"; null: whatever the display likes. */
  readonly sungColor: string | null;
  readonly unsungColor: string | null;
  readonly rightToLeft: boolean;
  readonly lines: readonly LyricLine[];
}

export interface LyricFade {
  readonly startSeconds: number;
  readonly durationSeconds: number;
}

export interface LyricLine {
  /** Null: the display finds a place. */
  readonly box: LyricBox | null;
  /** A bar that grows from `x` towards the line, until its first syllable. */
  readonly leadIn: { readonly x: number; readonly startSeconds: number } | null;
  /** Their texts joined are the line. */
  readonly syllables: readonly Syllable[];
}

export interface Syllable {
  readonly startSeconds: number;
  readonly endSeconds: number;
  readonly text: string;
}

/** Dots that light up one after the other before somebody sings. */
export interface CountIn {
  readonly startSeconds: number;
  readonly endSeconds: number;
  /** 0: it isn't said how long each is. */
  readonly stepSeconds: number;
  /** 0: it isn't said how many. */
  readonly steps: number;
  readonly box: LyricBox | null;
  readonly isFirstSingers: boolean;
  readonly sungColor: string | null;
  readonly unsungColor: string | null;
}
