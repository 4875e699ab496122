/** The picture of the singer display, for the host's preview and for other screens in the venue. */
export interface SingerScreens {
  readonly present: boolean;
  /** The singer display closed: its last picture no longer counts. */
  forgetPicture(): void;
  /** Whether the server may listen, as the preferences say. */
  request(enabled: boolean): void;
  /** Starts, moves or stops the server; a problem becomes its status and never fails. */
  reconcile(): Promise<void>;
  /** Resolves when nothing is captured and the server no longer listens. */
  shutdown(): Promise<void>;
}

export const absentSingerScreens: SingerScreens = {
  present: false,
  forgetPicture() {},
  request() {},
  async reconcile() {},
  async shutdown() {},
};
