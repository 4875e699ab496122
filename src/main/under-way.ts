/** What takes its time and keeps something else from starting meanwhile. */
export type Activity =
  /** A song starts or resumes, or the sound output changes. */
  | 'playbackTransition'
  /** An action of the host's transport controls. */
  | 'transportAction'
  | 'seek'
  /** Songs come into the library: from the first dialog to the end of the cleanup, whatever the files are. */
  | 'import'
  /** A song is relinked, or songs are removed. */
  | 'libraryChange'
  /** The host is choosing a session to load. */
  | 'sessionChoice'
  /** The application is about to end and to start again. */
  | 'restart';

/** The one list of it. A service that refuses names the activities that it must wait for. */
export class UnderWay {
  readonly #running: Activity[] = [];

  /** One of these runs. */
  has(...activities: readonly Activity[]): boolean {
    return activities.some((activity) => this.#running.includes(activity));
  }

  /** It runs until the returned function is called. */
  begin(activity: Activity): () => void {
    this.#running.push(activity);
    let ended = false;
    return () => {
      if (!ended) this.#running.splice(this.#running.indexOf(activity), 1);
      ended = true;
    };
  }

  async during<Result>(activity: Activity, work: () => Promise<Result>): Promise<Result> {
    const end = this.begin(activity);
    try {
      return await work();
    } finally {
      end();
    }
  }
}
