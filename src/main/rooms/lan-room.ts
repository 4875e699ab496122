/** The room that guests reach in the local network. */
export interface LanRoom {
  /** True: the room has ended and its guests are out. It has its own deadline of 5 seconds and never fails. */
  shutdown(): Promise<boolean>;
}

export const absentLanRoom: LanRoom = { shutdown: async () => true };
