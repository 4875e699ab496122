/** The picture of the singer display, for the host's preview and for other screens in the venue. */
export interface SingerScreens {
  readonly present: boolean;
  /** The singer display closed: its last picture no longer counts. */
  forgetPicture(): void;
  stopCapture(): void;
  /** Whether the server may listen, as the preferences say. */
  request(enabled: boolean): void;
  /** Starts, moves or stops the server; a problem becomes its status and never fails. */
  reconcile(): Promise<void>;
  readonly serverStopped: boolean;
  stopServer(): Promise<void>;
}

export const absentSingerScreens: SingerScreens = {
  present: false,
  forgetPicture() {},
  stopCapture() {},
  request() {},
  async reconcile() {},
  serverStopped: true,
  async stopServer() {},
};
