/*
 * Turns starting and stopping bumper music into commands for the singer display's page, and waits
 * for its answer to each. A command gets an id, goes out through `#send`, and is settled by the
 * answer that comes in through `hear`, by the end of the patience or by the loss of the page.
 * Nothing can start before `displayReady`.
 */
import type { BumperCommand } from '../../bridges/display-sounds.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { Refusal } from '../../shared/refusal.ts';
import { DisplayAnswers } from '../displays/display-answers.ts';

const PATIENCE_MS = 5_000;
const MAX_ERROR = 500;

/** The singer display's page as the player of bumper music. */
export class BumperDisplayOutput {
  readonly #answers = new DisplayAnswers(PATIENCE_MS);
  readonly #send: (command: BumperCommand) => void;
  readonly #settings: () => Settings;
  #attached = false;

  /** `send` throws when no page listens. */
  constructor(send: (command: BumperCommand) => void, settings: () => Settings) {
    this.#send = send;
    this.#settings = settings;
  }

  /**
   * A field, as it is handed on as a bare function. It must stand below `#answers`, since fields
   * are initialised in order.
   */
  readonly hear = this.#answers.hear;

  displayReady(): void {
    this.#attached = true;
  }

  displayDestroyed(): void {
    this.#attached = false;
    // Ends the waiting commands: a start fails, while a stop finds the page detached and counts as
    // done.
    this.#answers.failAll('The singer display closed.');
  }

  /** Resolves when the track is heard. */
  async start(generation: string): Promise<void> {
    if (!this.#attached) throw new Refusal('The singer player is not ready for bumper music.');
    const { masterVolume: volume, audioOutputId: deviceId, bumperFadeMs: fadeMs } = this.#settings();
    // The media server compares the path with the same encoding of the current generation.
    const src = `qmr-media://bumper/${encodeURIComponent(generation)}`;
    await this.#command(
      (id) => ({ id, action: 'start', generation, src, volume, deviceId, fadeMs }),
      'The singer display did not confirm that bumper music plays.',
    );
  }

  /** Resolves when nothing is heard. A page that is gone is silent. */
  async stop(): Promise<void> {
    if (!this.#attached) return;
    try {
      await this.#command(
        (id) => ({ id, action: 'stop' }),
        'The singer display did not confirm that bumper audio stopped.',
      );
    } catch (error) {
      if (this.#attached) throw error;
    }
  }

  async #command(command: (id: string) => BumperCommand, late: string): Promise<void> {
    const { ok, error } = await this.#answers.ask((id) => this.#send(command(id)), late);
    if (ok) return;
    // The answer is unparsed, so the error may be of another type, empty or very long.
    throw new Refusal((typeof error === 'string' && error.slice(0, MAX_ERROR)) || 'Bumper playback failed.');
  }
}
