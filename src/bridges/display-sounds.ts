/** What the singer display's page is to do about the music between songs. It answers each command once. */
export type BumperCommand =
  | { readonly id: string; readonly action: 'stop' }
  | {
      readonly id: string;
      readonly action: 'start';
      readonly generation: string;
      /** In the form "qmr-media://ROUTE/ID". */
      readonly src: string;
      readonly volume: number;
      /** Empty: the system's own output. */
      readonly deviceId: string;
      readonly fadeMs: number;
    };

export interface BumperAck {
  readonly id: string;
  readonly ok: boolean;
  /** One sentence for the host. */
  readonly error?: string;
}

export interface BumperEvent {
  readonly type: 'ended' | 'error';
  readonly generation: string;
}

export interface ApplauseRequest {
  readonly id: string;
  readonly volume: number;
  /** Empty: the system's own output. */
  readonly outputId: string;
}

export type ApplauseResult = { readonly id: string } & (
  | { readonly ok: true; readonly durationMs: number }
  | { readonly ok: false; readonly error: string }
);
