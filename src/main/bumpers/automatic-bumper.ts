const SILENCE_PATIENCE_MS = 5_000;

export interface AutomaticBumperPorts {
  /** The host wants music now, and nothing stands in its way. */
  eligible(): boolean;
  /** False: it doesn't play. `isValid` fails when the music is no longer wanted. */
  start(isValid: () => boolean): Promise<boolean>;
  report(error: unknown, sentence: string): void;
}

/** Starts music after a song as soon as the singer display confirms that the song is silent. */
export class AutomaticBumper {
  readonly #ports: AutomaticBumperPorts;
  #pending: { readonly song: string; readonly timer: NodeJS.Timeout } | null = null;
  /** Raised with each cancellation: whoever waited and finds it changed gives up. */
  #serial = 0;
  #closed = false;

  constructor(ports: AutomaticBumperPorts) {
    this.#ports = ports;
  }

  /** `song`: the generation of the one that just ended. */
  arm(song: string): void {
    this.cancel();
    if (this.#closed || !this.#ports.eligible()) return;
    const timer = setTimeout(() => {
      this.#pending = null;
      this.#ports.report(null, 'Automatic bumper did not start because the singer display did not confirm silence.');
    }, SILENCE_PATIENCE_MS).unref();
    this.#pending = { song, timer };
  }

  async songSilenced(song: string): Promise<void> {
    if (this.#pending?.song !== song) return;
    clearTimeout(this.#pending.timer);
    this.#pending = null;
    await this.#start('Automatic bumper could not start.');
  }

  /** At once, unless a song has yet to fall silent. */
  async startIdle(): Promise<void> {
    if (this.#pending) return;
    this.cancel();
    await this.#start('Bumper music could not start.');
  }

  cancel(): void {
    this.#serial += 1;
    clearTimeout(this.#pending?.timer);
    this.#pending = null;
  }

  close(): void {
    this.#closed = true;
    this.cancel();
  }

  async #start(sentence: string): Promise<void> {
    const own = this.#serial;
    const isValid = () => !this.#closed && own === this.#serial && this.#ports.eligible();
    if (!isValid()) return;
    try {
      await this.#ports.start(isValid);
    } catch (error) {
      this.#ports.report(error, sentence);
    }
  }
}
