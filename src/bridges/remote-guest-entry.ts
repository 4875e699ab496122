/** One guest of a room, as the host sees him. */
export interface RemoteGuestEntry {
  readonly singerId: string;
  /** The name given when joining. */
  readonly name: string;
}
