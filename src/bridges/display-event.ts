/** What the singer display's page reports of the song with this generation. Positions and durations are in seconds. */
export type DisplayEvent = { readonly generation: string } & (
  | {
      readonly type: 'timeline';
      readonly position: number;
      readonly duration: number;
      readonly seekable: boolean;
    }
  /** Saved, so that the song can go on from there in another run. */
  | { readonly type: 'checkpoint'; readonly position: number }
  | { readonly type: 'ended'; readonly position: number }
  | { readonly type: 'error'; readonly code: DisplayErrorCode; readonly position: number }
  | {
      readonly type: 'output-error';
      /** Raised with each failure of the sound output; the page stays silent until a recovery names it. */
      readonly revision: number;
      readonly position: number;
      /** One sentence for the host. */
      readonly message: string;
    }
  | { readonly type: 'seek-result'; readonly id: string; readonly position: number; readonly ok: boolean }
  | { readonly type: 'tempoApplied'; readonly revision: number; readonly tempo: number }
  /** The player can't change the tempo without changing the pitch. */
  | { readonly type: 'tempoUnavailable'; readonly revision: number }
  /** The page held this song and was told that nothing plays. */
  | { readonly type: 'silenced' }
);

export type DisplayErrorCode =
  | 'MEDIA_ERR_ABORTED'
  | 'MEDIA_ERR_NETWORK'
  | 'MEDIA_ERR_DECODE'
  | 'MEDIA_ERR_SRC_NOT_SUPPORTED'
  | 'PLAY_BLOCKED'
  | 'PLAY_FAILED'
  /** Of a recording in parts: one of them can't be read, or there is more than can be mixed while it plays. */
  | 'decode'
  | 'requires-premix';

export interface DisplaySeekRequest {
  readonly id: string;
  readonly generation: string;
  readonly position: number;
}

/** The host resumes the song after this failure of the sound output. */
export interface OutputRecovery {
  readonly generation: string;
  readonly revision: number;
}
