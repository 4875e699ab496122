/** The window that shows the rotation to the room. */
export interface QueueDisplay {
  /** False: this build has none, and the menu doesn't offer it. */
  readonly present: boolean;
  readonly visible: boolean;
  readonly canMove: boolean;
  open(): Promise<void>;
  /** Lets the host choose another monitor. */
  move(): Promise<void>;
  toggleFullscreen(): void;
  /** False: no page could be turned. */
  turnPage(direction: -1 | 1): boolean;
  publish(): void;
  /** A monitor came or went, or the singer display moved to another one. */
  monitorsChanged(removedMonitor: number | null): void;
  /** Gives way where it would cover the singer display. */
  protectSingerOutput(): void;
  /** For good. */
  shutdown(): void;
}

export const absentQueueDisplay: QueueDisplay = {
  present: false,
  visible: false,
  canMove: false,
  async open() {},
  async move() {},
  toggleFullscreen() {},
  turnPage: () => false,
  publish() {},
  monitorsChanged() {},
  protectSingerOutput() {},
  shutdown() {},
};
