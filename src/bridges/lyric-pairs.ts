import { request } from './members.ts';

/** A pair of lyrics and audio that the host has picked, on its way to becoming a song. */
export interface LyricPairImportProgress {
  readonly id: string;
  readonly phase: 'preparing' | 'converting' | 'importing' | 'completed' | 'failed' | 'cancelled';
  /** The picked file's. */
  readonly name: string;
  /** How much of the song has been converted. */
  readonly seconds: number;
  /** Empty until it has ended, then a sentence on how. */
  readonly message: string;
  /** Once it is completed. */
  readonly outcome?: 'imported' | 'duplicate';
}

export const lyricPairs = {
  cdg: {
    /** The import that runs, or the last one. Null: there was none, or it belongs to an import of many files. */
    status: request<readonly [], LyricPairImportProgress | null>('host:cdg-status'),
    /** Lets the host pick a file. Null: the host gave up choosing. */
    start: request<readonly [], LyricPairImportProgress | null>('host:cdg-import'),
    /** False: that import has ended. */
    cancel: request<readonly [id: string], boolean>('host:cdg-cancel'),
  },
  /** The path of the video that the host chooses, or null. It changes no setting. */
  chooseLyricBackdrop: request<readonly [], string | null>('host:choose-lyric-backdrop'),
};
