/** Music between the songs. */
export interface BumperMusic {
  readonly outputAvailable: boolean;
  /** False silences bumper music and resolves when it has stopped; true starts nothing. */
  setOutputAvailable(available: boolean): Promise<void>;
  /** Null: nothing plays. */
  readonly playing: { readonly builtIn: boolean } | null;
  /** Bumper music is about to begin: a song has to wait for it. */
  readonly starting: boolean;
  /** Resolves when the output is silent. */
  stop(): Promise<void>;
  /** Like `stop`, and nothing plays again until `karaokeEnded`. */
  karaokeStarting(): Promise<void>;
  /** No song is active any more. */
  karaokeEnded(): void;
  /** The singer display's page is gone. */
  displayClosed(): void;
  /** The music that may greet the guests after the start of the application; at most once a run. */
  startAtLaunch(): Promise<void>;
  skipLaunch(): void;
  /** Shown beside the bumper controls; empty: none. */
  showError(message: string): void;
  /** Tells the host window. */
  publish(): void;
}

export const absentBumperMusic: BumperMusic = {
  outputAvailable: false,
  async setOutputAvailable() {},
  playing: null,
  starting: false,
  async stop() {},
  async karaokeStarting() {},
  karaokeEnded() {},
  displayClosed() {},
  async startAtLaunch() {},
  skipLaunch() {},
  showError() {},
  publish() {},
};
