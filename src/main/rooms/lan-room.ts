/** The room that guests reach in the local network. */
export interface LanRoom {
  readonly needsShutdownWait: boolean;
  /** True: the room has ended and its guests are out. It has its own deadline and never fails. */
  shutdown(): Promise<boolean>;
}

export const absentLanRoom: LanRoom = { needsShutdownWait: false, shutdown: async () => true };
