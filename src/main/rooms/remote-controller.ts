/** The browser page that controls the show from elsewhere in the local network. */
export interface RemoteController {
  /** Resolves when it no longer listens. */
  shutdown(): Promise<void>;
}

export const absentRemoteController: RemoteController = { async shutdown() {} };
