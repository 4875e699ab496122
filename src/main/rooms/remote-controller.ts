/** The browser page that controls the show from elsewhere in the local network. */
export interface RemoteController {
  readonly running: boolean;
  /** Resolves when it no longer listens. */
  stop(): Promise<void>;
}

export const absentRemoteController: RemoteController = { running: false, async stop() {} };
